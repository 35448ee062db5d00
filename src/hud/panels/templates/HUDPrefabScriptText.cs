/*
 * Enters the stored text into the panel, followed by the scripted objects below it.
 */
using Engine;

namespace HUDUber;

/// <summary>Words of a panel.</summary>
public sealed partial class HUDPrefabScriptText : HUDPrefabBaseScript {
    [Stored] public Text m_kText { get; private set; } = new();

    public override Graphic Build(Panel? panel) => Enter(m_kText, panel);
}
