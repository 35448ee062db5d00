using Engine;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Base;

/// <summary>Marks a place in a scene. Content tools show it as a cube of its colour; the game does not show it.</summary>
public partial class UT_DummyNode : Component {
    [Stored] public bool m_bShowGizmos;
    [Stored] public Colour m_kColor = new(0, 1, 0);
}
