// What stands before somebody whom the player is to see fades. Pixels go in an even pattern, so that it needs no order among what is transparent.
#keyword _OCCLUDE_FADEHALF_ON
#ifdef _OCCLUDE_FADEHALF_ON
instance float _Occlude_FadeHalf_Intansity = 1;         // how much is left of it
instance float _Occlude_Floor = -1000000;               // what lies lower stays: somebody stands on it
uniform vec4 _Crown = vec4(0);                          // of a tree: how far it reaches from the trunk, and between which heights
uniform vec4 _Followed = vec4(0);                       // whom the camera follows; the last is 1 while it does
#endif

#ifdef engine_VERTEX
// A tree goes as a whole while its crown is before whom the camera follows, or around the camera.
void thinOut() {
#ifdef _OCCLUDE_FADEHALF_ON
    if (_Crown.x * _Followed.w <= 0) return;
    vec3 foot = toWorld(vec3(0)), away = foot - camera.position, way = _Followed.xyz - camera.position;
    float size = distance(toWorld(vec3(0, 1, 0)), foot), along = clamp(dot(away.xz, way.xz) / dot(way.xz, way.xz), 0, 0.8);
    vec3 nearest = (way * along - away) / size;
    float reach = _Crown.x * clamp((_Crown.z - nearest.y) / (_Crown.z - _Crown.y), 0, 1);
    float room = mix(1.8, 0.3, along);                  // metres: what is close to the camera fills much of the picture
    _Occlude_FadeHalf_Intansity *= smoothstep(room, room + 0.5, size * length(max(vec2(length(nearest.xz) - reach, _Crown.y - nearest.y), 0)));
#endif
}
#endif

#ifdef engine_FRAGMENT
void giveWay(float height) {
#ifdef _OCCLUDE_FADEHALF_ON
    if (height < _Occlude_Floor) return;
    uvec2 at = uvec2(gl_FragCoord.xy), mixed = uvec2(at.x ^ at.y, at.y);
    if (_Occlude_FadeHalf_Intansity < (float((mixed.x & 1u) << 3 | (mixed.y & 1u) << 2 | (mixed.x & 2u) | (mixed.y & 2u) >> 1) + 0.5) / 16) discard;
#endif
}
#endif
