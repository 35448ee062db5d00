// Panels over moving things: pictures out of layers, and letters out of the textures of up to eight fonts, each letter with one of fifty styles.
// The third number of a place is the layer or the font, the fourth the style; pictures have -1 there.
#shader HUD/Panels
#queue 3000
#cull off
#depth less-equal off
#blend source-alpha 1-source-alpha
uniform sampler2DArray _SpriteTex;
uniform sampler2D _FontTex1 = black;
uniform sampler2D _FontTex2 = black;
uniform sampler2D _FontTex3 = black;
uniform sampler2D _FontTex4 = black;
uniform sampler2D _FontTex5 = black;
uniform sampler2D _FontTex6 = black;
uniform sampler2D _FontTex7 = black;
uniform sampler2D _FontTex8 = black;
uniform float _HasFont2 = 0;
uniform float _HasFont3 = 0;
uniform float _HasFont4 = 0;
uniform float _HasFont5 = 0;
uniform float _HasFont6 = 0;
uniform float _HasFont7 = 0;
uniform float _HasFont8 = 0;
uniform float _Margin = 5;                              // in pixels of the fonts
uniform vec4 outline_color[50];
uniform vec4 underlay_color[50];
uniform float outline_thickness[50];
uniform float outline_dilate[50];
uniform float underlay_offsetx[50];
uniform float underlay_offsety[50];
uniform float underlay_dilate[50];
uniform float underlay_softness[50];
varying vec4 tint;
varying vec4 place;
#pass Forward
#vertex
void main() {
    tint = vertexColour;
    place = vertexUv0;
    gl_Position = toClip(toWorld(vertexPosition));
}
#fragment
// How far inside a letter a place is; 0 on its outline. Fonts that there aren't cost nothing.
float inside(int font, vec2 uv) {
    float field = textureLod(_FontTex1, uv, 0).r;
    if (_HasFont2 > 0 && font == 1) field = textureLod(_FontTex2, uv, 0).r;
    if (_HasFont3 > 0 && font == 2) field = textureLod(_FontTex3, uv, 0).r;
    if (_HasFont4 > 0 && font == 3) field = textureLod(_FontTex4, uv, 0).r;
    if (_HasFont5 > 0 && font == 4) field = textureLod(_FontTex5, uv, 0).r;
    if (_HasFont6 > 0 && font == 5) field = textureLod(_FontTex6, uv, 0).r;
    if (_HasFont7 > 0 && font == 6) field = textureLod(_FontTex7, uv, 0).r;
    if (_HasFont8 > 0 && font == 7) field = textureLod(_FontTex8, uv, 0).r;
    return (field - 0.50196) * 1.9922;
}

vec2 fontSize(int font) {
    vec2 size = vec2(textureSize(_FontTex1, 0));
    if (_HasFont2 > 0 && font == 1) size = vec2(textureSize(_FontTex2, 0));
    if (_HasFont3 > 0 && font == 2) size = vec2(textureSize(_FontTex3, 0));
    if (_HasFont4 > 0 && font == 3) size = vec2(textureSize(_FontTex4, 0));
    if (_HasFont5 > 0 && font == 4) size = vec2(textureSize(_FontTex5, 0));
    if (_HasFont6 > 0 && font == 5) size = vec2(textureSize(_FontTex6, 0));
    if (_HasFont7 > 0 && font == 6) size = vec2(textureSize(_FontTex7, 0));
    if (_HasFont8 > 0 && font == 7) size = vec2(textureSize(_FontTex8, 0));
    return size;
}

vec4 over(vec4 above, vec4 below) {
    float alpha = above.a + below.a * (1 - above.a);
    return vec4((above.rgb * above.a + below.rgb * below.a * (1 - above.a)) / max(alpha, 1e-4), alpha);
}

vec4 letter(int font, int style, vec2 uv, vec2 dx, vec2 dy) {
    vec2 size = fontSize(font);
    float texels = sqrt(0.5 * (dot(dx * size, dx * size) + dot(dy * size, dy * size))), pixelSize = max(texels / _Margin, 1e-4);
    vec2 a = dx * 0.125 + dy * 0.375, b = dx * 0.375 - dy * 0.125;      // four places in each pixel, for small letters
    vec4 d = vec4(inside(font, uv + a), inside(font, uv - a), inside(font, uv + b), inside(font, uv - b)) + outline_dilate[style];
    float cover = dot(clamp(d / (pixelSize * 0.5) + 0.5, 0, 1), vec4(0.25));
    vec4 result = vec4(tint.rgb, cover);
    if (outline_thickness[style] > 0) {
        float edge = dot(clamp((d + outline_thickness[style]) / (pixelSize * 0.5) + 0.5, 0, 1), vec4(0.25));
        result = over(result, outline_color[style] * vec4(1, 1, 1, edge));
    }
    if (underlay_color[style].a > 0) {
        float below = inside(font, uv - vec2(underlay_offsetx[style], underlay_offsety[style]) * _Margin / size) + underlay_dilate[style];
        result = over(result, underlay_color[style] * vec4(1, 1, 1, clamp(below / max(pixelSize, underlay_softness[style]) + 0.5, 0, 1)));
    }
    return result * vec4(1, 1, 1, tint.a);
}

// Four places in each pixel, since the layers have no smaller pictures.
vec4 picture(vec3 uv, vec2 dx, vec2 dy) {
    vec2 a = dx * 0.125 + dy * 0.375, b = dx * 0.375 - dy * 0.125;
    vec4 sum = vec4(0);
    for (int i = 0; i < 4; i++) {
        vec4 one = textureLod(_SpriteTex, uv + vec3((i < 2 ? a : b) * (i % 2 == 0 ? 1 : -1), 0), 0);
        sum += vec4(one.rgb * one.a, one.a);
    }
    return vec4(sum.rgb / max(sum.a, 1e-4), sum.a * 0.25) * tint;
}

void main() {
    vec2 dx = dFdx(place.xy), dy = dFdy(place.xy);
    pixel = place.w < -0.5 ? picture(place.xyz, dx, dy) : letter(int(place.z + 0.5), int(place.w + 0.5), place.xy, dx, dy);
}
