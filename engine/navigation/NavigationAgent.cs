namespace Engine.Navigation;

/// <summary>Who walks on a surface that is made out of a scene: how wide and high, which steps it climbs, and how steep a slope may be, in degrees.</summary>
public sealed record NavigationAgent(string Name, float Radius, float Height, float Climb, float Slope) {
    /// <summary>The kinds there are. Surfaces name them by their place in this list.</summary>
    public static IReadOnlyList<NavigationAgent> All { get; } = [new("Wide", 0.6f, 2.4f, 0.4f, 45), new("Figure", 0.3f, 1.8f, 0.45f, 50)];
}
