/*
 * Keeps running totals of GPU memory beside counters for one frame; EndFrame publishes both in
 * Gpu.LastFrame and clears only the frame's.
 */
namespace Engine.Graphics;

/// <summary>Counts what lies on the GPU and what the present frame draws.</summary>
internal static class GpuMemory {
    static int textures, targets;
    static long textureBytes, targetBytes, bufferBytes;

    public static int Draws, MaterialChanges;
    public static long Triangles, Vertices;

    /// <summary>
    /// The sign is 1 to add and -1 to remove; TotalBytes must be the same both times, or the total
    /// drifts.
    /// </summary>
    public static void Count(Texture texture, int sign) {
        long bytes = texture.TotalBytes * sign;
        if (texture is not RenderTexture) { textures += sign; textureBytes += bytes; return; }
        targets += sign;
        targetBytes += bytes;
    }

    public static void CountBuffer(long bytes) => bufferBytes += bytes;

    public static void EndFrame() {
        Gpu.LastFrame = new(Draws, MaterialChanges, Triangles, Vertices, textures, textureBytes, targets, targetBytes, bufferBytes);
        (Draws, MaterialChanges, Triangles, Vertices) = (0, 0, 0, 0);
    }

    /// <summary>
    /// The current frame's counters stay.
    /// </summary>
    public static void Forget() => (textures, targets, textureBytes, targetBytes, bufferBytes) = (0, 0, 0, 0, 0);
}
