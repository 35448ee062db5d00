// Darkens everything but a hole with a bright rim. Places and sizes are units of the canvas, counted from its middle.
#shader UI/GuideMask
#queue 3000
#cull off
#depth less-equal off
#blend source-alpha 1-source-alpha
#keyword USE_CIRCLE_MASK
uniform vec4 _Center;
uniform float _Silder;                                  // the radius of a round hole
uniform float _SliderX;                                 // half the size of another one
uniform float _SliderY;
varying vec4 tint;
varying vec2 place;
#pass Forward
#vertex
void main() {
    tint = vertexColour;
    place = vertexPosition.xy;
    gl_Position = toClip(toWorld(vertexPosition));
}
#fragment
void main() {
#ifdef USE_CIRCLE_MASK
    float away = length(place - _Center.xy) - _Silder, size = _Silder;
#else
    float corner = min(10, min(_SliderX, _SliderY)), size = _SliderX;
    vec2 beyond = abs(place - _Center.xy) - vec2(_SliderX, _SliderY) + corner;
    float away = length(max(beyond, 0)) + min(max(beyond.x, beyond.y), 0) - corner;
#endif
    float rim = size > 0 ? clamp(1 - abs(away) / 3, 0, 1) : 0;
    pixel = vec4(mix(tint.rgb, vec3(1, 0.706, 0.353), rim), max(rim, tint.a * (size > 0 ? smoothstep(-1, 6, away) : 1)));
}
