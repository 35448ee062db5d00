namespace Engine.Graphics;

/// <summary>Watches the folder of shader files during work.</summary>
internal static class ShaderReload {
    public static string? Folder { get; set; }
}
