# The empty folders of the installed tree; what fills them is installed by the folders it comes from.
foreach(folder
    u/tmp temp usr/bin u/qt7/xeq u/qt7/database u/qt7/shell u/qt7/part/_DefPart_/program
    u/qt7/sys_data/files
    u/qt7/run_data/merge u/qt7/run_data/tip u/qt7/run_data/alignment u/qt7/run_data/toolchange
    u/qt7/run_data/table
    u/qt7/def_data/misc u/qt7/def_data/icon u/qt7/def_data/printers
    u/qt7/usr_data/misc u/qt7/usr_data/icon u/qt7/usr_data/printers u/qt7/usr_data/shell
    u/qt7/usr_data/template u/qt7/usr_data/macro u/qt7/usr_data/sub u/qt7/usr_data/format
    u/qt7/usr_data/tolerance u/qt7/usr_data/321nom u/qt7/usr_data/321sub
    u/qt7/usr_data/contourformat)
  install(DIRECTORY DESTINATION ${folder})
endforeach()

# The key files, one for each queue, segment and semaphore set. One that exists stays as it is: a
# new file would give running processes and new ones different keys.
install(CODE [[
  foreach(name MSGSRV THERMCOMP_FTOK1 SHM_COMP1 SHM_MAIN1 SEM_MAIN1 SHM_RING1 SEM_RING1 SHM_POINT1
      SEM_POINT1 SHM_XPROC1 SEM_XPROC1 CTLLINKXDVL1)
    set(file "$ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}/usr/bin/${name}")
    if(NOT EXISTS "${file}")
      file(WRITE "${file}" "")
      file(CHMOD "${file}" PERMISSIONS OWNER_READ OWNER_WRITE)  # others could lock it
    endif()
  endforeach()]])
