// Letters over the world, and the plain ground behind them, whose quads have 1 as their third number.
// With FONT_SET the letters come from up to eight fonts, and the third number says from which: names on maps.
#shader HUD/Letters
#queue 3000
#cull off
#depth less-equal off
#blend source-alpha 1-source-alpha
#keyword FONT_SET
#include text.glsl
#ifdef FONT_SET
uniform sampler2D _FontTex1 = black;
uniform sampler2D _FontTex2 = black;
uniform sampler2D _FontTex3 = black;
uniform sampler2D _FontTex4 = black;
uniform sampler2D _FontTex5 = black;
uniform sampler2D _FontTex6 = black;
uniform sampler2D _FontTex7 = black;
uniform sampler2D _FontTex8 = black;
uniform colour _Color = vec4(1);
#endif
varying vec4 tint;
varying vec3 place;
#pass Forward
#vertex
void main() {
    tint = vertexColour;
#ifdef FONT_SET
    tint *= _Color;
#endif
    place = vertexUv0.xyz;
    gl_Position = toClip(toWorld(vertexPosition));
}
#fragment
#ifdef FONT_SET
float field(vec2 uv) {
    float font = place.z;
    float value = font < 0.5 ? texture(_FontTex1, uv).r : font < 1.5 ? texture(_FontTex2, uv).r : font < 2.5 ? texture(_FontTex3, uv).r : font < 3.5 ? texture(_FontTex4, uv).r
        : font < 4.5 ? texture(_FontTex5, uv).r : font < 5.5 ? texture(_FontTex6, uv).r : font < 6.5 ? texture(_FontTex7, uv).r : texture(_FontTex8, uv).r;
    return (value - 0.50196) * 1.9922;
}
vec2 fontSize() {
    float font = place.z;
    return vec2(font < 0.5 ? textureSize(_FontTex1, 0) : font < 1.5 ? textureSize(_FontTex2, 0) : font < 2.5 ? textureSize(_FontTex3, 0) : font < 3.5 ? textureSize(_FontTex4, 0)
        : font < 4.5 ? textureSize(_FontTex5, 0) : font < 5.5 ? textureSize(_FontTex6, 0) : font < 6.5 ? textureSize(_FontTex7, 0) : textureSize(_FontTex8, 0));
}
void main() {
    vec2 size = fontSize(), dx = dFdx(place.xy) * size, dy = dFdy(place.xy) * size;
    float one = max(sqrt(0.5 * (dot(dx, dx) + dot(dy, dy))) / _Margin, 1e-4), inside = field(place.xy) + outline_dilate;
    pixel = text_Over(vec4(tint.rgb, tint.a * text_Cover(inside, one)), vec4(outline_color.rgb, outline_color.a * tint.a * text_Cover(inside + outline_thickness, one)));
    if (underlay_offsetx != 0 || underlay_offsety != 0 || underlay_dilate != 0 || underlay_softness != 0) {
        float below = field(place.xy - vec2(underlay_offsetx, underlay_offsety) * _Margin / size) + underlay_dilate;
        pixel = text_Over(pixel, vec4(underlay_color.rgb, underlay_color.a * tint.a * text_Cover(below, max(one, underlay_softness))));
    }
}
#else
void main() { pixel = place.z > 0.5 ? tint : textPixel(place.xy, tint, 0); }
#endif
