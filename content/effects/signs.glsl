// A turning circle of signs, of radius 1: how bright it is at a place.
float ring(float r, float at, float wide) { return smoothstep(wide, wide * 0.4, abs(r - at)); }

float signsAt(vec2 uv) {
    float r = length(uv), turn = atan(uv.y, uv.x) / 6.2831853, t = camera.time;
    float lines = ring(r, 0.94, 0.018) + ring(r, 0.74, 0.012) + ring(r, 0.34, 0.014);
    // Twelve signs between the outer rings: strokes that differ from place to place.
    float along = (turn + t * 0.02) * 12, sign = floor(along);
    vec2 in_ = vec2(fract(along) - 0.5, (r - 0.84) * 6);
    float stroke = smoothstep(0.05, 0.02, abs(abs(in_.x) - 0.12 - 0.05 * sin(sign * 7))) * step(abs(in_.y), 0.3)
        + smoothstep(0.1, 0.05, abs(in_.y - 0.18 * sin(sign * 5))) * step(abs(in_.x), 0.17);
    // A star that turns the other way.
    float angle = (turn - t * 0.03) * 6.2831853, star = 0;
    for (int i = 0; i < 3; i++) {
        float a = angle + float(i) * 2.0943951;
        star += smoothstep(0.012, 0.005, abs(r * cos(a) - 0.36)) * step(r, 0.74);
    }
    float pulse = 0.75 + 0.25 * sin(t * 2.2 - r * 6);
    return clamp(lines + stroke + star, 0, 1) * pulse + 0.12 * (1 - r) * step(r, 0.94);
}
