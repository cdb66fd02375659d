#!/usr/bin/env python3
"""Draws the program's icons, its cursor and its splash image into resources/, from the shapes below.

Needs rsvg-convert (Debian: librsvg2-bin). Shapes are SVG on a grid of 24 x 24; "dot" is a filled class, everything else
is drawn with a line 2 wide.
"""
import subprocess
from pathlib import Path

FOLDER = Path(__file__).resolve().parent.parent / "resources"
WHITE, DARK = "#ffffff", "#2b2d31"

BULB = '<path d="M9 17.5c0-2-3.5-3.7-3.5-8a6.5 6.5 0 0 1 13 0c0 4.3-3.5 6-3.5 8z"/><path d="M9.5 21.5h5"/>'
CORNERS = '<path d="M3 8V5a2 2 0 0 1 2-2h3M16 3h3a2 2 0 0 1 2 2v3M21 16v3a2 2 0 0 1-2 2h-3M8 21H5a2 2 0 0 1-2-2v-3"/>'
LENS = '<circle cx="10.5" cy="10.5" r="7.5"/><path d="m16 16 5.5 5.5"/>'
STAR = "M12 2.5l2.9 6.1 6.6.9-4.8 4.7 1.2 6.7-5.9-3.2-5.9 3.2 1.2-6.7L2.5 9.5l6.6-.9z"

NAVIGATION = {
    "assets": '<rect x="3" y="3" width="6.5" height="6.5" rx="1"/><rect x="14.5" y="3" width="6.5" height="6.5" rx="1"/>'
              '<rect x="3" y="14.5" width="6.5" height="6.5" rx="1"/><circle cx="17.75" cy="17.75" r="3.5"/>',
    "camera": '<path d="M4 7h3l2-3h6l2 3h3a2 2 0 0 1 2 2v9a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2V9a2 2 0 0 1 2-2z"/>'
              '<circle cx="12" cy="13" r="3.8"/>',
    "environment": '<path d="M2 18h20M6 22h12M6.5 18a5.5 5.5 0 0 1 11 0M12 3v4.5M3.5 9l3 2.8M20.5 9l-3 2.8"/>',
    "geometry": '<path d="M12 2l9 5v10l-9 5-9-5V7zM3 7l9 5 9-5M12 12v10"/>',
    "lights": BULB,
    "materials": '<circle cx="12" cy="12" r="9.5"/><path d="M6.5 12A5.5 5.5 0 0 1 12 6.5"/>',
    "post_processing": '<path d="M3 6h9M18 6h3M3 12h2M11 12h10M3 18h10M19 18h2"/><circle cx="15" cy="6" r="2.6"/>'
                       '<circle cx="8" cy="12" r="2.6"/><circle cx="16" cy="18" r="2.6"/>',
    "render": '<rect x="2" y="3.5" width="20" height="17" rx="2"/><circle class="dot" cx="8" cy="9.5" r="2"/>'
              '<path d="m3 18.5 5.5-4 3 2.5 5-5.5 5 5"/>',
    "scatter": '<path d="M2 21h20M5.5 21v-6M12 21v-9M18.5 21v-6"/><circle class="dot" cx="5.5" cy="13.5" r="2.7"/>'
               '<circle class="dot" cx="12" cy="7.5" r="4.5"/><circle class="dot" cx="18.5" cy="13.5" r="2.7"/>',
    "scene": '<path d="M12 3 21.5 8.5 12 14 2.5 8.5zM2.5 15l9.5 5.5 9.5-5.5"/>',
    "sketchup": '<path d="M3 21V10l8-6.5 5 4M3 21h8.5M7 21v-6h4"/><path d="m13.5 21.5.8-3.3 6-6 2.5 2.5-6 6z"/>',
}

TOOLBAR = {
    "auto_exposure_icon": '<circle cx="12" cy="12" r="4.5"/><path class="dot" d="M12 7.5a4.5 4.5 0 0 1 0 9z"/>'
                          '<path d="M12 1.5v2M12 20.5v2M1.5 12h2M20.5 12h2M4.6 4.6 6 6M18 18l1.4 1.4M19.4 4.6 18 6M6 18l-1.4 1.4"/>',
    "denoise_icon": '<path class="dot" d="M12 3h7a2 2 0 0 1 2 2v14a2 2 0 0 1-2 2h-7z"/>'
                    + "".join(f'<circle class="dot" cx="{x}" cy="{y}" r="1.6"/>'
                              for x, y in ((8.5, 4.6), (8.5, 9.5), (8.5, 14.5), (8.5, 19.4), (4, 7), (4, 12), (4, 17))),
    "focus_pick_button": '<circle cx="12" cy="12" r="7"/><circle class="dot" cx="12" cy="12" r="2"/>'
                         '<path d="M12 1.5v3.5M12 19v3.5M1.5 12h3.5M19 12h3.5"/>',
    "help_icon": '<circle cx="12" cy="12" r="9.5"/><path d="M9.2 9.2a2.9 2.9 0 1 1 4.2 2.6c-1 .5-1.4 1-1.4 2.2"/>'
                 '<circle class="dot" cx="12" cy="17.3" r="1.3"/>',
    "info_pick_button": '<circle cx="12" cy="12" r="9.5"/><path d="M12 11.5V17"/><circle class="dot" cx="12" cy="7.6" r="1.4"/>',
    "light_overlay_icon": CORNERS + f'<g transform="translate(4.8 4.4) scale(.6)" stroke-width="3">{BULB}</g>',
    "lock_render": '<rect x="4" y="11" width="16" height="10.5" rx="2"/><path d="M7.5 11V7.5a4.5 4.5 0 0 1 9 0V11M12 15v2.5"/>',
    "material_pick_button": '<path d="m14.2 6.2 3-3a2.1 2.1 0 0 1 3 0l.6.6a2.1 2.1 0 0 1 0 3l-3 3"/><path d="m12 5.5 6.5 6.5"/>'
                            '<path d="M13.8 7.3 4.5 16.6 3 21l4.4-1.5 9.3-9.3"/>',
    "pause_render": '<rect class="dot" x="5.5" y="4" width="4.5" height="16" rx="1.2"/>'
                    '<rect class="dot" x="14" y="4" width="4.5" height="16" rx="1.2"/>',
    "resume_render": '<path class="dot" d="M7 4.6a1 1 0 0 1 1.5-.9l11.6 7.4a1 1 0 0 1 0 1.8L8.5 20.3A1 1 0 0 1 7 19.4z"/>',
    "save_button": '<path d="M12 3v12.5M6.5 10.5l5.5 5.5 5.5-5.5M3 16.5v3a2 2 0 0 0 2 2h14a2 2 0 0 0 2-2v-3"/>',
    "zoom_fit_icon": CORNERS + '<rect x="7.5" y="8.5" width="9" height="7" rx="1"/>',
    "zoom_in_icon": LENS + '<path d="M10.5 7.3v6.4M7.3 10.5h6.4"/>',
    "zoom_out_icon": LENS + '<path d="M7.3 10.5h6.4"/>',
}

# The sun over two waves.
EMBLEM = """
<defs>
  <linearGradient id="sky" x1="0" y1="0" x2="0" y2="1"><stop offset="0" stop-color="#13233f"/><stop offset="1" stop-color="#2f6f8f"/></linearGradient>
  <linearGradient id="sun" x1="0" y1="0" x2="0" y2="1"><stop offset="0" stop-color="#ffe9a8"/><stop offset="1" stop-color="#ff9f4a"/></linearGradient>
</defs>
<rect x=".5" y=".5" width="23" height="23" rx="5" fill="url(#sky)" stroke="none"/>
<circle cx="12" cy="11.5" r="5.5" fill="url(#sun)" stroke="none"/>
<path d="M.5 14.5c3-2.5 5.5-2.5 8.5 0s6 2.5 9 0 4-2 5.5-1.2v5.2a5 5 0 0 1-5 5h-13a5 5 0 0 1-5-5z" fill="#3fa7b5" stroke="none"/>
<path d="M.5 18c2.5-1.8 5-1.8 8 .2s6.5 2 9.5 0 4-1.7 5.5-1v1.3a5 5 0 0 1-5 5h-13a5 5 0 0 1-5-5z" fill="#1d6379" stroke="none"/>
"""

# Nobody's trademark: a house with a roof.
HOST = ('<path d="M4 11v9.5h16V11" fill="#e8edf2" stroke="none"/><path d="M12 2 1.5 11.5h21z" fill="#3d7dca" stroke="none"/>'
        '<path d="M10 20.5v-6h4v6z" fill="#7a8794" stroke="none"/>')

# 16 pixels large, so one is 1.5 wide here: the lines meet the pixels exactly, or they would be grey.
PICKER = ('<g stroke-linecap="butt"><path d="M12 0v9M12 15v9M0 12h9M15 12h9" stroke="#000" stroke-width="6"/>'
          '<path d="M12 1.5v6M12 16.5v6M1.5 12h6M16.5 12h6" stroke-width="3"/></g>')

SPLASH = """<svg xmlns="http://www.w3.org/2000/svg" width="800" height="600" viewBox="0 0 800 600">
<defs>
  <linearGradient id="sky" x1="0" y1="0" x2="0" y2="1">
    <stop offset="0" stop-color="#0d1a30"/><stop offset=".55" stop-color="#2c5f80"/><stop offset=".75" stop-color="#e9a06a"/>
  </linearGradient>
  <radialGradient id="glow"><stop offset="0" stop-color="#fff1c4"/><stop offset=".28" stop-color="#ffd58a"/>
    <stop offset=".3" stop-color="#ffc070" stop-opacity=".55"/><stop offset="1" stop-color="#ffb060" stop-opacity="0"/></radialGradient>
</defs>
<clipPath id="corners"><rect width="800" height="600" rx="10"/></clipPath>
<g clip-path="url(#corners)">
<rect width="800" height="600" fill="url(#sky)"/>
<circle cx="400" cy="385" r="300" fill="url(#glow)"/>
<path d="M0 410c90-45 180-45 280-5s210 45 310 0 150-35 210-15v210H0z" fill="#3a8d9d"/>
<path d="M0 455c100-35 190-30 290 5s210 35 300 0 150-30 210-10v150H0z" fill="#23677c"/>
<path d="M0 505c110-30 200-25 300 5s200 30 290 5 150-25 210-10v95H0z" fill="#123a4c"/>
<text x="400" y="150" text-anchor="middle" font-family="Roboto" font-weight="500" font-size="76" letter-spacing="6" fill="#fff">Lumentide</text>
</g>
</svg>"""


def icon(shapes, color=WHITE):
    return (f'<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24"><style>.dot{{fill:{color};stroke:none}}</style>'
            f'<g fill="none" stroke="{color}" stroke-width="2" stroke-linecap="round" stroke-linejoin="round">{shapes}</g></svg>')


def draw(svg, name, width, height=None):
    file = FOLDER / name
    file.parent.mkdir(parents=True, exist_ok=True)
    subprocess.run(["rsvg-convert", "-w", str(width), "-h", str(height or width), "-o", file], input=svg.encode(), check=True)


def main():
    for name, shapes in NAVIGATION.items():
        draw(icon(shapes), f"icons/navigation/{name}.png", 192)
    for name, shapes in TOOLBAR.items():
        draw(icon(shapes), f"icons/toolbar/{name}.png", 192)
        draw(icon(shapes, DARK), f"icons/toolbar/{name}_dark.png", 192)
    draw(icon(f'<path d="{STAR}"/>'), "icons/favorite.png", 192)
    draw(icon(f'<path d="{STAR}" fill="#fff"/>'), "icons/favorite_filled.png", 192)
    draw(icon(HOST), "icons/sketchup_icon_32x32.png", 32)
    draw(icon(EMBLEM), "icons/lumentide_icon_large.png", 64)
    draw(icon(EMBLEM), "icons/lumentide_icon_small.png", 32)
    draw(icon(EMBLEM), "icons/about.png", 128)
    draw(icon(PICKER), "cursors/picker.png", 16)
    draw(SPLASH, "splash.png", 800, 600)


if __name__ == "__main__":
    main()
