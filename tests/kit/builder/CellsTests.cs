/*
 * Builds a small scene together with a cells file that asks for cells of length 8, and checks the
 * map that comes out. PutScene writes the same sources each time except for the members of the
 * last object, the crate, which the test supplies. One test reads the map back from the bundle,
 * the other expects exactly one fault. The runtime is never started on the result.
 */
using Engine.Assets;
using Tqmsg;

namespace Kit.Tests;

/// <summary>A scene as a map whose cells are built one by one.</summary>
public sealed class CellsTests : ResourceTest {
    /// <summary>
    /// The text given is pasted inside the braces of the crate object, so it must be a list of JSON
    /// members without braces around it.
    /// </summary>
    void PutScene(string crate) {
        Put("game/wood/crate.mesh.json", """{ "shapes": [ { "shape": "Box" } ] }""");
        Put("game/wood/wood.json", """{ "type": "Material", "shader": "Standard" }""");
        Put("town/yard.scene.json", $$"""
            { "objects": [
              { "name": "Stage", "children": [ { "name": "Eye", "components": [ { "type": "Camera" } ] } ] },
              { "name": "Stack", "position": [20, 1, 5],
                "components": [ { "type": "MeshRenderer", "mesh": "game/wood/crate.mesh.json", "material": "game/wood/wood.json" } ] },
              { "name": "Crate", {{crate}} } ] }
            """);
        Put("town/yard.cells.json", """{ "scene": "town/yard.scene.json", "cell": 8 }""");
    }

    [Fact]
    public void Things_lie_in_the_cells_that_they_stand_in() {
        PutScene("""
            "position": [3, 0, 9], "scale": [2, 1, 1],
            "components": [ { "type": "MeshRenderer", "mesh": "game/wood/crate.mesh.json", "material": "game/wood/wood.json" } ]
            """);
        Assert.Empty(Build());
        var bundle = Bundle.Open(Folder + "/out/town.bundle")!;
        var map = MapInfo.Parser.ParseFrom(bundle.Load<TextAsset>("town/yard")!.Bytes);
        Assert.Equal((8, 3, 9), (map.MISplitCount, map.MIRow, map.MKMapElements.Count));
        // Cells are numbered row by row, three to a row. The stack at x 20, z 5 is in column 2 of
        // row 0, so cell 2; the crate at x 3, z 9 is in column 0 of row 1, so cell 3. The stage
        // and its camera have no mesh and fill no cell.
        Assert.Equal([2, 3], Enumerable.Range(0, 9).Where(i => map.MKMapElements[i].MKID.Count > 0));
        Assert.Equal(("crate.mesh", "wood.mat"), (map.MKMapElements[3].MKMeshPaths[0], map.MKMapElements[3].MKMaterialPaths[0]));
        // The matrix is written row by row: the scale of 2 stands first on the diagonal, and the
        // position 3, 0, 9 ends the first three rows.
        Assert.Equal([2, 0, 0, 3, 0, 1, 0, 0, 0, 0, 1, 9, 0, 0, 0, 1], map.MKMapElements[3].MKWorldMatrix4X4);
    }

    /// <summary>
    /// In turn: a position below zero, two materials on one mesh, a mesh without a path, and a
    /// place so far off that cells of 8 would have to run to over 1,100 along one side.
    /// </summary>
    [Theory]
    [InlineData(""" "position": [-3, 0, 9], "components": [ { "type": "MeshRenderer", "mesh": "game/wood/crate.mesh.json", "material": "game/wood/wood.json" } ] """, "this stands before them")]
    [InlineData(""" "components": [ { "type": "MeshRenderer", "mesh": "game/wood/crate.mesh.json", "materials": ["game/wood/wood.json", "game/wood/wood.json"] } ] """, "there are 2")]
    [InlineData(""" "components": [ { "type": "MeshRenderer", "mesh": "Cube", "material": "game/wood/wood.json" } ] """, "by its bare name")]
    [InlineData(""" "position": [9000, 0, 9], "components": [ { "type": "MeshRenderer", "mesh": "game/wood/crate.mesh.json", "material": "game/wood/wood.json" } ] """, "expected longer cells")]
    public void What_no_cell_can_hold_is_a_fault(string crate, string fault) {
        PutScene(crate);
        Assert.Contains(fault, Assert.Single(Build()).Text);
    }
}
