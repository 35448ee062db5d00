// Paving after a shower: dry only where something stands over it.
#shader Showcase/Wet floor
uniform colour _Color = vec4(0.98, 0.85, 0.68, 1);
uniform sampler2D _ScollingDepthTexture = black;        // how high things stand: 4 by 4 blocks of 24 metres, which go on at the other side
uniform vec4 m_ScrollingIndex;                          // the block that the picture began with
uniform vec4 _PreBakeDepthCameraWorldPos;               // from where it was made: far from there it shows the roofs of another place
varying vec3 place;
varying vec3 normal;
#pass Forward
#vertex
void main() {
    place = toWorld(vertexPosition);
    normal = toWorldDirection(vertexNormal);
    gl_Position = toClip(place);
}
#fragment
void main() {
    float dry = 0;                                      // the wind drives some drops in at the edge
    vec2 size = vec2(textureSize(_ScollingDepthTexture, 0)), at = (place.xz / 24 - m_ScrollingIndex.xy + 2) / 4 * size - 0.5;
    for (int i = 0; i < 16; i++) {                      // points of the picture around here, the near ones count for more
        vec2 point = floor(at) + vec2(i & 3, i >> 2) - 1, weight = max(2 - abs(point - at), 0) / 4;
        float roof = textureLod(_ScollingDepthTexture, fract((point + 0.5) / size), 0).r * 100 - 50;
        dry += weight.x * weight.y * step(place.y + 0.3, roof);
    }
    dry *= 1 - smoothstep(36, 48, distance(place.xz, _PreBakeDepthCameraWorldPos.xz));
    vec3 n = normalize(normal), ray = normalize(place - camera.position), colour = _Color.rgb * (0.9 + 0.2 * patchesAt(place.xz * 2.1));
    vec3 lit = litAt(colour * mix(0.26, 1, dry), place, n, 0), air = mix(light.fogColour.rgb, light.sky.rgb, clamp(-ray.y * 2, 0, 1));
    pixel = vec4(fogged(mix(lit, air, (1 - dry) * (0.16 + 0.6 * pow(1 - max(-ray.y, 0), 4))), place), 1);
}
