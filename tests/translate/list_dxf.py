"""Lists the geometry that ezdxf finds in drawings, in world coordinates: list_dxf.py FILE..."""
import sys

import ezdxf


def numbers(*values):
    flat = [x for v in values for x in ([v] if isinstance(v, (int, float)) else v)]
    return " ".join("%g" % (round(x, 4) + 0.0) for x in flat)


def geometry(e):
    kind = e.dxftype()
    if kind == "POINT":
        return numbers(e.dxf.location)
    if kind == "LINE":
        return numbers(e.dxf.start, e.dxf.end)
    if kind == "TEXT":
        return numbers(e.ocs().to_wcs(e.dxf.insert)) + " " + e.dxf.text
    if kind == "POLYLINE":
        return numbers(*e.points())
    if kind in ("CIRCLE", "ARC"):
        ends = (e.start_point, e.end_point) if kind == "ARC" else ()
        return numbers(e.ocs().to_wcs(e.dxf.center), e.dxf.radius, e.dxf.extrusion, *ends)
    return None


sys.stdout.reconfigure(encoding="latin-1")
for path in sys.argv[1:]:
    drawing = ezdxf.readfile(path)
    blocks = [b for b in drawing.blocks if not b.is_any_layout]
    for owner, entities in [("", drawing.modelspace())] + [(b.name.upper() + ": ", b) for b in blocks]:
        for entity in entities:
            if geometry(entity):
                print(owner + entity.dxftype(), geometry(entity))
