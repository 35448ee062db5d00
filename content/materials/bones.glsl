// Bends a mesh with bones that jobs have moved. All of them lie in one texture: three pixels a bone, below each other in bands of some rows,
// then further to the right. A renderer says where its own begin, and with 0 in the second number and the last one that it has any.
// Figures whose bones are objects need none of this: the engine bends them before the shader begins.
uniform sampler2D _GlobalBoneMatricesTexture = black;
uniform vec4 _GlobalBoneMatricesTextureSize;

#ifdef engine_VERTEX
void bend() {
    if (engine_LightmapST.y != 0 || engine_LightmapST.w != 0) return;
    int band = int(_GlobalBoneMatricesTextureSize.w), inBand = int(_GlobalBoneMatricesTextureSize.x) * band / 3;
    vec4 x = vec4(0), y = vec4(0), z = vec4(0);
    for (int i = 0; i < 4 && vertexWeights[i] > 0; i++) {
        int bone = int(engine_LightmapST.x) + int(vertexBones[i]), within = bone % inBand;
        ivec2 at = ivec2(within / band * 3, bone / inBand * band + within % band);
        x += texelFetch(_GlobalBoneMatricesTexture, at, 0) * vertexWeights[i];
        y += texelFetch(_GlobalBoneMatricesTexture, at + ivec2(1, 0), 0) * vertexWeights[i];
        z += texelFetch(_GlobalBoneMatricesTexture, at + ivec2(2, 0), 0) * vertexWeights[i];
    }
    engine_Place = engine_Place * transpose(mat4(x, y, z, vec4(0, 0, 0, 1)));
}
#endif
