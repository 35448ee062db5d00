using Engine.Graphics;

namespace Client.UI;

/// <summary>The format of atlases that stay compressed.</summary>
public static class DynamicAtlasFormatConfig {
    static TextureFormat? s_kRuntimeFormat;

    public static TextureFormat GetRuntimeFormat() => s_kRuntimeFormat ??= TextureFormat.Astc4x4;

    public static void ResetForTest() => s_kRuntimeFormat = null;
}
