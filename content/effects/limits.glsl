// What a place does to all effects in it: below a height they have another colour, and they may be kept to a part of the picture.
uniform float _Use_FX_Height = 0;
uniform colour _FXHeightColor = vec4(0, 0, 1, 1);
uniform float _FXHeightValue = 0;
uniform float _EnableShowInSceneRange = 0;
uniform vec4 _ShowRangeInScene = vec4(0, 0, 1, 1);      // its lower left and its upper right corner, from 0 to 1

// What falls from the sky doesn't get below roofs.
uniform float _Falls = 0;
float fallenTo(vec3 place) { return _Falls > 0 ? fallsOn(place) : 1; }

// Where an effect meets what was drawn before it. A material chooses by a keyword, and with that the program keeps the picture for it:
// it ends softly there, as light (_G) too; it shines where it touches something (_R); or it lies low over the ground (_H).
#keyword _USE_SOFTPARTICLE _USE_SOFTPARTICLE_G _USE_SOFTPARTICLE_R _USE_SOFTPARTICLE_H
uniform sampler2D _CameraDepthTexture = black;
uniform float _SoftReach = 0.6;                         // metres

vec4 met(vec4 colour, vec3 place) {
#if defined(engine_FRAGMENT) && (defined(_USE_SOFTPARTICLE) || defined(_USE_SOFTPARTICLE_G) || defined(_USE_SOFTPARTICLE_R) || defined(_USE_SOFTPARTICLE_H))
    vec4 clip = toClip(place);                          // the picture may be larger than what this is drawn into
    vec2 at = clip.xy / clip.w * 0.5 + 0.5;
    vec3 behind = placeOf(at, textureLod(_CameraDepthTexture, at, 0).r);
    float free = smoothstep(0, 1, distance(behind, place) / _SoftReach);
#if defined(_USE_SOFTPARTICLE_R)
    colour.a += (1 - free) * (1 - free) * 0.8;
#elif defined(_USE_SOFTPARTICLE_G)
    colour.rgb *= free;
#elif defined(_USE_SOFTPARTICLE_H)
    colour.a *= free * exp(-max(place.y - behind.y, 0) / _SoftReach);
#else
    colour.a *= free;
#endif
#endif
    return colour;
}

vec4 limited(vec4 colour, vec3 place) {
    colour = met(colour, place);
    if (_Use_FX_Height > 0 && place.y < _FXHeightValue) colour.rgb *= _FXHeightColor.rgb;
#ifdef engine_FRAGMENT
    if (_EnableShowInSceneRange > 0) {
        vec2 at = gl_FragCoord.xy / camera.size;
        if (any(lessThan(at, _ShowRangeInScene.xy)) || any(greaterThan(at, _ShowRangeInScene.zw))) colour.a = 0;
    }
#endif
    return colour;
}
