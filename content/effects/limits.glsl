// What a place does to all effects in it: below a height they have another colour, and they may be kept to a part of the picture.
uniform float _Use_FX_Height = 0;
uniform colour _FXHeightColor = vec4(0, 0, 1, 1);
uniform float _FXHeightValue = 0;
uniform float _EnableShowInSceneRange = 0;
uniform vec4 _ShowRangeInScene = vec4(0, 0, 1, 1);      // its lower left and its upper right corner, from 0 to 1

vec4 limited(vec4 colour, vec3 place) {
    if (_Use_FX_Height > 0 && place.y < _FXHeightValue) colour.rgb *= _FXHeightColor.rgb;
#ifdef engine_FRAGMENT
    if (_EnableShowInSceneRange > 0) {
        vec2 at = gl_FragCoord.xy / camera.size;
        if (any(lessThan(at, _ShowRangeInScene.xy)) || any(greaterThan(at, _ShowRangeInScene.zw))) colour.a = 0;
    }
#endif
    return colour;
}
