// Hot air over a fire: what stands behind it trembles. It comes before the flames, which it would hide.
#shader Bay/Hot air
#queue 2900
#cull off
#depth less-equal off
#blend source-alpha 1-source-alpha
#keyword _USE_SCREENTEX
uniform sampler2D _CameraColourTexture = black;
uniform sampler2D _CameraDepthTexture = black;
varying vec2 uv;
varying vec3 place;
varying float strength;
#pass Forward
#vertex
void main() {
    uv = vertexUv0.xy * 2 - 1;
    place = toWorld(vertexPosition);
    gl_Position = toClip(place);
    strength = vertexColour.a * smoothstep(1.5, 5, gl_Position.w);         // right before the camera it would bend the whole picture
}
#fragment
void main() {
    pixel = vec4(0);
#ifdef _USE_SCREENTEX
    float soft = clamp(1 - dot(uv, uv), 0, 1) * strength, t = camera.time;
    vec4 clip = toClip(place);
    vec2 at = clip.xy / clip.w * 0.5 + 0.5;
    if (placeOf(at, textureLod(_CameraDepthTexture, at, 0).r).y < 0) return;        // the sea lies before that, which comes after the picture was kept
    vec2 waves = vec2(sin(place.y * 19 - t * 8 + 2 * sin(place.x * 11 + t * 3)), 0.6 * sin(place.x * 17 + t * 5 - place.y * 9));
    pixel = vec4(textureLod(_CameraColourTexture, at + waves * (0.03 * soft / clip.w), 0).rgb, smoothstep(0, 0.25, soft));
#endif
}
