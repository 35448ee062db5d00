namespace Engine.Graphics;

/// <summary>A fault in a shader file, with the place where it stands.</summary>
internal sealed class ShaderException(string file, int line, string text) : Exception($"{file}({line}): {text}") {
    public string File => file;
    public int Line => line;
    /// <summary>The message without file and line.</summary>
    public string Text => text;
}
