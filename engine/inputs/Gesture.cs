namespace Engine.Inputs;

/// <summary>What fingers do together or over time.</summary>
public readonly record struct Gesture {
    /// <summary>Of two the first; -1: the wheel.</summary>
    public int Finger { get; init; }
    /// <summary>Pixels; between two fingers.</summary>
    public Vector2 Position { get; init; }
    /// <summary>The first finger.</summary>
    public Vector2 First { get; init; }
    /// <summary>The second finger; with one the same.</summary>
    public Vector2 Second { get; init; }
    /// <summary>Pixels since the event before.</summary>
    public Vector2 Movement { get; init; }
    /// <summary>2: a double tap.</summary>
    public int Taps { get; init; }
    /// <summary>How much farther apart the fingers are than before, in pixels.</summary>
    public float Pinch { get; init; }
    /// <summary>How far their line has turned, in degrees, counter-clockwise.</summary>
    public float Turn { get; init; }
    /// <summary>The finger went down on the UI.</summary>
    public bool OverUI { get; init; }
}
