/*
 * Moves a simulated mouse over territory cells and buildings and compares the callbacks they raise
 * with expected text. Make puts a collider in front of the camera, Click plays one press and
 * release over three frames, the registered lambdas write into heard, and Heard returns that text
 * and empties it. Results depend on simulated time, so the length and number of the frames between
 * two steps are part of each test. The last test uses no mouse: it checks that a reused copy of a
 * map shows its own colour again.
 */
using Client.Base;
using Client.Stage;
using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Scenes;
using Engine.Tests;

namespace Client.Tests.Stage;

public sealed class TerritoryTests : EngineTest {
    readonly List<string> heard = [];
    readonly float x, y;

    /// <summary>
    /// The pointer rests on the middle of the screen, where the camera sees what Make places at z =
    /// 10.
    /// </summary>
    public TerritoryTests() {
        (x, y) = (Screen.Width / 2f, Screen.Height / 2f);
        new SceneObject("Eye") { Tag = "MainCamera" }.Add<Camera>();
    }

    /// <summary>
    /// Callbacks are registered on the types, not on an object, so they would outlive the scene and
    /// write into the next test.
    /// </summary>
    public override void Dispose() {
        LC_TerritoryCellCollider.ClearAllCallbacks();
        LC_TerritoryBuildingCollider.ClearAllCallbacks();
        base.Dispose();
    }

    /// <summary>
    /// The three named siblings, the renderer and the box exist before T is added, so a T that
    /// looks for them on being added finds them. The id follows last, because SetMapId needs the
    /// component.
    /// </summary>
    T Make<T>(int id) where T : Component, new() {
        var group = new SceneObject("Group").Transform;
        group.Position = new(0, 0, 10);
        foreach (string beside in new[] { "name 1", "dikuai 1", "Choosed 1" }) new SceneObject(beside, group);
        var cell = new SceneObject("Cell", group);
        cell.Transform.LocalPosition = default;
        cell.Add<MeshRenderer>().Material = new(null);
        cell.Add<BoxCollider>();
        var made = cell.Add<T>();
        if (made is LC_TerritoryCellCollider c) c.SetMapId(id); else if (made is LC_TerritoryBuildingCollider b) b.SetMapId(id);
        return made;
    }

    /// <summary>
    /// Move, press and release each get a frame of their own, so hovering begins before the button
    /// goes down. A drag shifts the pointer by that many pixels between press and release.
    /// </summary>
    void Click(float drag = 0, float after = 0.01f) {
        SimulatedInput.MoveMouse(x, y);
        App.RunFrames(1, 0.01f);
        SimulatedInput.Press(Key.MouseLeft);
        App.RunFrames(1, 0.01f);
        SimulatedInput.MoveMouse(x + drag, y);
        SimulatedInput.Release(Key.MouseLeft);
        App.RunFrames(1, after);
    }

    string Heard() {
        string all = string.Join(" ", heard);
        heard.Clear();
        return all;
    }

    [Fact]
    public void A_cell_tells_one_click_from_two() {
        var cell = Make<LC_TerritoryCellCollider>(7);
        int rendered = 0;
        // This cell lies far to the side, so an 8 in the heard text would mean that the wrong cell
        // was hit.
        Make<LC_TerritoryCellCollider>(8).Transform.Position = new(50, 0, 0);
        LC_TerritoryCellCollider.RegisterOnClick(id => heard.Add("click" + id));
        LC_TerritoryCellCollider.RegisterOnDoubleClick((id, _, _, z) => heard.Add($"double{id}@{z:0.0}"));
        LC_TerritoryCellCollider.RegisterOnHoverEnter(id => heard.Add("in" + id));
        LC_TerritoryCellCollider.RegisterOnHoverExit(id => heard.Add("out" + id));
        LC_TerritoryCellCollider.RegisterOnBeforeRender(() => rendered++);
        // Only the hover is heard at first: a single click is held back until no second one can
        // follow, and three frames of 0.1 s are long enough for that.
        Click();
        Assert.Equal("in7", Heard());
        App.RunFrames(3, 0.1f);
        Assert.Equal("click7", Heard());
        // Two clicks of 0.03 s each become one double click and no single ones. Its z is 9.5, the
        // near face of the box: 10 less half a unit.
        Click();
        Click();
        App.RunFrames(3, 0.1f);
        Assert.Equal("double7@9.5", Heard());
        // Six pixels between press and release make it a drag, so no click follows even after the
        // wait.
        Click(drag: 6);
        App.RunFrames(3, 0.1f);
        Assert.Equal("", Heard());

        Click();                                        // the map closes in the middle of it
        // Switching the cell off must drop the click that still waits and end the hover, so "out7"
        // comes without a "click7".
        cell.SceneObject.Active = false;
        App.RunFrames(3, 0.1f);
        Assert.Equal("out7", Heard());
        cell.SceneObject.Active = true;
        // Without double clicks there is nothing to wait for: the next click is heard within the
        // frames of Click itself.
        LC_TerritoryCellCollider.SetDoubleClickDetectionEnabled(false);
        App.RunFrames(3, 0.1f);
        Assert.Equal("in7", Heard());
        Click();
        Assert.Equal("click7", Heard());
        LC_TerritoryCellCollider.SetDragging(true);
        Click();
        Assert.Equal("", Heard());
        // Two cells exist, yet the callback runs once a frame, not once a cell: five frames add
        // five.
        int before = rendered;
        App.RunFrames(5);
        Assert.Equal(before + 5, rendered);
    }

    [Fact]
    public void A_building_takes_clicks_while_it_may() {
        var building = Make<LC_TerritoryBuildingCollider>(3);
        LC_TerritoryBuildingCollider.RegisterOnClick(id => heard.Add("click" + id));
        LC_TerritoryBuildingCollider.RegisterOnHoverExit(id => heard.Add("out" + id));
        // A building's click is heard at once, without the wait that a cell has.
        Click();
        Assert.Equal("click3", Heard());
        // Heard is read once after both steps, so it proves that the disabled click added nothing
        // and that the exit came a single time.
        LC_TerritoryBuildingCollider.SetInteractionEnabled(false);
        Click();
        building.SetVisible(false);
        Assert.Equal("out3", Heard());
    }

    [Fact]
    public void A_map_that_is_opened_again_has_lost_its_colours() {
        var template = Make<LC_TerritoryCellCollider>(1).Transform.Parent!;
        var material = new Material(null);
        material.SetColour("_BaseColor", new(0, 0, 1));
        // The blue goes onto the template before the copy is made, as it is the colour the copy
        // has to return to.
        template.Find("dikuai 1")!.SceneObject.Add<MeshRenderer>().Material = material;
        var map = template.SceneObject.CopyForReuse();
        map.GetBelow<LC_TerritoryCellCollider>()!.SetDark(true);
        // Closing and renewing stand for one reuse of the map; the darkening from before must not
        // show in it.
        map.Active = false;
        map.Renew();
        Assert.Equal(new(0, 0, 1), map.Transform.Find("dikuai 1")!.SceneObject.Get<MeshRenderer>()!.Material!.GetColour("_BaseColor"));
    }
}
