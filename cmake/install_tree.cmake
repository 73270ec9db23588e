# The empty folders of the installed tree; what fills them is installed by the folders it comes from.
foreach(folder
    u/tmp temp usr/bin u/qt7/xeq u/qt7/database u/qt7/shell u/qt7/part/_DefPart_/program
    u/qt7/sys_data/files
    u/qt7/run_data/merge u/qt7/run_data/tip u/qt7/run_data/alignment u/qt7/run_data/toolchange
    u/qt7/run_data/table
    u/qt7/def_data/misc u/qt7/def_data/icon u/qt7/def_data/printers
    u/qt7/usr_data/misc u/qt7/usr_data/icon u/qt7/usr_data/printers)
  install(DIRECTORY DESTINATION ${folder})
endforeach()
