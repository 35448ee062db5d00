namespace Client.UI;

/// <summary>How a member is called where authors see it.</summary>
[AttributeUsage(AttributeTargets.All)]
public sealed class AliasAttribute(string name) : Attribute {
    /// <summary>The other name.</summary>
    public string Name { get; set; } = name;
}
