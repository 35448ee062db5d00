using Engine;

namespace HUDUber;

/// <summary>A row or column of a panel.</summary>
public sealed partial class HUDPrefabScriptLayout : HUDPrefabBaseScript {
    [Stored] public Layout m_kLayout { get; private set; } = new();

    public override Graphic Build(Panel? panel) => Enter(m_kLayout, panel);
}
