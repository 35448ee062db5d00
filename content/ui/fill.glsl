// Fills a picture round its middle or along a side, with soft ends.
#shader UI/UIFillSoft
#queue 3000
#cull off
#depth less-equal off
#blend source-alpha 1-source-alpha
#keyword _USE_GRADIENT
uniform sampler2D _MainTex = white;
uniform sampler2D _GradientTex = white;
uniform float _ProgressMode;                            // 0 round, 1 along a side
uniform float _Progress = 0.5;
uniform float _SoftEdge = 0.05;
uniform float _StartSoft = 1;
uniform float _EndSoft = 1;
uniform float _StartAngle = 90;
uniform float _Clockwise = 1;
uniform float _LinearDirection;                         // to the right, to the left, up, down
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
void main() {
    float way;
    if (_ProgressMode < 0.5) {
        float turned = degrees(atan(uv.y - 0.5, uv.x - 0.5)) - _StartAngle;
        way = fract((_Clockwise > 0.5 ? -turned : turned) / 360);
    } else way = _LinearDirection < 0.5 ? uv.x : _LinearDirection < 1.5 ? 1 - uv.x : _LinearDirection < 2.5 ? uv.y : 1 - uv.y;
    float soft = max(_SoftEdge, 0.0001);
    float end = _Progress >= 1 ? 1 : _EndSoft > 0.5 ? clamp((_Progress - way) / soft, 0, 1) : step(way, _Progress);
    float start = _Progress >= 1 || _StartSoft < 0.5 ? 1 : clamp(way / soft, 0, 1);
    pixel = texture(_MainTex, uv) * tint;
#ifdef _USE_GRADIENT
    pixel *= texture(_GradientTex, vec2(way, 0.5));
#endif
    pixel.a *= _Progress <= 0 ? 0 : start * end;
}
