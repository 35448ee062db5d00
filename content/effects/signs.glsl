// A turning circle of signs, of radius 1: how bright it is at a place.
// Its lines are as thick everywhere, however flat they are seen, and never thinner than a pixel. At the edge of what stands before it there are none.
float line(float off, float wide, float pixel) {
    float step = length(vec2(dFdx(off), dFdy(off)));
    return clamp(max(wide / max(pixel, 0.00001), 0.6) + 0.5 - abs(off) / max(step, 0.00001), 0, 1) * smoothstep(0.2, 0.1, step);
}

float signsAt(vec2 uv) {
    float r = length(uv), turn = atan(uv.y, uv.x) / 6.2831853, t = camera.time;
    vec2 right = dFdx(uv), up = dFdy(uv);
    float pixel = max(sqrt(abs(right.x * up.y - right.y * up.x)), 0.35 * max(length(right), length(up)));         // also where they hang down a wall
    float lines = line(r - 0.94, 0.012, pixel) + line(r - 0.74, 0.008, pixel) + line(r - 0.34, 0.009, pixel);
    // Twelve signs between the outer rings: strokes that differ from place to place.
    float along = (turn + t * 0.02) * 12, sign = floor(along);
    vec2 in_ = vec2(fract(along) - 0.5, (r - 0.84) * 6);
    float stroke = smoothstep(0.05, 0.02, abs(abs(in_.x) - 0.12 - 0.05 * sin(sign * 7))) * step(abs(in_.y), 0.3)
        + smoothstep(0.1, 0.05, abs(in_.y - 0.18 * sin(sign * 5))) * step(abs(in_.x), 0.17);
    // A star that turns the other way.
    float angle = (turn - t * 0.03) * 6.2831853, star = 0;
    for (int i = 0; i < 3; i++) {
        float a = angle + float(i) * 2.0943951;
        star += line(r * cos(a) - 0.36, 0.008, pixel) * step(r, 0.74);
    }
    float pulse = 0.75 + 0.25 * sin(t * 2.2 - r * 6);
    return clamp(lines + stroke + star, 0, 1) * pulse + 0.12 * (1 - r) * step(r, 0.94);
}
