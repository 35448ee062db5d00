using Engine.Scenes;

namespace Client.Stage;

/// <summary>The ground of one sector while a level is being made, and the grounds that go on where it ends. Maker's tools join their edges.</summary>
public sealed class Terrain : Component {
    public Terrain? Left { get; private set; }
    public Terrain? Top { get; private set; }
    public Terrain? Right { get; private set; }
    public Terrain? Bottom { get; private set; }

    /// <summary>Its heights, while there are any.</summary>
    public TerrainData? terrainData { get; set; }

    /// <summary>Grounds that lie side by side find each other.</summary>
    public bool AllowAutoConnect { get; set; }

    public void SetNeighbors(Terrain? left, Terrain? top, Terrain? right, Terrain? bottom) => (Left, Top, Right, Bottom) = (left, top, right, bottom);
}
