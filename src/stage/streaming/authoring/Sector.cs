using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>Of what size the things in a sector are, and so from how far away it is there.</summary>
public enum SectorType { tiny, near, mid, far, spe, light, maxNum }

/// <summary>One cell of a streamed world while the level is being made.</summary>
public sealed partial class Sector : Member, IDebugShapes {
    public static readonly Colour SectorColor = new(0, 0.6f, 0.8f), nearSectorColor = new(1, 0, 0),
        SectorCenterColor = new(1, 0, 0, 0.2f), SectorLoadColor = new(0, 1, 0, 0.3f), SectorFrozenColor = new(0, 1, 1, 0.5f);

    static readonly List<Sector> allSectors = new(128);

    [Stored] public int id;
    [Stored] public SectorType sType;
    [Stored] public int layerIndex = -1;
    [Stored] public int qualityLv = -1;
    /// <summary>The sectors whose ground goes on where that of this one ends.</summary>
    [Stored] public Sector? TopTerrain;
    [Stored] public Sector? BottomTerrain;
    [Stored] public Sector? LeftTerrain;
    [Stored] public Sector? RightTerrain;

    /// <summary>Every enabled one.</summary>
    public static List<Sector> All => allSectors;

    public override bool isSector => true;
    public bool IsConnectedTerrain => TopTerrain.Alive() || BottomTerrain.Alive() || LeftTerrain.Alive() || RightTerrain.Alive();

    public static Sector? GetSector(int id, SectorType sectorType) => allSectors.Find(sector => sector.id == id && sector.sType == sectorType);

    public static Terrain? GetTerrain(Sector? sector) => sector.Alive() ? sector.SceneObject.GetBelow<Terrain>() : null;

    /// <summary>Nothing is shared between sectors.</summary>
    public List<Child> GetSharedChildren() => [];

    public void ConnectTerrainNeighbors() {
        if (GetTerrain(this) is not { } ground) return;
        ground.SetNeighbors(GetTerrain(LeftTerrain), GetTerrain(TopTerrain), GetTerrain(RightTerrain), GetTerrain(BottomTerrain));
        ground.AllowAutoConnect = true;
    }

    /// <summary>Its ground stands alone, and the neighbours keep all their other ones.</summary>
    public void DisonnectTerrainNeighbors() {
        GetTerrain(this)?.SetNeighbors(null, null, null, null);
        if (GetTerrain(TopTerrain) is { } top) top.SetNeighbors(top.Left, top.Top, top.Right, null);
        if (GetTerrain(BottomTerrain) is { } bottom) bottom.SetNeighbors(bottom.Left, null, bottom.Right, bottom.Bottom);
        if (GetTerrain(LeftTerrain) is { } left) left.SetNeighbors(left.Left, left.Top, null, left.Bottom);
        if (GetTerrain(RightTerrain) is { } right) right.SetNeighbors(null, right.Top, right.Right, right.Bottom);
    }

    public void DrawShapes() => DebugDraw.Box(BVHBounds, nearSectorColor);

    protected override void OnEnabled() => allSectors.Add(this);
    protected override void OnDisabled() => allSectors.Remove(this);
}
