using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;

namespace Vexmoor.DOTSAnimation;

/// <summary>A row of places for bones.</summary>
readonly record struct ChunkInfo(int Offset, int BoneCount);

/// <summary>
/// The texture with the bones of everybody. Jobs write into its memory while the GPU still reads its own copy of the frame before, so one
/// texture is enough.
/// </summary>
sealed unsafe class SkinMatricesTextureWrapper : IDisposable {
    const int GROUP_EXPAND_LINE_COUNT = 3, GROUP_INIT_LINE_COUNT = 12;

    readonly Dictionary<int, Queue<ChunkInfo>> freeChunks = [];     // by size
    readonly int width, band;

    public SkinMatricesTextureWrapper(int matricesTexWidth, int matricesGroupHeight) {
        (width, GroupHeight) = (Math.Max(1, matricesTexWidth / 3) * 3, matricesGroupHeight);
        band = SkinMatricesTextureLayout.ComputeMatricesPerGroupBlock(width, GroupHeight);
        CapacityInMatrices = band * GROUP_INIT_LINE_COUNT;
        Texture = Make();
    }

    public Texture2D Texture { get; private set; }
    public int GroupHeight { get; }
    public int CapacityInMatrices { get; private set; }
    public int UsedMatrixCount { get; private set; }
    public Vector4* Pixels => (Vector4*)Texture.Pixels.Pointer;

    /// <summary>Room for so many bones. It may be up to twice as long.</summary>
    public ChunkInfo Allocate(int boneCount) {
        ArgumentOutOfRangeException.ThrowIfNegativeOrZero(boneCount);
        for (int size = boneCount; size < boneCount * 2; size++)
            if (freeChunks.TryGetValue(size, out var fitting) && fitting.TryDequeue(out var free)) return free;
        var chunk = new ChunkInfo(UsedMatrixCount, boneCount);
        UsedMatrixCount += boneCount;
        return chunk;
    }

    public void Free(ChunkInfo chunk) {
        if (chunk.BoneCount == 0) return;
        if (!freeChunks.TryGetValue(chunk.BoneCount, out var alike)) freeChunks.Add(chunk.BoneCount, alike = new());
        alike.Enqueue(chunk);
    }

    /// <summary>Before jobs write. A larger texture has all that lay in the one before.</summary>
    public void EnsureCapacity() {
        if (UsedMatrixCount <= CapacityInMatrices) return;
        int step = band * GROUP_EXPAND_LINE_COUNT, before = CapacityInMatrices;
        CapacityInMatrices = (UsedMatrixCount + step - 1) / step * step;
        var old = Texture;
        Texture = Make();
        old.Pixels.Span.CopyTo(Texture.Pixels.Span);
        DOTSDebug.Log(LogCategory.Resize,
            $"[SkinMatricesTexture] matrices {before} -> {CapacityInMatrices}, height {old.Height} -> {Texture.Height}, width={width}", "Resize");
        old.DestroyNow();
    }

    /// <summary>Shows the shaders what was written.</summary>
    public void Upload() {
        if (UsedMatrixCount == 0) return;
        Upload(0, UsedMatrixCount - 1);
        ShaderValues.Global.SetTexture(DOTSAnimatorConst.ShaderProperty.Matrices, Texture);
        ShaderValues.Global.SetVector(DOTSAnimatorConst.ShaderProperty.MatricesSize, new(width, Texture.Height, 0, GroupHeight));
    }

    /// <summary>The same for some of the bones, and those beside them.</summary>
    public void Upload(int first, int last) =>
        Texture.Upload(new RectInt(0, first / band * GroupHeight, width, (last / band - first / band + 1) * GroupHeight));

    public void Dispose() => Texture.DestroyNow();

    Texture2D Make() {
        int height = SkinMatricesTextureLayout.ComputeTextureHeight(CapacityInMatrices, width, GroupHeight);
        return new(width, height, TextureFormat.Rgba32Float, linear: true) {
            Name = "SkinMatricesTexture", Filter = TextureFilter.Point, Wrap = TextureWrap.Clamp,
        };
    }
}
