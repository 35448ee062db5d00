/*
 * Copies the screen's render target, logs an error if the copy is all one colour, and still writes
 * it as a PNG; a write refused by the file system is logged, not thrown.
 */
using Engine;
using Engine.Graphics;

namespace Client;

/// <summary>Writes a screenshot: what a player would see.</summary>
static class PictureFile {
    public static void Save(string path) {
        var copy = Texture2D.CopyOf(RenderTexture.Screen);
        if (!Gpu.IsIdle && IsEmpty(copy.GetBytes())) Log.Error("The picture is empty: every pixel has the same colour");
        try {
            Directory.CreateDirectory(Path.GetDirectoryName(Path.GetFullPath(path))!);
            File.WriteAllBytes(path, copy.ToPng());
            Log.Tell($"Wrote {path}, {copy.Width} x {copy.Height}");
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { Log.Error($"The picture can't be written: {e.Message}"); }
        copy.DestroyNow();
    }

    /// <summary>
    /// Compares each byte with the same channel of the first pixel, at four bytes a pixel: byte 6
    /// against byte 2. Differences up to 3 still count as equal.
    /// </summary>
    static bool IsEmpty(ReadOnlySpan<byte> pixels) {
        for (int i = 4; i < pixels.Length; i++)
            if (Math.Abs(pixels[i] - pixels[i & 3]) > 3) return false;
        return true;
    }
}
