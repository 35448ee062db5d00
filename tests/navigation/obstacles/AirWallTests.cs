/*
 * Adds and removes obstacles at the controller and judges the walls by the vertex counts of the
 * meshes that can be seen. Each outer edge of a group of touching cells costs four vertices, so a
 * count tells how cells were joined. The controller is one shared instance, and tests take back or
 * clear what they added.
 */
using Client.Navigation;
using Engine.Graphics;
using Engine.Scenes;
using MapProto;
using static Client.Navigation.PF_AStar;

namespace Navigation.Tests;

/// <summary>The walls that show where nobody can go on.</summary>
public sealed class AirWallTests : NavigationTest {
    readonly SceneAirWallEfffectController walls;

    public AirWallTests() => walls = SceneAirWallEfffectController.Instance;

    static GridReplacer At(ushort id, params int[] columns) {
        var replacer = new GridReplacer { m_usId = id };
        foreach (int x in columns) replacer.AddGrid(x, 3, false, 0, 0);
        return replacer;
    }

    // How many vertices each wall that is seen has.
    string Seen =>
        string.Join(' ', Scene.FindAll<MeshRenderer>().Where(static r => r.SceneObject.ActiveInTree).Select(static r => r.Mesh!.VertexCount).Order());

    [Fact]
    public void Obstacles_that_touch_get_one_wall_and_part_again() {
        GridReplacer a = At(1, 2, 3), b = At(2, 3, 4, 5), c = At(3, 5, 6);
        walls.OnAddAirWall(a);
        // The outline of n cells in a row has 2n + 2 edges: two cells give 6 edges and 24
        // vertices, five give 12 and 48.
        Assert.Equal("24", Seen);                       // six edges of four corners
        walls.OnAddAirWall(c);
        Assert.Equal("24 24", Seen);
        walls.OnAddAirWall(b);
        Assert.Equal("48", Seen);                       // five cells in a row
        // An obstacle is known by its object, not by its number: the stranger's coming and going
        // leaves the joined wall alone.
        walls.OnAddAirWall(At(2, 50));                  // another one of the same number
        walls.OnRemoveAirWall(At(2, 50));
        Assert.Equal("48", Seen);
        b.ClearGrids();                                 // it changes while it is seen
        // By now b has no cells of its own, so the controller must still know which ones it
        // covered in order to split the wall.
        walls.OnRemoveAirWall(b);
        Assert.Equal("24 24", Seen);
        walls.OnRemoveAirWall(a);
        walls.OnRemoveAirWall(c);
        Assert.Equal("", Seen);
        Assert.False(a.m_bIsShowEffect || walls.HasReplacer(3));
    }

    [Theory]
    [InlineData(10.5f, 0), InlineData(10.5f, 90), InlineData(10.5f, 180), InlineData(11.5f, 270), InlineData(10.3f, 90)]
    public void A_gate_has_no_holes_however_it_stands(float place, float turn) {
        var surface = new SurfaceMaskData { CenterX = 2 };
        for (int x = 0; x < 5; x++) surface.NodeDatas.Add(new MaskNodeData { X = x, BHeightValid = true });
        var gate = new GridReplacer();
        ModelAstarHelper.Lay(gate, surface, new(place, 0, place), turn);
        var cells = gate.m_kGrids.Keys.Select(GridIdToPos).OrderBy(static at => at.X + at.Y).ToList();
        Assert.Equal(5, cells.Count);
        // Rounding a turned gate could drop two nodes into one cell or leave a gap. Five different
        // cells whose ends lie four apart show that neither happened.
        Assert.Equal(4, cells[4].X - cells[0].X + cells[4].Y - cells[0].Y);
    }

    [Fact]
    public void A_cell_may_have_many_obstacles() {
        for (ushort id = 1; id <= 40; id++) walls.OnAddAirWall(At(id, 2));
        Assert.Equal("16", Seen);
        walls.Clear();
        Assert.Equal("", Seen);
    }
}
