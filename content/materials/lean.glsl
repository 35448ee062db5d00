// Leans a figure in the picture alone: straight from the world into the picture.
uniform float _Use_Shear = 0;
uniform mat4 _ShearMatrix;

#ifdef engine_VERTEX
vec4 toLeaningClip(vec3 place) {
    if (_Use_Shear <= 0) return toClip(place);
    vec4 leaning = _ShearMatrix * vec4(place, 1);
    return vec4(leaning.xy, (leaning.w - leaning.z) * 0.5, leaning.w);
}
#endif
