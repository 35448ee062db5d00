/*
 * Sorts the standing pieces of a scene into a square grid of cells and stores it as a protobuf
 * MapInfo. Import reads the pieces, refuses those before 0, 0, makes the grid just large enough
 * for the farthest one, and lets Add append each piece to its cell. A cell keeps its pieces as
 * parallel lists, so Add has to extend each list it uses for every piece.
 */
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Google.Protobuf;
using Tqmsg;

namespace Builder;

/// <summary>
/// Scenery that is built cell by cell, as somebody comes into them: "glade.cells.json" names a "scene" and how many metres a "cell" is long.
/// The file becomes the map that <see cref="Client.Stage.UM_SceneStreamManager"/> reads.
/// </summary>
sealed class CellsImporter : IImporter {
    internal static readonly string[] Names = ["scene", "cell"];

    /// <summary>
    /// 65536 cells, a square of 256 by 256.
    /// </summary>
    const int MostCells = 1 << 16;

    public int Version => 1;
    public string KeyOf(string path) => StoredForms.Cells;
    public bool Takes(string path) => path.EndsWith(".cells.json", StringComparison.Ordinal);

    public void Import(Source file) {
        file.Node.Allow(Names);
        var (scene, length) = (Ground.Needed(file.Node, "scene"), Ground.Needed(file.Node, "cell"));
        int cell = length.Int;
        if (cell < 1) throw length.Fault("expected a metre or more");
        var pieces = new PlacedScene(scene.Text, file.Open(scene.Text) ?? throw scene.Fault($"there is no file \"{scene.Text}\""), "", default, 0).Pieces;
        if (pieces.Count == 0) throw scene.Fault($"nothing in \"{scene.Text}\" only stands there");

        // Cells count from the middle of the world: there is none with a number below 0.
        foreach (var piece in pieces)
            if (piece.Position.X < 0 || piece.Position.Z < 0)
                throw piece.Mesh.Fault("cells begin at 0, 0, and this stands before them");
        // One more than the highest cell number on either axis: with cells of 20 metres and a
        // piece at 65, that is 3 + 1 = 4. It is a long so that squaring it for the check doesn't
        // overflow an int.
        long side = 1 + pieces.Max(p => (long)(Math.Max(p.Position.X, p.Position.Z) / cell));
        if (side * side > MostCells) throw length.Fault($"expected longer cells: these would be {side * side}, and {MostCells} are possible");
        var map = new MapInfo { MFWidth = side * cell, MFHeigth = side * cell, MISplitCount = cell, MICol = (int)side, MIRow = (int)side };
        // Empty cells get an element too, because a cell is found by its place in the list.
        for (long i = 0; i < side * side; i++) map.MKMapElements.Add(new MapElement());
        // Cells run along X, then Z: with 20 metres and 4 to a side, a piece at X 45, Z 25 goes to
        // 2 + 1 * 4 = 6. The position alone decides, so a piece that reaches into a neighbour is
        // still in one cell. Identifiers begin at 1.
        for (int i = 0; i < pieces.Count; i++)
            Add(file, pieces[i], i + 1, map.MKMapElements[(int)(pieces[i].Position.X / cell) + (int)(pieces[i].Position.Z / cell) * (int)side]);
        file.Add(typeof(TextAsset), map.ToByteArray());
    }

    static void Add(Source file, ScenePiece piece, int id, MapElement to) {
        if (piece.Materials.Count != 1)
            throw piece.Mesh.Fault($"expected one material, since things in cells have one part: there are {piece.Materials.Count}");
        var place = Matrix4.Pose(piece.Position, piece.Rotation, piece.Scale);
        // Sixteen numbers for each piece, row by row, so piece n of a cell begins at 16 * n. The
        // two scale lists below take four each, the remaining lists one.
        for (int row = 0; row < 4; row++) for (int column = 0; column < 4; column++) to.MKWorldMatrix4X4.Add(place[row, column]);
        to.MKMeshPaths.Add(NameOf(file, piece.Mesh, nameof(Mesh), ".mesh"));
        to.MKMaterialPaths.Add(NameOf(file, piece.Materials[0], nameof(Material), ".mat"));
        to.MLightmapScaleOffset.Add([1, 1, 0, 0]);
        to.MRealtimeLightmapScaleOffset.Add([1, 1, 0, 0]);
        to.MIlightmapIndex.Add(-1);
        to.MIrealtimeLightmapIndex.Add(-1);
        to.MKID.Add(id);
        to.MKRange.Add(0);
    }

    // By which the game asks for it.
    static string NameOf(Source file, ContentNode asset, string kind, string ending) {
        if (!asset.Text.StartsWith("game/", StringComparison.Ordinal))
            throw asset.Fault($"expected a {kind} in \"game/\": the game asks for what stands in cells by its bare name");
        file.References.Add(new(1, asset.Text, kind));
        return AssetData.NameOf(asset.Text).ToLowerInvariant() + ending;
    }
}
