#!/usr/bin/env python3
"""Refuses an include from a folder that the including library doesn't list, libraries that list
each other, and a table in docs/tour.md in which a folder stands above one that it uses. A source
belongs to the nearest CMakeLists.txt above it. All may use the foundation; tests and measurements
may include anything."""
import graphlib
import os
import re
import sys

FREE = ("tests/", "bench/")


def owner_of(path, folders):
    while path and path not in folders:
        path = os.path.dirname(path)
    return path


def place_of(folder, place):
    while folder and folder not in place:
        folder = os.path.dirname(folder)
    return place.get(folder, len(place))


def read(path):
    with open(path, errors="replace") as file:
        return file.read()


def faults(files):
    lists = {os.path.dirname(f): re.sub("#.*", "", read(f))
             for f in files if f.endswith("/CMakeLists.txt")}
    home = {name: folder for folder, text in lists.items()
            for name in re.findall(r"(?:qt7_library|qt7_wiring|add_library)\((\w+)", text)}
    listed = {folder: {home[word] for word in re.findall(r"\w+", text) if word in home} - {folder}
              for folder, text in lists.items()}
    try:
        graphlib.TopologicalSorter(listed).prepare()
    except graphlib.CycleError as error:
        yield "These folders list each other: " + " -> ".join(error.args[1])
    rows = [re.findall("`([^`]+)`", line.split("|")[1])
            for line in read("docs/tour.md").splitlines() if line.startswith("| `")]
    place = {folder: row for row, names in enumerate(rows) for folder in names}
    for folder, used in listed.items():
        for other in used:
            if place_of(folder, place) < place_of(other, place):
                yield f"docs/tour.md: {folder} uses {other}, which stands below it"
    for source in files:
        if not source.endswith((".cpp", ".h")):
            continue
        folder = owner_of(source, lists)
        for header in re.findall(r'^#include "([^"]+)"', read(source), re.M):
            other = owner_of(header, lists)
            if other not in (folder, "qt7/foundation") and other not in listed.get(folder, ()):
                yield f"{source}: {header}: {folder}/CMakeLists.txt lists no library of {other}"


def main():
    os.chdir(os.path.join(os.path.dirname(os.path.abspath(__file__)), ".."))
    files = [os.path.join(folder, name)[2:] for folder, _, names in walk() for name in names]
    found = list(faults([f for f in files if not f.startswith(FREE)]))
    for fault in found:
        print(fault, file=sys.stderr)
    return 1 if found else 0


def walk():
    for folder, below, names in os.walk("."):
        below[:] = [name for name in below if name != "build" and not name.startswith(".")]
        yield folder, below, names


sys.exit(main())
