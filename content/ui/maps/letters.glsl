// Names on maps, out of the distance fields of up to eight fonts; the third number of a corner says which.
#shader UI/MapLetters
#queue 3000
#cull off
#depth less-equal off
#blend source-alpha 1-source-alpha
uniform sampler2D _FontTex1 = black;
uniform sampler2D _FontTex2 = black;
uniform sampler2D _FontTex3 = black;
uniform sampler2D _FontTex4 = black;
uniform sampler2D _FontTex5 = black;
uniform sampler2D _FontTex6 = black;
uniform sampler2D _FontTex7 = black;
uniform sampler2D _FontTex8 = black;
uniform colour _Color = vec4(1, 1, 1, 1);
uniform float _Margin = 5;                              // round each letter, in pixels of the font's texture; all lengths below are parts of it
uniform vec4 outline_color = vec4(0, 0, 0, 1);
uniform float outline_thickness = 0;
uniform float outline_dilate = 0;
uniform vec4 underlay_color = vec4(0, 0, 0, 0.5);
uniform float underlay_offsetx = 0;
uniform float underlay_offsety = 0;
uniform float underlay_dilate = 0;
uniform float underlay_softness = 0;
varying vec4 tint;
varying vec3 place;
#pass Forward
#vertex
void main() {
    tint = vertexColour;
    place = vertexUv0.xyz;
    gl_Position = toClip(toWorld(vertexPosition));
}
#fragment
float field(vec2 uv) {
    float font = place.z;
    float value = font < 0.5 ? texture(_FontTex1, uv).r : font < 1.5 ? texture(_FontTex2, uv).r : font < 2.5 ? texture(_FontTex3, uv).r : font < 3.5 ? texture(_FontTex4, uv).r
        : font < 4.5 ? texture(_FontTex5, uv).r : font < 5.5 ? texture(_FontTex6, uv).r : font < 6.5 ? texture(_FontTex7, uv).r : texture(_FontTex8, uv).r;
    return (value - 0.50196) * 1.9922;
}
vec4 over(vec4 above, vec4 below) {
    float alpha = above.a + below.a * (1 - above.a);
    return vec4((above.rgb * above.a + below.rgb * below.a * (1 - above.a)) / max(alpha, 1e-4), alpha);
}
void main() {
    vec2 size = vec2(textureSize(_FontTex1, 0)), dx = dFdx(place.xy) * size, dy = dFdy(place.xy) * size;
    float one = max(sqrt(0.5 * (dot(dx, dx) + dot(dy, dy))) / _Margin, 1e-4), inside = field(place.xy) + outline_dilate;
    vec4 face = tint * _Color;
    pixel = over(vec4(face.rgb, face.a * clamp(inside / one + 0.5, 0, 1)), vec4(outline_color.rgb, outline_color.a * face.a * clamp((inside + outline_thickness) / one + 0.5, 0, 1)));
    if (underlay_offsetx != 0 || underlay_offsety != 0 || underlay_dilate != 0 || underlay_softness != 0) {
        float below = field(place.xy - vec2(underlay_offsetx, underlay_offsety) * _Margin / size) + underlay_dilate, soft = max(one, underlay_softness);
        pixel = over(pixel, vec4(underlay_color.rgb, underlay_color.a * face.a * clamp(below / soft + 0.5, 0, 1)));
    }
}
