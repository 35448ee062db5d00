namespace Kestrix.Property.Server;

/// <summary>The document of an entity, a component or a container, which knows whose it is.</summary>
public sealed class PropertyDocument(object holder) : Dictionary<string, object?> {
    public object Holder { get; } = holder;
}
