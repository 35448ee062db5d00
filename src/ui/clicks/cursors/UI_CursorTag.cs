using Engine;
using Engine.Scenes;

namespace Client.UI;

/// <summary>Which cursor belongs to an element, for scripts that want to know.</summary>
public sealed partial class UI_CursorTag : Component {
    [Stored] public enum_CursorType HoverCursorType, ChangedCursorType;
    public bool m_bIsDown;
    public enum_CursorType m_iPreCursorType = enum_CursorType.NormalAble;
}
