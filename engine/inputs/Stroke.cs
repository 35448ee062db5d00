namespace Engine.Inputs;

/// <summary>A key press, a key repeat, or typed text with <see cref="Key.None"/>.</summary>
public readonly record struct Stroke(Key Key, string Text) {
    /// <summary>What was held at that moment, which the end of the frame may not know any more.</summary>
    public bool Shift { get; init; }
    internal bool Ctrl { get; init; }
}
