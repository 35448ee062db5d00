using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Base;

/// <summary>Marks a place in a scene. Where shapes are shown it is a cube of its colour.</summary>
public partial class UT_DummyNode : Component, IDebugShapes {
    [Stored] public bool m_bShowGizmos;
    [Stored] public Colour m_kColor = new(0, 1, 0);

    void IDebugShapes.DrawShapes() {
        if (!m_bShowGizmos) return;
        for (int corner = 0; corner < 8; corner++)
            for (int side = 1; side < 8; side <<= 1) if ((corner & side) == 0) DebugDraw.Line(Corner(corner), Corner(corner | side), m_kColor);
    }

    // One bit for each axis.
    Vector3 Corner(int number) => Transform.ToWorld(new Vector3(number & 1, number >> 1 & 1, number >> 2) - new Vector3(0.5f));
}
