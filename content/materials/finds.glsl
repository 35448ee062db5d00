// What is there to be picked up: lies flat if its object looks up, else stands up towards the camera. A light runs over it now and then.
#shader Lantern Bay/Finds
#queue 2950
#cull off
#depth less-equal off
#blend source-alpha 1-source-alpha
uniform sampler2D _MainTex = white;
uniform vec4 _ExtraArrayData1[128];         // width, height
uniform vec4 _ExtraArrayData2[128];         // colour
uniform vec4 _ExtraArrayData3[128];         // place in the picture
varying vec2 uv;
varying vec2 at;
varying vec4 tint;
varying vec3 place;
varying float lies;
#pass Forward
#vertex
void main() {
    vec4 size = _ExtraArrayData1[instanceNumber], area = _ExtraArrayData3[instanceNumber];
    tint = pow(_ExtraArrayData2[instanceNumber], vec4(2.2, 2.2, 2.2, 1));
    at = vertexPosition.xy * 1.3 + 0.5;         // its shadow lies beside it
    uv = mix(area.xy, area.zw, at);
    vec3 foot = toWorld(vec3(0)), away = foot - camera.position;
    vec3 right = normalize(vec3(away.z, 0, -away.x));
    float lift = 0.06 + 0.03 * sin(camera.time * 2 + foot.x * 3 + foot.z);
    place = foot + right * (at.x - 0.5) * size.x + vec3(0, at.y * size.y + (at.y > 0 ? lift : 0), 0);
    vec3 ahead = toWorld(vec3(0, 0, 1)) - foot;
    lies = ahead.y > 0.5 ? 1 : 0;
    if (lies > 0) place = toWorld(vec3((0.5 - at.x) * size.x, (at.y - 0.5) * size.y, 0.025));
    gl_Position = toClip(place);
}
#fragment
void main() {
    vec2 over = max(abs(at - 0.5) - 0.5, 0), beside = (at - vec2(0.5, -0.04)) / vec2(0.42, 0.09);
    float shadow = 0.4 * smoothstep(1, 0.2, dot(beside, beside));
    if (over != vec2(0)) { pixel = vec4(0, 0, 0, shadow * (1 - lies)); return; }
    // In the bag each has a dark line round it; here its edge is in its own colours.
    vec4 wide = textureLod(_MainTex, uv, 3.5), own = texture(_MainTex, uv, -lies);
    own.rgb = mix(own.rgb, wide.rgb * 0.9, smoothstep(0.9, 0.6, wide.a));
    pixel = own * tint;
    float shine = smoothstep(0.45, 0, abs(fract(camera.time * 0.3 + place.x * 0.13) * 5 - at.x - at.y));
    vec3 light = lightAt(place, vec3(0, 1, 0));
    light = mix(light, vec3(dot(light, vec3(0.3, 0.59, 0.11))), 0.7);             // what words call violet is violet in the evening, too
    pixel.rgb = fogged(pixel.rgb * (light + shine * vec3(0.9, 0.7, 0.4)), place);
    float dark = lies * 0.35 * wide.a * (1 - pixel.a);               // close round what lies there
    pixel = vec4(pixel.rgb * pixel.a / max(pixel.a + dark, 0.001), pixel.a + dark);
}
