#!/usr/bin/env python3
"""Makes the built-in light profiles in resources/ies: photometric files, their manifest and a thumbnail of each."""
import json
import math
import struct
import zlib
from pathlib import Path

FOLDER = Path(__file__).resolve().parent.parent / "resources" / "ies"
VERTICAL = range(0, 181, 5)
ALL_AROUND = range(0, 361, 15)

# Candela at 0, 5, 10, ... degrees; the rest is dark.
NARROW_SPOT = "10167.0845 9742.2019 5135.3194 320.267 0.1824"
MEDIUM_SPOT = "2098.5328 2094.5833 2036.225 1801.5557 1295.6148 646.529 182.6529 22.7824 0.9351 0.009"
WIDE_FLOOD = ("547.9377 547.8732 546.9065 542.737 531.6688 509.0649 470.3954 413.0108 338.2917 253.0749 168.812 97.7454 "
              "47.6916 18.9814 5.9486 1.413 0.2442 0.0294 0.0023 0.0001")
BATWING = ("78.2629 78.2629 79.8282 84.5240 97.8287 133.0470 203.4837 273.9203 313.0518 320.8781 313.0518 281.7466 "
           "226.9625 164.3522 105.6550 58.6972 25.0441 7.0437 1.5653")


def elliptical_beam(vertical, horizontal):
    """A beam with a flat top, 15 degrees wide one way and 37.6 the other."""
    x = vertical * math.cos(math.radians(horizontal)) / 15
    y = vertical * math.sin(math.radians(horizontal)) / 37.6
    return 2136.4112 * math.exp(-((x * x + y * y) ** 2))


def wall_wash(vertical, horizontal):
    """A little light all around and a lobe toward the wall, 50 degrees off the axis."""
    around = 103.8986 * math.exp(-((vertical / 60) ** 4))
    away = min(horizontal, 360 - horizontal)
    share = {0: 2935.9435, 15: 2433.824, 30: 147.7596}.get(away, 0)
    if vertical == 0:
        return around
    off = vertical - 50
    return around + share * math.exp(-((-off / 18) ** 3) if off < 0 else -((off / 11) ** 2))


# The last number is the distance of the lamp from the wall on the thumbnail, which is 2 wide.
PROFILES = [
    ("narrow_spot", "Narrow Spot", "A focused beam for highlighting small areas or objects.", NARROW_SPOT, 0.24),
    ("medium_spot", "Medium Spot", "A balanced spotlight for general accent lighting.", MEDIUM_SPOT, 0.24),
    ("wide_flood", "Wide Flood", "A soft, wide beam for lighting larger areas.", WIDE_FLOOD, 0.24),
    ("elliptical_beam", "Elliptical Beam", "A wide, oval beam for walls, artwork, or long surfaces.", elliptical_beam, 0.24),
    ("wall_wash", "Wall Wash", "Spreads light evenly down a nearby wall.", wall_wash, 0.8),
    ("batwing", "Batwing", "Pushes more light to both sides for a wider, more even spread.", BATWING, 0.24),
]


def candela_rows(shape):
    if isinstance(shape, str):
        row = shape.split()
        return [0], [row + ["0"] * (len(VERTICAL) - len(row))]
    text = lambda value: f"{value:.4f}".rstrip("0").rstrip(".")
    return ALL_AROUND, [[text(shape(v, h)) for v in VERTICAL] for h in ALL_AROUND]


def photometric_file(profile_id, name, horizontal, rows):
    join = lambda values: " ".join(map(str, values))
    return "\n".join([
        "IESNA:LM-63-2002",
        f"[TEST] {profile_id}",
        "[TESTLAB] Lumentide",
        "[MANUFAC] Lumentide Generic Synthetic",
        f"[LUMCAT] {profile_id}",
        f"[LUMINAIRE] Generic synthetic {name}; not measured fixture data.",
        "TILT=NONE",
        f"1 1000 1 {len(VERTICAL)} {len(horizontal)} 1 2 0 0 0",
        "1 1 0",
        join(VERTICAL),
        join(horizontal),
        *map(join, rows),
    ]) + "\n"


def curve(value_at, position):
    """A smooth curve through the values at whole positions (Catmull and Rom's), never beyond its neighbours."""
    i, t = int(position), position % 1
    a, b, c, d = (value_at(i + k) for k in (-1, 0, 1, 2))
    value = b + t * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a))) / 2
    return max(min(b, c), min(max(b, c), value))


def thumbnail(rows, distance, size=196):
    """The light on a wall behind the lamp, which hangs at the top."""
    # Beams fall off exponentially: between the listed angles, logarithms run smoothly.
    table = [[math.log(float(value) + 1) for value in row] for row in rows]
    planes = max(len(table) - 1, 1)  # the last one is the first again

    def at_plane(plane, position):
        row = table[plane % planes]
        return curve(lambda i: row[min(abs(i), len(row) - 1)], position)

    def candela(vertical, angle):
        return max(0, math.exp(curve(lambda plane: at_plane(plane, vertical / 5), angle / 15)) - 1)

    light = []
    for row in range(size):
        for column in range(size):
            x, y = (column + 0.5) * 2 / size - 1, (row + 0.5) * 2 / size - 0.12
            length = math.sqrt(x * x + y * y + distance * distance)
            vertical = math.degrees(math.acos(y / length))
            angle = math.degrees(math.atan2(x, distance)) % 360
            light.append(candela(vertical, angle) * distance / length ** 3)
    brightest = sorted(light)[-len(light) // 200]

    pixels = bytearray()
    for i, value in enumerate(light):
        if i % size == 0:
            pixels.append(0)
        bright = (value / brightest) ** 0.45
        for base, full in ((24, 255), (26, 226), (32, 170)):
            pixels.append(round(min(255, base + (full - base) * min(1, bright))))
    return png(size, size, bytes(pixels))


def png(width, height, rows):
    def chunk(kind, data):
        return struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))

    header = struct.pack(">IIBBBBB", width, height, 8, 2, 0, 0, 0)
    return b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", header) + chunk(b"IDAT", zlib.compress(rows, 9)) + chunk(b"IEND", b"")


def main():
    entries = []
    for file, name, description, shape, distance in PROFILES:
        profile_id = f"lumentide-generic-{file.replace('_', '-')}-v1"
        horizontal, rows = candela_rows(shape)
        (FOLDER / "profiles" / f"{file}_v1.ies").write_text(photometric_file(profile_id, name, horizontal, rows))
        (FOLDER / "thumbnails" / f"{file}_v1.png").write_bytes(thumbnail(rows, distance))
        entries.append({
            "id": profile_id,
            "display_name": name,
            "description": description,
            "profile_resource": f"resources/ies/profiles/{file}_v1.ies",
            "thumbnail_resource": f"resources/ies/thumbnails/{file}_v1.png",
            "provenance": {"kind": "synthetic", "author": "Lumentide", "measured_fixture_data": False,
                           "reference_lumens": 1000},
        })
    manifest = {"schema_version": 1, "preview_scene_version": 1, "profiles": entries}
    (FOLDER / "manifest.json").write_text(json.dumps(manifest, indent=2) + "\n")


if __name__ == "__main__":
    main()
