// A wheel of 2 to 10 parts: those that are chosen light up, and a shimmer goes round in them.
#shader UI/Wheel
#queue 3000
#cull off
#depth less-equal off
#blend source-alpha 1-source-alpha
uniform float _SegmentCount = 8;
uniform float _CurrentSegmentIndex = -1;
uniform float _PrevSegmentIndex = -1;
uniform float _CurrentHighlightIntensity;
uniform float _PrevHighlightIntensity;
uniform float _FlowPhase;
uniform float _FlowSpeed = 0.4;
uniform float _FlowIntensity = 0.25;
uniform float _MultiHighlightCount;
uniform float _MultiHighlightSegments[10];
uniform colour _HighlightColor = vec4(1, 0.706, 0.353, 1);
varying vec4 tint;
varying vec2 uv;
#pass Forward
#vertex
void main() {
    tint = vertexColour;
    uv = vertexUv0.xy * 2 - 1;
    gl_Position = toClip(toWorld(vertexPosition));
}
#fragment
void main() {
    float away = length(uv), turned = fract(degrees(atan(uv.y, uv.x)) / 360), part = floor(turned * _SegmentCount);
    float fine = fwidth(away), gap = abs(fract(turned * _SegmentCount + 0.5) - 0.5) / _SegmentCount * 6.2832 * away;
    float lit = part == _CurrentSegmentIndex ? _CurrentHighlightIntensity : part == _PrevSegmentIndex ? _PrevHighlightIntensity : 0;
    for (int i = 0; i < int(_MultiHighlightCount); i++) if (part == _MultiHighlightSegments[i]) lit = max(lit, 0.45);
    float flow = fract(turned - _FlowPhase);
    pixel = mix(tint, _HighlightColor, lit * (0.8 + _FlowIntensity * flow * flow * flow));
    pixel.a *= smoothstep(0, fine, 0.98 - away) * smoothstep(0, fine, away - 0.42) * smoothstep(0.008, 0.008 + fine, gap);
}
