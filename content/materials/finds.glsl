// What lies on the ground to be picked up: stands up towards the camera, and a light runs over it now and then.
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
#pass Forward
#vertex
void main() {
    vec4 size = _ExtraArrayData1[instanceNumber], area = _ExtraArrayData3[instanceNumber];
    tint = pow(_ExtraArrayData2[instanceNumber], vec4(2.2, 2.2, 2.2, 1));
    at = vertexPosition.xy + 0.5;
    uv = mix(area.xy, area.zw, at);
    vec3 foot = toWorld(vec3(0)), away = foot - camera.position;
    vec3 right = normalize(vec3(away.z, 0, -away.x));
    float lift = 0.06 + 0.03 * sin(camera.time * 2 + foot.x * 3 + foot.z);
    place = foot + right * vertexPosition.x * size.x + vec3(0, at.y * size.y + lift, 0);
    gl_Position = toClip(place);
}
#fragment
void main() {
    pixel = texture(_MainTex, uv) * tint;
    float shine = smoothstep(0.45, 0, abs(fract(camera.time * 0.3 + place.x * 0.13) * 5 - at.x - at.y));
    vec3 light = lightAt(place, vec3(0, 1, 0));
    light = mix(light, vec3(dot(light, vec3(0.3, 0.59, 0.11))), 0.7);             // what words call violet is violet in the evening, too
    pixel.rgb = fogged(pixel.rgb * (light + shine * vec3(0.9, 0.7, 0.4)), place);
}
