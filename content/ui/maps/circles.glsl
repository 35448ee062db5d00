// Two circles over a map: all beyond the first is dangerous, and its edge glows inwards; the other is a ring. Places and sizes are shares of the picture's height,
// places count from its lower left corner.
#shader UI/MapCircles
#queue 3000
#cull off
#depth less-equal off
#blend source-alpha 1-source-alpha
uniform sampler2D _MainTex = white;
uniform vec4 _CurrentCenter = vec4(0.5, 0.5, 0, 0);
uniform float _CurrentRadius = 0.4;
uniform vec4 _NextCenter = vec4(0.5, 0.5, 0, 0);
uniform float _NextRadius = 0.2;
uniform float _NextRingWidth = 0.01;
uniform colour _DangerColor = vec4(0.5, 0.2, 0.7, 0.5);
uniform colour _NextRingColor = vec4(1, 1, 1, 1);
uniform colour _GlowColor = vec4(0.8, 0.5, 1, 1);
uniform float _GlowSmooth = 0.02;
varying vec4 tint;
varying vec2 uv;
#pass Forward
#vertex
void main() {
    tint = vertexColour;
    uv = vertexUv0.xy;
    gl_Position = toClip(toWorld(vertexPosition));
}
#fragment
vec4 over(vec4 below, vec4 colour, float share) {
    float alpha = colour.a * share, all = alpha + below.a * (1 - alpha);
    return vec4((colour.rgb * alpha + below.rgb * below.a * (1 - alpha)) / max(all, 0.001), all);
}
void main() {
    vec2 point = vec2(length(vec2(dFdx(uv.x), dFdy(uv.x))), length(vec2(dFdx(uv.y), dFdy(uv.y))));      // what one of the screen is here
    vec2 shape = vec2(point.y / max(point.x, 1e-6), 1);
    float soft = max(point.y, 1e-6), beyond = length((uv - _CurrentCenter.xy) * shape) - _CurrentRadius;
    float ring = abs(length((uv - _NextCenter.xy) * shape) - _NextRadius) - _NextRingWidth / 2;
    pixel = over(vec4(0), _DangerColor, clamp(beyond / soft + 0.5, 0, 1));
    pixel = over(pixel, _GlowColor, beyond > 0 ? clamp(1 - beyond / soft, 0, 1) : clamp(1 + beyond / max(_GlowSmooth, soft), 0, 1));
    pixel = over(pixel, _NextRingColor, _NextRadius > 0 ? clamp(0.5 - ring / soft, 0, 1) : 0);
    pixel *= texture(_MainTex, uv) * tint;
}
