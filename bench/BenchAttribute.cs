namespace Bench;

/// <summary>Marks a public static method that takes a <see cref="BenchReport"/>.</summary>
[AttributeUsage(AttributeTargets.Method)]
public sealed class BenchAttribute(string name, string shows) : Attribute {
    public string Name => name;
    public string Shows => shows;

    /// <summary>Looks at pictures, so the driver must draw them. Elsewhere it takes all calls and draws nothing: its time isn't ours.</summary>
    public bool NeedsPictures { get; init; }
}
