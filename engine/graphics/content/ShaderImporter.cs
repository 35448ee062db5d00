using System.Text;

namespace Engine.Graphics;

/// <summary>Checks shaders and compute programs and puts their includes in, for the content builder.</summary>
internal static class ShaderImporter {
    /// <summary>
    /// The text as bundles hold it, and whether it is a compute program. Null for a file that others include. Throws a <see cref="ShaderException"/>.
    /// </summary>
    public static (byte[] Text, bool IsCompute)? Import(string path, string text, ShaderInclude include) {
        if (!text.Contains("#shader") && !text.Contains("#kernel")) return null;
        var whole = ShaderParser.Flatten(path, text, include);
        return (Encoding.UTF8.GetBytes(whole), ShaderParser.Parse(path, whole).Kernels.Count > 0);
    }
}
