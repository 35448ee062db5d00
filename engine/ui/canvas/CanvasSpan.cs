using Engine.Scenes;

namespace Engine.UI;

/// <summary>What masks and groups above mean for an object.</summary>
readonly record struct CanvasScope(float Alpha, int Level, int Mask, int Clip);

/// <summary>Where a rectangle, with all below it, stands in the list of its canvas.</summary>
struct CanvasSpan {
    public bool IsKnown;
    public int First, Length;                           // the first one counted from that of the parent
    public CanvasScope Scope;                           // that its children had
    public Transform? Above;                            // a parent without a rectangle, which tells nobody what leaves it
}
