#shader Skybox/Panoramic
#cull off
#depth less-equal off
uniform sampler2D _MainTex = grey;
uniform colour _Color = vec4(1);
uniform float _Rotation = 0;
varying vec3 place;
#pass Forward
#vertex
void main() {
    place = toWorld(vertexPosition);
    gl_Position = toClip(place);
}
#fragment
void main() {
    vec3 d = normalize(place - camera.position);
    vec2 at = vec2(atan(d.x, d.z) / 6.2831853 + 0.5 + _Rotation / 360, asin(clamp(d.y, -1, 1)) / 3.1415927 + 0.5);
    pixel = vec4(textureLod(_MainTex, at, 0).rgb * _Color.rgb, 1);      // without mips there is no seam behind
}
