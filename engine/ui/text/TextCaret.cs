namespace Engine.UI;

/// <summary>What a text shows while it is being written. Places count in the shown text.</summary>
internal sealed record TextCaret {
    public int At, First, Last;                         // caret; selection
    public int OpenFirst, OpenLast;                     // what the input method has not yet accepted
    public bool IsOn;
    public float Width = 2;
    public Vector2 Scroll;                              // how far the text has moved to the left, and up
    public Colour Selection;
}
