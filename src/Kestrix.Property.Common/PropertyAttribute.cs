namespace Kestrix.Property.Common;

/// <summary>Marks a field that the server replicates. The flags say to whom, and whether the value is stored.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed partial class PropertyAttribute(uint flag) : Attribute {
    public uint Flag { get; } = flag;
}

/// <summary>Marks a method that runs when one of the named properties has changed.</summary>
[AttributeUsage(AttributeTargets.Method, AllowMultiple = true)]
public sealed class PropertyCallbackAttribute(params string[] paths) : Attribute {
    /// <summary>Field names joined by dots, seen from the entity or component; "*" stands for any element of a dictionary or list.</summary>
    public string[] Paths { get; } = paths;
}
