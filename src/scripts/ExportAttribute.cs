namespace Client.Scripts;

/// <summary>Classes that scripts get under their simple names.</summary>
[AttributeUsage(AttributeTargets.Class, AllowMultiple = true)]
sealed class ExportAttribute(params Type[] types) : Attribute {
    public Type[] Types => types;
    /// <summary>Another name, where two classes have the same.</summary>
    public string? Name { get; set; }
    /// <summary>The class that gets these static members as its own.</summary>
    public Type? Into { get; set; }
}
