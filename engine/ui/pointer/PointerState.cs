namespace Engine.UI;

/// <summary>What a device says of one pointer in one frame. Buttons are bits: 1 left, 2 right, 4 middle.</summary>
record struct PointerState(int Id, Vector2 Position, Vector2 Wheel = default, int Held = 0, int Pressed = 0, int Released = 0) {
    /// <summary>When it was pressed or released; none: just now.</summary>
    public double? At;

    /// <summary>A finger that is taken off, and gone after this frame.</summary>
    public bool IsLeaving;

    /// <summary>What is released clicks nothing: the system has taken the pointer away.</summary>
    public bool IsCancelled;
}

/// <summary>Says where all pointers are; asked once a frame.</summary>
delegate void PointerSource(List<PointerState> into);
