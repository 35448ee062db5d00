// What stands before somebody whom the player is to see fades. Pixels go in an even pattern, so that it needs no order among what is transparent.
#keyword _OCCLUDE_FADEHALF_ON
#ifdef _OCCLUDE_FADEHALF_ON
instance float _Occlude_FadeHalf_Intansity = 1;         // how much is left of it
#endif

#ifdef engine_FRAGMENT
void giveWay() {
#ifdef _OCCLUDE_FADEHALF_ON
    uvec2 at = uvec2(gl_FragCoord.xy), mixed = uvec2(at.x ^ at.y, at.y);
    if (_Occlude_FadeHalf_Intansity < (float((mixed.x & 1u) << 3 | (mixed.y & 1u) << 2 | (mixed.x & 2u) | (mixed.y & 2u) >> 1) + 0.5) / 16) discard;
#endif
}
#endif
