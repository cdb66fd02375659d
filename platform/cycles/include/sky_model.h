#pragma once

// A clear sky with a sun, seen from an altitude over a round Earth: sunlight that air, dust and ozone scatter and
// absorb, scattered as often as it takes. Densities are relative to a usual day, angles in radians, altitudes in
// metres, colours CIE XYZ radiance.

// Fills a picture of the sky. Columns go once around, starting at the sun's azimuth; row y shows the elevation
// a * |a| * pi / 2 with a = 2 * y / height - 1, so the rows are densest at the horizon. Pixels are `stride` floats
// apart.
void SKY_multiple_scattering_precompute_texture(float* pixels, int stride, int width, int height, float sun_elevation,
                                                float altitude, float air_density, float aerosol_density,
                                                float ozone_density);

// The radiance of the sun's disc at its lower and upper edge, not darkened towards its rim.
void SKY_multiple_scattering_precompute_sun(float sun_elevation, float angular_diameter, float altitude,
                                            float air_density, float aerosol_density, float ozone_density,
                                            float bottom[3], float top[3]);

// How far below the horizontal the ground begins.
float SKY_earth_intersection_angle(float altitude);
