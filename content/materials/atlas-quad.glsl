// One picture of an atlas on an upright quad: 64 of its pixels are a metre.
#shader Bay/Atlas quad
#queue 3000
#cull off
#depth less-equal off
#blend _DecalSrcBlend _DecalDstBlend
uniform sampler2D _MainTex = white;
uniform colour _Color = vec4(1);
uniform float _Alpha = 1;
uniform vec4 _SpriteUV = vec4(0, 0, 1, 1);              // its corners in the atlas
uniform vec4 _RectUV = vec4(1, 1, 0, 0);                // its size against the plane
uniform vec4 _MeshOffset = vec4(0, 0, 4, 4);            // where the plane is, and its size
uniform vec4 _Scale = vec4(1);
uniform float _Rotate = 0;                              // degrees
uniform float _OffsetX = 0;
uniform float _OffsetY = 0;
uniform float _FlipX = 0;
uniform float _FlipY = 0;
uniform int _DecalSrcBlend = 5;
uniform int _DecalDstBlend = 10;
varying vec2 uv;
varying vec3 place;
#pass Forward
#vertex
void main() {
    vec2 corner = vertexUv0.xy, turn = vec2(cos(radians(_Rotate)), sin(radians(_Rotate)));
    uv = mix(_SpriteUV.xy, _SpriteUV.zw, abs(corner - vec2(_FlipX, _FlipY)));
    vec2 at = (corner - 0.5) * _MeshOffset.zw * _RectUV.xy * _Scale.xy;
    at = vec2(at.x * turn.x - at.y * turn.y, at.x * turn.y + at.y * turn.x) + _MeshOffset.xy + vec2(_OffsetX, _OffsetY);
    place = toWorld(vec3(at, vertexPosition.z));
    gl_Position = toClip(place);
}
#fragment
void main() {
    vec4 seen = texture(_MainTex, uv);
    pixel = vec4(fogged(seen.rgb * _Color.rgb * lightAt(place, vec3(0, 1, 0)), place), seen.a * _Alpha);
}
