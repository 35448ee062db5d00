namespace Client.UI;

/// <summary>Names a property that states can change.</summary>
[AttributeUsage(AttributeTargets.Class)]
sealed class SwitcherProcessorAttribute(string typeName, string displayName, string description) : Attribute {
    /// <summary>In stored states: never changes.</summary>
    public string TypeName => typeName;
    /// <summary>For authors.</summary>
    public string DisplayName => string.IsNullOrEmpty(displayName) ? typeName : displayName;
    /// <summary>For authors.</summary>
    public string Description => description;
}
