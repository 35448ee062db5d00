// What every shader can use. Read before the text of each shader file, in the same language.

vec3 toLinear(vec3 colour) {
    return mix(colour / 12.92, pow((max(colour, 0) + 0.055) / 1.055, vec3(2.4)), greaterThan(colour, vec3(0.04045)));
}

vec3 toGamma(vec3 colour) {
    return mix(colour * 12.92, 1.055 * pow(max(colour, 0), vec3(1 / 2.4)) - 0.055, greaterThan(colour, vec3(0.0031308)));
}

vec4 toClip(vec3 place) { return camera.toClip * vec4(place, 1); }

#ifdef engine_VERTEX
// Twelve floats a bone, column by column: from mesh space straight into the world.
readonly buffer engine_Bones { vec4 engine_Bone[]; };
instance uint engine_FirstBone = 0;

// Runs before the shader itself.
void engine_Bend() {
#ifdef SKINNED
    vec4 a = vec4(0), b = vec4(0), c = vec4(0);
    for (int i = 0; i < 4; i++) {
        uint at = (engine_FirstBone + vertexBones[i]) * 3u;
        a += engine_Bone[at] * vertexWeights[i];
        b += engine_Bone[at + 1u] * vertexWeights[i];
        c += engine_Bone[at + 2u] * vertexWeights[i];
    }
    engine_Place = mat4x3(a.xyz, vec3(a.w, b.xy), vec3(b.zw, c.x), c.yzw);
#endif
}

vec3 toWorld(vec3 point) { return engine_Place * vec4(point, 1); }

// Also right for normals of objects that are stretched along one axis.
vec3 toWorldDirection(vec3 direction) {
    mat3 m = mat3(engine_Place);
    vec3 x = cross(m[1], m[2]), y = cross(m[2], m[0]), z = cross(m[0], m[1]);
    vec3 turned = mat3(x, y, z) * direction * sign(dot(m[0], x));
    return turned * inversesqrt(max(dot(turned, turned), 1e-30));
}
#endif

// Light and fog of the view.
uniform engine_Scene {
    vec4 engine_SunDirection;       // towards the sun
    vec4 engine_SunColour;
    vec4 engine_SkyLight;
    vec4 engine_GroundLight;
};

vec3 lightAt(vec3 place, vec3 normal) {
    vec3 n = normalize(normal);
    return mix(engine_GroundLight.rgb, engine_SkyLight.rgb, n.y * 0.5 + 0.5) + engine_SunColour.rgb * max(dot(n, engine_SunDirection.xyz), 0);
}

vec3 fogged(vec3 colour, vec3 place) { return colour; }
