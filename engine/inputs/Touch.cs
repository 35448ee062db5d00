namespace Engine.Inputs;

/// <summary>What a finger does in a frame.</summary>
public enum TouchPhase {
    /// <summary>It went down.</summary>
    Began,
    /// <summary>It is elsewhere than in the frame before.</summary>
    Moved,
    /// <summary>It lies still.</summary>
    Still,
    /// <summary>It was lifted, and is gone in the next frame.</summary>
    Ended,
    /// <summary>The system has taken it away; likewise gone.</summary>
    Cancelled
}

/// <summary>A finger on the screen: its small number, its place and its movement in this frame in pixels.</summary>
public readonly record struct Touch(int Finger, Vector2 Position, Vector2 Movement, TouchPhase Phase) {
    /// <summary>It is still there in the next frame.</summary>
    internal bool IsDown => Phase < TouchPhase.Ended;
}
