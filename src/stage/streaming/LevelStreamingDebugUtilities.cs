using Engine.Maths;

namespace Client.Stage;

/// <summary>How the pieces of the world are drawn for whoever works on them.</summary>
public static class LevelStreamingDebugUtilities {
    /// <summary>One for each layer, and two to spare.</summary>
    public static readonly Colour[] DebugColors = [
        new(1, 1, 1), new(1, 0.92157f, 0.01569f), new(0, 0, 1), new(1, 0, 0), new(0, 1, 0), new(0, 1, 1), new(1, 0, 1),
    ];
}
