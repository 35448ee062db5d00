using Engine;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>A shader of a collection, and what its makers call it.</summary>
[Stored]
public sealed partial class ShaderItem : IEquatable<ShaderItem> {
    public string name = "";
    public Shader? shader;

    public bool Equals(ShaderItem? other) => other != null && shader == other.shader && name == other.name;
    public override bool Equals(object? obj) => Equals(obj as ShaderItem);
    public override int GetHashCode() => HashCode.Combine(name, shader);
}
