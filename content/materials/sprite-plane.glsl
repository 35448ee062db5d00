// One picture of an atlas on an upright plane, which its corners span: how large it is, and where.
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
varying vec2 uv;
varying vec3 place;

#ifdef engine_VERTEX
// Beyond: how much farther out the plane reaches than the picture, in shares of that.
void standUpright(vec2 beyond) {
    vec2 corner = (vertexUv0.xy - 0.5) * (1 + 2 * beyond) + 0.5, turn = vec2(cos(radians(_Rotate)), sin(radians(_Rotate))), flipped = vec2(_FlipX, _FlipY);
    uv = mix(_SpriteUV.xy, _SpriteUV.zw, flipped + corner * (1 - 2 * flipped));
    vec2 at = (corner - 0.5) * _MeshOffset.zw * _RectUV.xy * _Scale.xy;
    at = vec2(at.x * turn.x - at.y * turn.y, at.x * turn.y + at.y * turn.x) + _MeshOffset.xy + vec2(_OffsetX, _OffsetY);
    place = toWorld(vec3(at, vertexPosition.z));
    gl_Position = toClip(place);
}
#endif
