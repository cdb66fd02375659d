#!/usr/bin/env python3
"""Makes the sample scenes of this folder: python3 samples/make_samples.py

Everything is computed here, textures included, so that a scene can be changed and made anew.
World axes are those of glTF: y up, metres. The renderer's default sun stands high above -z.
"""
import json
import math
import pathlib
import random
import struct
import zlib

HERE = pathlib.Path(__file__).parent


# ---------------------------------------------------------------------------- meshes: positions, normals, uvs, indices

class Mesh:
    def __init__(self):
        self.positions, self.normals, self.uvs, self.indices = [], [], [], []

    def vertex(self, position, normal, uv=(0.0, 0.0)):
        self.positions.append(position)
        self.normals.append(normal)
        self.uvs.append(uv)
        return len(self.positions) - 1

    def quad(self, a, b, c, d):
        self.indices += [a, b, c, a, c, d]

    def add(self, other, offset=(0, 0, 0), rotate_y=0.0):
        """Appends another mesh, turned about its own y axis and moved."""
        first = len(self.positions)
        c, s = math.cos(rotate_y), math.sin(rotate_y)
        turn = lambda v: (c * v[0] + s * v[2], v[1], -s * v[0] + c * v[2])
        self.positions += [tuple(p + o for p, o in zip(turn(v), offset)) for v in other.positions]
        self.normals += [turn(n) for n in other.normals]
        self.uvs += other.uvs
        self.indices += [first + i for i in other.indices]
        return self

    def lean(self, angle):
        """Turns the mesh about the z axis."""
        c, s = math.cos(angle), math.sin(angle)
        turn = lambda v: (c * v[0] - s * v[1], s * v[0] + c * v[1], v[2])
        self.positions, self.normals = [turn(p) for p in self.positions], [turn(n) for n in self.normals]
        return self


def normalised(v):
    length = math.sqrt(sum(x * x for x in v)) or 1.0
    return tuple(x / length for x in v)


def box(size, centre=(0, 0, 0), uv_scale=1.0):
    """A sharp box; texture coordinates in metres times uv_scale."""
    mesh = Mesh()
    half = [s / 2 for s in size]
    for axis in range(3):
        u, v = (axis + 1) % 3, (axis + 2) % 3
        for sign in (-1, 1):
            normal = [0, 0, 0]
            normal[axis] = sign
            corners = []
            for du, dv in ((-1, -1), (1, -1), (1, 1), (-1, 1)):
                p = [0, 0, 0]
                p[axis], p[u], p[v] = sign * half[axis], du * half[u], dv * half[v]
                p = [x + c for x, c in zip(p, centre)]
                corners.append(mesh.vertex(tuple(p), tuple(normal), (p[u] * uv_scale, p[v] * uv_scale)))
            mesh.quad(*(corners if sign > 0 else corners[::-1]))
    return mesh


def rounded_box(size, radius, centre=(0, 0, 0), steps=4):
    """A box with round edges: each face of a subdivided cube is pushed out from the inner box."""
    mesh = Mesh()
    inner = [max(s / 2 - radius, 0) for s in size]
    angles = [math.tan(math.pi / 4 * i / steps) for i in range(-steps, steps + 1)]
    # Each face carries a grid that is dense in its round border and has one wide cell in the middle.
    grid = [(-1, a) for a in angles if a <= 0] + [(1, a) for a in angles if a >= 0]
    for axis in range(3):
        u, v = (axis + 1) % 3, (axis + 2) % 3
        for sign in (-1, 1):
            rows = []
            for side_v, bend_v in grid:
                row = []
                for side_u, bend_u in grid:
                    n = [0, 0, 0]
                    n[axis], n[u], n[v] = sign, bend_u, bend_v
                    n = normalised(n)
                    p = [0, 0, 0]
                    p[axis], p[u], p[v] = sign * inner[axis], side_u * inner[u], side_v * inner[v]
                    p = tuple(c + q + radius * m for c, q, m in zip(centre, p, n))
                    row.append(mesh.vertex(p, n, (p[u], p[v])))
                rows.append(row)
            for j in range(len(grid) - 1):
                for i in range(len(grid) - 1):
                    cell = (rows[j][i], rows[j][i + 1], rows[j + 1][i + 1], rows[j + 1][i])
                    mesh.quad(*(cell if sign > 0 else cell[::-1]))
    return mesh


def lathe(profile, segments=48, centre=(0, 0, 0)):
    """Turns a profile of (radius, height) points about the y axis. A None in it starts a new, sharp edge.

    The outside is to the right of the profile's direction when it runs from bottom to top.
    """
    mesh = Mesh()
    runs, run = [], []
    for point in profile + [None]:
        if point is None:
            runs.append(run)
            run = run[-1:]
        else:
            run.append(point)
    for run in runs:
        if len(run) < 2:
            continue
        length, rings = 0.0, []
        for k, (r, y) in enumerate(run):
            before, after = run[max(k - 1, 0)], run[min(k + 1, len(run) - 1)]
            if k:
                length += math.dist(run[k - 1], run[k])
            slope = normalised((after[1] - before[1], before[0] - after[0]))
            ring = []
            for i in range(segments + 1):
                a = 2 * math.pi * i / segments
                c, s = math.cos(a), math.sin(a)
                position = (centre[0] + r * c, centre[1] + y, centre[2] - r * s)
                ring.append(mesh.vertex(position, (slope[0] * c, slope[1], -slope[0] * s), (i / segments, length)))
            rings.append(ring)
        for low, high in zip(rings, rings[1:]):
            for i in range(segments):
                mesh.quad(low[i], low[i + 1], high[i + 1], high[i])
    return mesh


def arc(centre, radius, start, end, steps):
    """Points of a circular arc for a lathe profile, angles in degrees from the horizontal."""
    angles = [math.radians(start + (end - start) * i / steps) for i in range(steps + 1)]
    return [(max(centre[0] + radius * math.cos(a), 0.0), centre[1] + radius * math.sin(a)) for a in angles]


def sheet(function, columns, rows):
    """A smooth surface from a function of u and v in 0..1 that gives a position."""
    mesh, step = Mesh(), 1e-3
    for j in range(rows + 1):
        for i in range(columns + 1):
            u, v = i / columns, j / rows
            p = function(u, v)
            du = [b - a for a, b in zip(function(u - step, v), function(u + step, v))]
            dv = [b - a for a, b in zip(function(u, v - step), function(u, v + step))]
            n = normalised((du[1] * dv[2] - du[2] * dv[1], du[2] * dv[0] - du[0] * dv[2], du[0] * dv[1] - du[1] * dv[0]))
            mesh.vertex(tuple(p), n, (u, v))
    for j in range(rows):
        for i in range(columns):
            a = j * (columns + 1) + i
            mesh.quad(a, a + 1, a + columns + 2, a + columns + 1)
    return mesh


def crown(seed=11):
    """The leaves of a tree as one uneven ball of radius 1."""
    bumps, period = smooth_noise(seed, 14, 9), 14

    def surface(u, v):
        a, b = 2 * math.pi * u, math.pi * (v - 0.5)
        r = 0.74 + 0.42 * bumps(u * period, v * 9) * math.cos(b) ** 0.5
        return (r * math.cos(b) * math.cos(a), r * math.sin(b), -r * math.cos(b) * math.sin(a))

    return sheet(lambda u, v: surface(u, 0.01 + 0.98 * min(max(v, 0.0), 1.0)), 40, 22)


def upright_picture(width, height):
    """An upright picture that faces -x."""
    mesh = Mesh()
    corners = [(-0.5, -0.5, 0, 1), (0.5, -0.5, 1, 1), (0.5, 0.5, 1, 0), (-0.5, 0.5, 0, 0)]
    mesh.quad(*[mesh.vertex((0, y * height, x * width), (-1, 0, 0), (u, v)) for x, y, u, v in corners])
    return mesh


# ---------------------------------------------------------------------------- textures

def png(width, height, pixel):
    """An 8-bit RGB picture; pixel(x, y) gives three values in 0..1, y counts from the top."""
    rows = bytearray()
    previous = bytes(3 * width)
    for y in range(height):
        row = bytes(max(0, min(255, round(255 * c))) for x in range(width) for c in pixel(x, y))
        rows += b"\x02" + bytes((a - b) & 255 for a, b in zip(row, previous))
        previous = row
    chunk = lambda kind, data: struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))
    header = struct.pack(">IIBBBBB", width, height, 8, 2, 0, 0, 0)
    return (b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", header) + chunk(b"IDAT", zlib.compress(bytes(rows), 9)) + chunk(b"IEND", b""))


def smooth_noise(seed, period_x, period_y):
    """Tiling value noise over a lattice of the given size."""
    values = random.Random(seed)
    lattice = [[values.random() for _ in range(period_x)] for _ in range(period_y)]

    def sample(x, y):
        i, j = math.floor(x), math.floor(y)
        s, t = x - i, y - j
        s, t = s * s * (3 - 2 * s), t * t * (3 - 2 * t)
        at = lambda a, b: lattice[b % period_y][a % period_x]
        return (at(i, j) * (1 - s) + at(i + 1, j) * s) * (1 - t) + (at(i, j + 1) * (1 - s) + at(i + 1, j + 1) * s) * t

    return sample


def planks(dark, light, size=256, boards=6, seed=1):
    """Boards that run along x, each with a tone and a grain of its own."""
    tones = [random.Random(seed + b).random() for b in range(boards)]
    joints = [random.Random(seed + 50 + b).randrange(size) for b in range(boards)]
    grain = smooth_noise(seed, 8, 96)
    waves = smooth_noise(seed + 1, 4, 12)

    def pixel(x, y):
        board, inside = divmod(y * boards / size, 1)
        board = int(board)
        u, v = x / size, y / size
        fibres = grain(u * 8 + 3 * board, v * 96 + 2 * waves(u * 4 + board, v * 12))
        mix = round((0.55 * tones[board] + 0.45 * fibres) * 24) / 24
        seam = 0.45 if inside < 0.03 or (x - joints[board]) % size < 2 else 1.0
        return [seam * (a + (b - a) * mix) for a, b in zip(dark, light)]

    return png(size, size, pixel)


def weave(dark, light, size=64, threads=16):
    def pixel(x, y):
        i, j = x * threads // size, y * threads // size
        along = math.sin(math.pi * ((x if (i + j) % 2 else y) * threads / size % 1))
        return [a + (b - a) * (0.3 + 0.7 * along) for a, b in zip(dark, light)]

    return png(size, size, pixel)


def painting(size=160):
    """Hills in flat colours under a low sun."""
    ridges = [smooth_noise(seed, 6, 1) for seed in (3, 4, 5)]
    colours = [(0.80, 0.52, 0.34), (0.45, 0.33, 0.36), (0.16, 0.20, 0.28)]

    def pixel(x, y):
        u, v = x / size, y / size
        colour = (0.95, 0.80 - 0.25 * v, 0.62 - 0.25 * v)
        if math.dist((u, v), (0.66, 0.36)) < 0.11:
            colour = (0.98, 0.93, 0.80)
        for k, ridge in enumerate(ridges):
            if v > 0.42 + 0.17 * k + 0.16 * ridge(u * 4 + k, 0.5):
                colour = colours[k]
        return colour

    return png(size, size, pixel)


# ---------------------------------------------------------------------------- glTF

class Scene:
    def __init__(self):
        self.data = bytearray()
        self.gltf = {
            "asset": {"version": "2.0", "generator": "make_samples.py"}, "scene": 0, "scenes": [{"nodes": []}], "nodes": [],
            "meshes": [], "materials": [], "accessors": [], "bufferViews": [], "samplers": [{}],
            "textures": [], "images": [],
        }
        self.extensions = set()
        self.materials = {}
        self.geometry = {}

    def _view(self, data, **more):
        while len(self.data) % 4:
            self.data.append(0)
        self.gltf["bufferViews"].append({"buffer": 0, "byteOffset": len(self.data), "byteLength": len(data), **more})
        self.data += data
        return len(self.gltf["bufferViews"]) - 1

    def _accessor(self, values, kind, component, code, **more):
        flat = [x for v in values for x in v] if kind != "SCALAR" else values
        view = self._view(struct.pack(f"<{len(flat)}{code}", *flat))
        self.gltf["accessors"].append({"bufferView": view, "componentType": component, "count": len(values), "type": kind, **more})
        return len(self.gltf["accessors"]) - 1

    def texture(self, data):
        view = self._view(data)
        self.gltf["images"].append({"bufferView": view, "mimeType": "image/png"})
        self.gltf["textures"].append({"source": len(self.gltf["images"]) - 1, "sampler": 0})
        return len(self.gltf["textures"]) - 1

    def material(self, name, colour, roughness=0.5, metallic=0.0, texture=None, emission=None, **extensions):
        pbr = {"baseColorFactor": [*colour, 1], "roughnessFactor": roughness, "metallicFactor": metallic}
        if texture is not None:
            pbr["baseColorTexture"] = {"index": texture}
        material = {"name": name, "pbrMetallicRoughness": pbr}
        if emission:
            material["emissiveFactor"] = list(emission)
        if extensions:
            material["extensions"] = {f"KHR_materials_{key}": value for key, value in extensions.items()}
            self.extensions.update(material["extensions"])
        self.gltf["materials"].append(material)
        self.materials[name] = len(self.gltf["materials"]) - 1
        return name

    def place(self, name, mesh, material, at=(0, 0, 0), rotate_y=0.0, scale=1.0):
        """Puts a mesh into the scene; the same mesh object placed again shares its data."""
        if id(mesh) not in self.geometry:
            low = [min(p[k] for p in mesh.positions) for k in range(3)]
            high = [max(p[k] for p in mesh.positions) for k in range(3)]
            narrow = len(mesh.positions) < 65536
            self.geometry[id(mesh)] = (mesh, {
                "attributes": {
                    "POSITION": self._accessor(mesh.positions, "VEC3", 5126, "f", min=low, max=high),
                    "NORMAL": self._accessor(mesh.normals, "VEC3", 5126, "f"),
                    "TEXCOORD_0": self._accessor(mesh.uvs, "VEC2", 5126, "f"),
                },
                "indices": self._accessor(mesh.indices, "SCALAR", 5123 if narrow else 5125, "H" if narrow else "I"),
            })
        primitive = {**self.geometry[id(mesh)][1], "material": self.materials[material]}
        self.gltf["meshes"].append({"name": name, "primitives": [primitive]})
        self._node({"name": name, "mesh": len(self.gltf["meshes"]) - 1}, at, rotate_y, scale)

    def _node(self, node, at, rotate_y=0.0, scale=1.0):
        node["translation"] = list(at)
        if rotate_y:
            node["rotation"] = [0, math.sin(rotate_y / 2), 0, math.cos(rotate_y / 2)]
        if scale != 1.0:
            node["scale"] = [scale] * 3
        self.gltf["nodes"].append(node)
        self.gltf["scenes"][0]["nodes"].append(len(self.gltf["nodes"]) - 1)

    def point_light(self, name, at, colour, candela):
        self.extensions.add("KHR_lights_punctual")
        lights = self.gltf.setdefault("extensions", {}).setdefault("KHR_lights_punctual", {"lights": []})["lights"]
        lights.append({"type": "point", "name": name, "color": list(colour), "intensity": candela})
        self._node({"name": name, "extensions": {"KHR_lights_punctual": {"light": len(lights) - 1}}}, at)

    def camera(self, eye, target, vertical_fov_degrees, aspect=16 / 9):
        """A camera looks along its own -z with +y up."""
        back = normalised([e - t for e, t in zip(eye, target)])
        right = normalised((back[2], 0, -back[0]))
        up = (back[1] * right[2] - back[2] * right[1], back[2] * right[0] - back[0] * right[2], back[0] * right[1] - back[1] * right[0])
        self.gltf["cameras"] = [{"type": "perspective", "perspective": {
            "yfov": math.radians(vertical_fov_degrees), "aspectRatio": aspect, "znear": 0.01}}]
        self.gltf["nodes"].append({"name": "Camera", "camera": 0, "matrix": [*right, 0, *up, 0, *back, 0, *eye, 1]})
        self.gltf["scenes"][0]["nodes"].append(len(self.gltf["nodes"]) - 1)

    def save(self, file):
        self.gltf["buffers"] = [{"byteLength": len(self.data)}]
        self.gltf = {key: value for key, value in self.gltf.items() if value != []}
        if self.extensions:
            self.gltf["extensionsUsed"] = sorted(self.extensions)
        text = json.dumps(self.gltf, separators=(",", ":")).encode()
        text += b" " * (-len(text) % 4)
        data = bytes(self.data) + bytes(-len(self.data) % 4)
        size = 12 + 8 + len(text) + 8 + len(data)
        file.write_bytes(struct.pack("<4sII", b"glTF", 2, size) + struct.pack("<I4s", len(text), b"JSON") + text
                         + struct.pack("<I4s", len(data), b"BIN\0") + data)
        print(f"{file.name}: {size // 1024} KB")


# ---------------------------------------------------------------------------- the scenes

def reading_room():
    """A corner to read in: the sun comes through a tall window, a lamp stands beside the chair."""
    scene = Scene()
    chalk = scene.material("Chalk wall", (0.85, 0.83, 0.79), 0.9)
    accent = scene.material("Green wall", (0.38, 0.49, 0.43), 0.9)
    white = scene.material("White paint", (0.88, 0.88, 0.87), 0.35)
    floor = scene.material("Oak floor", (1, 1, 1), 0.42, texture=scene.texture(planks((0.46, 0.36, 0.27), (0.74, 0.62, 0.48))))
    rug = scene.material("Wool rug", (1, 1, 1), 1.0, texture=scene.texture(weave((0.62, 0.57, 0.50), (0.86, 0.82, 0.75))))
    walnut = scene.material("Walnut", (0.20, 0.105, 0.055), 0.35)
    fabric = scene.material("Mustard fabric", (0.64, 0.36, 0.10), 0.95)
    linen = scene.material("Linen", (0.87, 0.84, 0.78), 0.95)
    brass = scene.material("Brass", (0.89, 0.70, 0.36), 0.22, 1.0)
    bulb = scene.material("Bulb", (1, 1, 1), 0.5, emission=(1.0, 0.72, 0.42))
    leaf = scene.material("Leaf", (0.10, 0.26, 0.07), 0.45)
    foliage = scene.material("Foliage", (0.085, 0.15, 0.045), 0.9)
    grass = scene.material("Grass", (0.12, 0.18, 0.05), 1.0)
    hill = scene.material("Hills", (0.14, 0.20, 0.16), 1.0)
    shade_cloth = scene.material("Lamp shade", (0.87, 0.84, 0.78), 0.95, emission=(0.62, 0.40, 0.22))
    clay = scene.material("Clay", (0.58, 0.30, 0.20), 0.85)
    glass = scene.material("Glass", (0.96, 0.99, 0.98), 0.0, transmission={"transmissionFactor": 1.0}, ior={"ior": 1.5})
    glaze = scene.material("Blue glaze", (0.05, 0.13, 0.30), 0.15, clearcoat={"clearcoatFactor": 1.0, "clearcoatRoughnessFactor": 0.03})
    art = scene.material("Painting", (1, 1, 1), 0.7, texture=scene.texture(painting()))

    # The room: x from -2.6 to 2.6, z from -2 (window wall) to 2.4, 3.3 high. It is open behind the camera.
    height = 3.3
    scene.place("Floor", box((5.2, 0.1, 4.4), (0, -0.05, 0.2), 0.55), floor)
    scene.place("Ceiling", box((5.2, 0.1, 4.4), (0, height + 0.05, 0.2)), white)
    scene.place("Back wall", box((0.1, height, 4.4), (2.65, height / 2, 0.2)), accent)
    scene.place("Side wall", box((5.2, height, 0.1), (0, height / 2, 2.45)), chalk)
    left, right, sill, top = -2.2, 1.7, 0.25, 3.1
    wall = box((left + 2.6, height, 0.2), ((left - 2.6) / 2, height / 2, -2.1))
    wall.add(box((2.6 - right, height, 0.2), ((right + 2.6) / 2, height / 2, -2.1)))
    wall.add(box((right - left, sill, 0.2), ((left + right) / 2, sill / 2, -2.1)))
    wall.add(box((right - left, height - top, 0.2), ((left + right) / 2, (top + height) / 2, -2.1)))
    scene.place("Window wall", wall, chalk)
    frame = box((right - left, 0.03, 0.34), ((left + right) / 2, sill + 0.015, -2.05))
    for k in range(5):
        frame.add(box((0.05, top - sill, 0.045), (left + 0.025 + (right - left - 0.05) * k / 4, (sill + top) / 2, -2.12)))
    for y in (sill + 0.05, 2.2, top - 0.025):
        frame.add(box((right - left, 0.05, 0.06), ((left + right) / 2, y, -2.12)))
    scene.place("Window frame", frame, white)
    skirting = box((0.02, 0.1, 4.3), (2.59, 0.05, 0.2)).add(box((5.2, 0.1, 0.02), (0, 0.05, -1.99)))
    scene.place("Skirting", skirting, white)
    fold = lambda u, v: (0.28 * u + 0.015 * math.sin(9 * u + 5 * v), 3.08 * v, 0.035 * math.sin(2 * math.pi * 4 * u) * (1.25 - 0.5 * v))
    curtain = sheet(fold, 48, 6)
    scene.place("Curtain", curtain, linen, (right - 0.02, 0.04, -1.88))
    scene.place("Curtain left", curtain, linen, (left - 0.28, 0.04, -1.88))
    scene.place("Curtain rod", box((right - left + 0.8, 0.02, 0.02), ((left + right) / 2, 3.14, -1.88)), brass)

    # Outside, a lawn with trees runs up to hills.
    ridge = smooth_noise(21, 12, 1)
    trunk = lathe([(0.10, 0), (0.06, 1.4)], 10)
    slope = lambda u, v: (-30 + 120 * u, -0.35 + v * (1.5 + 9 * ridge(12 * u, 0.5)), -38 - 25 * v)
    scene.place("Hills", sheet(slope, 60, 6), hill)
    scene.place("Lawn", box((130, 0.1, 42), (28, -0.4, -23.2)), grass)
    tree = crown()
    for x, z, size, turn in ((5.6, -14.0, 1.5, 0.3), (15.0, -18.0, 1.9, 2.0), (10.5, -29.0, 2.1, 4.0), (24.0, -33.0, 2.6, 1.0)):
        scene.place("Tree", tree, foliage, (x, 1.75 * size, z), turn, size)
        scene.place("Trunk", trunk, walnut, (x, -0.4, z), 0, size)
    hedge = rounded_box((16, 1.0, 0.7), 0.25, steps=2)
    scene.place("Hedge", hedge, foliage, (7, 0.0, -7.6), 0.06)

    # An armchair turned towards the camera.
    chair = rounded_box((0.72, 0.17, 0.70), 0.055, (0, 0.38, 0))
    chair.add(rounded_box((0.66, 0.13, 0.60), 0.06, (0, 0.50, 0.03)))
    chair.add(rounded_box((0.72, 0.52, 0.17), 0.075, (0, 0.68, -0.30)))
    chair.add(rounded_box((0.15, 0.34, 0.72), 0.07, (-0.40, 0.50, 0)))
    chair.add(rounded_box((0.15, 0.34, 0.72), 0.07, (0.40, 0.50, 0)))
    scene.place("Armchair", chair, fabric, (1.45, 0, -0.75), -0.95)
    legs = Mesh()
    for x in (-0.34, 0.34):
        for z in (-0.27, 0.27):
            legs.add(lathe([(0.014, 0), (0.024, 0.30)], 12, (x, 0, z)))
    scene.place("Armchair legs", legs, walnut, (1.45, 0, -0.75), -0.95)
    scene.place("Cushion", rounded_box((0.40, 0.36, 0.12), 0.058, (0, 0.74, -0.12)), linen, (1.45, 0, -0.75), -0.80)
    scene.place("Rug", rounded_box((2.3, 0.024, 1.6), 0.011, (0.85, 0.012, 0.0), 2), rug)

    # A floor lamp behind it: the shade is open above and below.
    lamp = lathe([(0, 0), (0.15, 0), (0.15, 0.015), None, (0.15, 0.02), (0.012, 0.03), (0.011, 1.38), (0, 1.39)], 32)
    scene.place("Lamp stand", lamp, brass, (2.2, 0, 0.35))
    shade = lathe([(0.22, 1.38), (0.15, 1.68), None, (0.148, 1.68), (0.218, 1.38), (0.22, 1.38)], 48)
    scene.place("Lamp shade", shade, shade_cloth, (2.2, 0, 0.35))
    scene.place("Bulb", lathe(arc((0, 1.42), 0.035, -90, 90, 12), 24), bulb, (2.2, 0, 0.35))
    scene.point_light("Lamp", (2.2, 1.50, 0.35), (1.0, 0.70, 0.40), 700)  # just above the bulb

    # A round table with things that show their material.
    table = lathe([(0, 0.47), (0.30, 0.47), (0.315, 0.485), (0.30, 0.50), (0, 0.50)], 64)
    for k in range(3):
        a = 2 * math.pi * k / 3 + 0.4
        table.add(lathe([(0.011, 0), (0.018, 0.475)], 12, (0.21 * math.cos(a), 0, 0.21 * math.sin(a))))
    spot = (0.52, 0, 0.28)
    on_table = lambda x, z: (spot[0] + x, 0.50, spot[2] + z)
    scene.place("Table", table, walnut, spot)
    vase = [(0, 0.001), (0.045, 0.001)] + arc((0.02, 0.075), 0.06, -50, 40, 10) + [(0.028, 0.17), (0.026, 0.23), (0.034, 0.25)]
    inside = [(0.030, 0.25), (0.022, 0.23), (0.024, 0.17)] + arc((0.02, 0.077), 0.055, 40, -50, 10) + [(0.04, 0.012), (0, 0.012)]
    scene.place("Vase", lathe(vase + inside, 48), glass, on_table(-0.08, -0.10))
    bowl = [(0, 0), (0.04, 0), (0.045, 0.008)] + arc((0, 0.10), 0.10, -58, -8, 8) + arc((0, 0.10), 0.094, -8, -90, 10)
    scene.place("Bowl", lathe(bowl, 48), glaze, on_table(0.11, 0.07))
    books = [(0.20, 0.030, 0.14, 0.3), (0.185, 0.022, 0.13, -0.1)]
    pile = 0.0
    for (w, h, d, turn), colour in zip(books, (clay, linen)):
        x, y, z = on_table(-0.12, 0.11)
        scene.place("Book on table", box((w, h, d), (0, h / 2, 0)), colour, (x, y + pile, z), turn)
        pile += h

    # Shelves on the green wall, with books in muted colours.
    spines = [scene.material(f"Spine {k + 1}", colour, 0.7) for k, colour in enumerate(
        [(0.55, 0.12, 0.09), (0.10, 0.20, 0.33), (0.78, 0.70, 0.55), (0.16, 0.28, 0.20), (0.80, 0.50, 0.16), (0.12, 0.11, 0.12)])]
    dice = random.Random(7)
    stacks = {name: Mesh() for name in spines}
    for y in (1.30, 1.72):
        scene.place("Shelf", box((0.24, 0.03, 1.5), (2.48, y, -0.95)), walnut)
        z = -1.66
        while z < (-0.55 if y < 1.5 else -0.85):
            width, tall, deep = dice.uniform(0.018, 0.045), dice.uniform(0.19, 0.29), dice.uniform(0.14, 0.19)
            stacks[dice.choice(spines)].add(box((deep, tall, width * 0.94), (2.58 - deep / 2, y + 0.015 + tall / 2, z + width / 2)))
            z += width
    for name, mesh in stacks.items():
        scene.place("Books", mesh, name)
    scene.place("Globe", lathe(arc((0, 0.10), 0.085, -90, 90, 20), 40), brass, (2.46, 1.735, -0.50))
    scene.place("Picture", upright_picture(0.78, 0.78), art, (2.565, 1.72, 1.22))
    scene.place("Picture frame", box((0.03, 0.86, 0.86), (2.585, 1.72, 1.22)), walnut)

    # A plant by the window.
    pot = lathe([(0, 0), (0.12, 0), None, (0.12, 0), (0.17, 0.30), (0.185, 0.31), (0.185, 0.34), (0.16, 0.34), (0.155, 0.29), (0, 0.29)], 40)
    scene.place("Pot", pot, clay, (-0.35, 0, -1.55))
    plant = Mesh()
    for k in range(26):
        a, reach, rise = k * 2.39996, dice.uniform(0.22, 0.52), dice.uniform(0.45, 1.05)

        def blade(u, v, reach=reach, rise=rise):
            width = 0.055 * math.sin(math.pi * min(max(v, 0.0), 1.0) ** 0.75) + 0.004
            r, y = reach * v ** 1.5 if v > 0 else 0.0, rise * (v - 0.38 * v * v * v)
            return (r, y - 0.3 * abs(u - 0.5) * width, (u - 0.5) * 2 * width)

        plant.add(sheet(blade, 4, 9), (0, 0, 0), a)
    scene.place("Plant", plant, leaf, (-0.35, 0.28, -1.55))

    scene.camera((-2.35, 1.28, 1.95), (1.15, 0.92, -0.55), 40)
    scene.save(HERE / "reading-room.glb")


def materials():
    """Twelve materials on one shape, on the steps of a small stage."""
    scene = Scene()
    set_paint = scene.material("Stage", (0.80, 0.64, 0.54), 0.8)
    wall = scene.material("Studio wall", (0.42, 0.42, 0.43), 0.9)
    glow = scene.material("Softbox", (0.8, 0.8, 0.8), 0.9, emission=(1.0, 0.98, 0.94))
    wood = scene.texture(planks((0.30, 0.16, 0.09), (0.78, 0.55, 0.34), 256, 3, 5))
    coat = {"clearcoatFactor": 1.0, "clearcoatRoughnessFactor": 0.02}
    clear = {"transmissionFactor": 1.0}
    study = [
        scene.material("Gold", (1.0, 0.77, 0.34), 0.12, 1.0),
        scene.material("Brushed copper", (0.95, 0.64, 0.54), 0.38, 1.0),
        scene.material("Chrome", (0.80, 0.81, 0.82), 0.02, 1.0),
        scene.material("Cast iron", (0.32, 0.31, 0.30), 0.55, 1.0),
        scene.material("Glass", (1, 1, 1), 0.0, transmission=clear, ior={"ior": 1.5}),
        scene.material("Frosted glass", (0.75, 0.93, 0.88), 0.35, transmission=clear, ior={"ior": 1.45}),
        scene.material("Red lacquer", (0.55, 0.02, 0.02), 0.45, clearcoat=coat),
        scene.material("Blue plastic", (0.03, 0.14, 0.48), 0.28),
        scene.material("Porcelain", (0.88, 0.87, 0.84), 0.08),
        scene.material("Rubber", (0.025, 0.025, 0.028), 0.75),
        scene.material("Varnished wood", (1, 1, 1), 0.35, texture=wood, clearcoat=coat),
        scene.material("Terracotta", (0.66, 0.31, 0.20), 1.0),
    ]
    # A studio without daylight: a white room with softboxes, so that every reflection has a shape.
    scene.place("Room", box((9, 4, 9), (0, 2, 0)), wall)
    for name, size, centre in (("Softbox above", (3.6, 0.05, 2.2), (-0.5, 1.75, 0.1)),
                               ("Softbox left", (0.05, 1.9, 3.2), (-1.75, 1.0, 1.0)),
                               ("Softbox right", (0.05, 1.7, 0.5), (1.9, 0.95, 0.6))):
        scene.place(name, box(size, centre), glow)

    # The floor bends up into the backdrop without an edge.
    def sweep(u, v):
        bend, radius = min(max(v * 3 - 1, 0.0), 1.0) * math.pi / 2, 1.2
        z = 3.4 - 5.0 * min(v * 3, 1.0) - radius * math.sin(bend)
        return (4.4 * (2 * u - 1), 0.002 + radius * (1 - math.cos(bend)) + 1.6 * max(v * 3 - 2, 0.0), z)

    scene.place("Backdrop", sheet(sweep, 1, 48), set_paint)
    rise, depth = 0.17, 0.42
    for k in range(3):
        scene.place("Step", rounded_box((2.1, rise * k + 0.05, depth), 0.012, (0, (rise * k + 0.05) / 2, -depth * k)), set_paint)

    # A ball with a groove about a leaning axis: round and concave parts show how a material takes the light.
    radius = 0.135
    profile = arc((0, 0), radius, -90, -9, 18) + [None] + arc((0, 0), radius * 0.9, -8, 8, 4) + [None] + arc((0, 0), radius, 9, 90, 18)
    shape = lathe(profile, 64).lean(0.45)
    for k, name in enumerate(study):
        row, column = divmod(k, 4)
        step = 2 - row
        scene.place(name, shape, name, ((column - 1.5) * 0.47, rise * step + 0.05 + radius, -depth * step), -0.5)
    scene.camera((0.0, 1.25, 3.3), (0, 0.25, -0.35), 19.5)
    scene.save(HERE / "materials.glb")


if __name__ == "__main__":
    reading_room()
    materials()
