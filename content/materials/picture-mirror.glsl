// What is mirrored of the picture itself: its way is followed until something stands there, and what the picture lacks isn't found.
uniform sampler2D _CameraDepthTexture = black;
uniform sampler2D _CameraColourTexture = black;

#ifdef engine_FRAGMENT
// Metres that a place lies behind what is seen before it; below 0 it is free.
float hiddenBy(vec3 at, out vec2 seen) {
    vec4 clip = toClip(at);
    seen = clip.w > 0 ? clip.xy / clip.w * 0.5 + 0.5 : vec2(-1);
    return clip.w - 1 / (camera.fromClip * vec4(seen * 2 - 1, textureLod(_CameraDepthTexture, seen, 0).r, 1)).w;         // also where a looking glass cuts the picture off
}

// Nothing that mirrors is quite even: the farther away, the less sharp. Drawn up and down, as waves do it.
vec3 softly(vec2 at, float away) {
    vec2 wide = vec2(0.0012, 0.003) * (1 + min(away, 30) * 0.12);
    vec3 sum = vec3(0);
    for (int i = 0; i < 9; i++) {
        float turn = float(i) * 2.4;
        sum += textureLod(_CameraColourTexture, at + wide * sqrt(float(i) / 8) * vec2(cos(turn), sin(turn)), 0).rgb;
    }
    return sum / 9;
}

// The last number says how much that counts. A way that ends behind something is guessed to go on to what is seen beside that; one that comes out again has met nothing.
vec4 mirroredInPicture(vec3 place, vec3 way) {
    float reach = 0.05, stride = 0.25, behind = -1;
    vec2 seen;
    vec4 guess = vec4(0);
    for (int i = 0; i < 32; i++) {
        float before = reach, wasBehind = behind;
        reach += stride;
        behind = hiddenBy(place + way * reach, seen);
        if (any(lessThan(seen, vec2(0))) || any(greaterThan(seen, vec2(1)))) break;
        if (behind <= 0) guess = vec4(0);
        if (behind > 0 && wasBehind <= 0) {             // it went through something, or only behind it
            float from = before, to = reach, hidden = behind;
            for (int k = 0; k < 5; k++) {
                float middle = (from + to) * 0.5;
                hidden = hiddenBy(place + way * middle, seen);
                if (hidden > 0) to = middle; else from = middle;
            }
            hidden = hiddenBy(place + way * to, seen);
            bool isMet = hidden < 0.1 + stride * 0.12;
            float open = 0;
            if (!isMet) {                               // beside it is only sky, as wherever nothing is met; or what lies below the mirror
                vec3 free = place + way * from;
                float beyond = -hiddenBy(free, seen), far = toClip(free).w;
                open = max(smoothstep(60, 200, beyond), step(mix(camera.position.y, free.y, 1 + beyond / far), place.y));
            }
            vec2 inside = min(seen, 1 - seen) * vec2(8, 6);
            guess = vec4(softly(seen, reach), (1 - open) * clamp(min(inside.x, inside.y), 0, 1) * (1 - smoothstep(26, 31, float(i))));
            if (isMet) break;
        }
        stride *= 1.11;
    }
    return guess;
}
#endif
