using System.Numerics;
using Client;
using Client.Base;
using Engine.Maths;
using Vexmoor.Base;

namespace Client.UI;

/// <summary>The HUD that is drawn as one mesh. It is not built yet and has no nodes.</summary>
public sealed class MeshUIManager : SingletonBehaviour<MeshUIManager> {
    public HUDNode? GetNode(int panelId, int index) => StandIn.Answer<HUDNode?>("The mesh HUD", null);
}

/// <summary>One element of the HUD.</summary>
public sealed class HUDNode {
    public Rect m_kRect;
    public Vector2 m_kDrawAnchorPos, m_kScale = Vector2.One;
}
