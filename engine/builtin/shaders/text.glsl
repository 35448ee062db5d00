// Letters out of a distance field, for every shader that draws them.
// All lengths but _Margin are fractions of the margin around each glyph.
uniform sampler2D _MainTex = black;
uniform float _Margin = 5;                              // in pixels of the atlas
uniform colour outline_color = vec4(0, 0, 0, 1);
uniform float outline_thickness = 0;
uniform float outline_dilate = 0;                       // makes the letters themselves thicker
uniform colour underlay_color = vec4(0, 0, 0, 0.5);
uniform float underlay_offsetx = 0;
uniform float underlay_offsety = 0;
uniform float underlay_dilate = 0;
uniform float underlay_softness = 0;

#ifndef engine_VERTEX
// How far inside a place is; 0 on the outline.
float text_Inside(vec2 uv) { return (texture(_MainTex, uv).r - 0.50196) * 1.9922; }

// The share of a pixel that is covered; "pixelSize" is one pixel of the screen.
float text_Cover(float inside, float pixelSize) { return clamp(inside / pixelSize + 0.5, 0, 1); }

// Blending happens in linear light, where light letters would look fat and dark ones thin.
float text_Even(float cover, vec3 colour) {
    float light = sqrt(dot(colour, vec3(0.2126, 0.7152, 0.0722)));
    return mix(1 - pow(1 - cover, 1.4), pow(cover, 1.4), light);
}

vec4 text_Over(vec4 above, vec4 below) {
    float alpha = above.a + below.a * (1 - above.a);
    return vec4((above.rgb * above.a + below.rgb * below.a * (1 - above.a)) / max(alpha, 1e-4), alpha);
}

// The colour of a pixel of a text: the letter, its outline, and its shadow below.
vec4 textPixel(vec2 uv, vec4 face, float weight) {
    vec2 size = vec2(textureSize(_MainTex, 0)), dx = dFdx(uv), dy = dFdy(uv);
    float texels = sqrt(0.5 * (dot(dx * size, dx * size) + dot(dy * size, dy * size)));
    float pixelSize = max(texels / _Margin, 1e-4);
    weight += outline_dilate;
    float letter, edge = 0;
    if (texels > 1.2) {                                 // small letters: four places in each pixel
        vec2 a = dx * 0.125 + dy * 0.375, b = dx * 0.375 - dy * 0.125;
        vec4 d = vec4(text_Inside(uv + a), text_Inside(uv - a), text_Inside(uv + b), text_Inside(uv - b)) + weight;
        letter = dot(clamp(d / (pixelSize * 0.5) + 0.5, 0, 1), vec4(0.25));
        if (outline_thickness > 0) edge = dot(clamp((d + outline_thickness) / (pixelSize * 0.5) + 0.5, 0, 1), vec4(0.25));
    } else {
        float d = text_Inside(uv) + weight;
        letter = text_Cover(d, pixelSize);
        if (outline_thickness > 0) edge = text_Cover(d + outline_thickness, pixelSize);
    }
    vec4 result = vec4(face.rgb, face.a * text_Even(letter, face.rgb));
    if (outline_thickness > 0) result = text_Over(result, vec4(outline_color.rgb, outline_color.a * face.a * edge));
    if (underlay_offsetx != 0 || underlay_offsety != 0 || underlay_dilate != 0 || underlay_softness != 0) {
        float d = text_Inside(uv - vec2(underlay_offsetx, underlay_offsety) * _Margin / size) + weight + underlay_dilate;
        float soft = max(pixelSize, underlay_softness);
        result = text_Over(result, vec4(underlay_color.rgb, underlay_color.a * face.a * text_Cover(d, soft)));
    }
    return result;
}
#endif
