namespace Vexmoor.DOTSAnimation;

/// <summary>
/// Where bones lie in their texture: three pixels side by side each, below each other in bands of some rows, then further to the right.
/// "content/materials/bones.glsl" counts the same way.
/// </summary>
static class SkinMatricesTextureLayout {
    public static int ComputeMatricesPerGroupBlock(int textureWidth, int groupHeight) =>
        textureWidth < 1 || groupHeight < 1 ? 0 : textureWidth * groupHeight / 3;

    public static int ComputeTextureHeight(int matrixCapacity, int textureWidth, int groupHeight) {
        int band = ComputeMatricesPerGroupBlock(textureWidth, groupHeight);
        return matrixCapacity < 1 || band < 1 ? 0 : (matrixCapacity + band - 1) / band * groupHeight;
    }

    public static int ComputePixelIndex(int matrixIndex, int textureWidth, int groupHeight) {
        var (band, within) = Math.DivRem(matrixIndex, textureWidth * groupHeight / 3);
        var (column, row) = Math.DivRem(within, groupHeight);
        return (band * groupHeight + row) * textureWidth + column * 3;
    }

    /// <summary>How many, from this one on, lie right below each other.</summary>
    public static int CountBelow(int matrixIndex, int textureWidth, int groupHeight) {
        int band = textureWidth * groupHeight / 3, within = matrixIndex % band;
        return Math.Min(groupHeight - within % groupHeight, band - within);
    }
}
