namespace Client.Tools;

/// <summary>Puts a function into the window of commands.</summary>
[AttributeUsage(AttributeTargets.Method)]
public sealed class GMCommandAttribute(string name, string description = "") : Attribute {
    public string Name => name;
    public string Description => description;
}
