using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>The box of a sector, on an object of its own.</summary>
public partial class StreamingSectorBase : Component {
    [Stored] protected Bounds _BVHBounds;
    [Stored] public int layerIndex = -1;

    public Bounds BVHBounds { get => _BVHBounds; set => _BVHBounds = value; }
}

/// <summary>Shows that box to whoever makes the level.</summary>
public sealed partial class StreamingSectorDisplay : StreamingSectorBase, IDebugShapes {
    public void DrawShapes() => DebugDraw.Box(BVHBounds, Sector.nearSectorColor);
}
