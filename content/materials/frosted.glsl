// Frosted glass: a small, soft copy of the picture. Until that is there, it isn't seen.
#shader Bay/Frosted
#queue 3000
#cull off
uniform sampler2D _ScreenTex = black;
uniform colour _Color = vec4(0.86, 0.95, 0.97, 1);
varying vec3 place;
varying vec3 own;
#pass Forward
#vertex
void main() {
    own = vertexPosition;
    place = toWorld(vertexPosition);
    gl_Position = toClip(place);
}
#fragment
void main() {
    ivec2 size = textureSize(_ScreenTex, 0);
    if (size.x < 16) discard;
    vec2 at = gl_FragCoord.xy / camera.size, grain = fract(sin(vec2(dot(own.xy, vec2(127.1, 311.7)), dot(own.xy, vec2(269.5, 183.3)))) * 43758.5) - 0.5;
    vec3 sum = vec3(0);
    for (int y = -2; y <= 2; y++) for (int x = -2; x <= 2; x++) sum += textureLod(_ScreenTex, at + (vec2(x, y) * 1.3 + grain) / vec2(size), 0).rgb;
    vec2 rim = abs(own.xy);
    pixel = vec4(mix(sum / 25 * _Color.rgb, vec3(0.8), 0.1 + 0.4 * smoothstep(0.485, 0.5, max(rim.x, rim.y))), 1);
}
