/*
 * Drives a RuntimeInspector over a house with a lamp below it: chooses an object, searches by part
 * of a name, types a value step by step and reads the result back from the component.
 */
using Client.Tools;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Tests;

namespace Client.Tests;

public sealed class RuntimeInspectorTests : EngineTest {
    [Fact]
    public void Objects_are_found_and_their_values_follow_what_is_typed() {
        var house = new SceneObject("House");
        var lamp = new SceneObject("Lamp", house.Transform).Add<Light>();
        var inspector = new SceneObject("Inspector").Add<RuntimeInspector>();
        App.RunFrames(1);
        int closed = inspector.RowCount;
        inspector.Choose(house.Transform);
        Assert.Equal(closed + 1, inspector.RowCount);
        inspector.Search("lam");
        Assert.Equal(1, inspector.RowCount);
        var intensity = StoredType.Of(typeof(Light)).Members.Single(static member => member.Name == "intensity");
        // The last text is no number, so the lamp has to keep the 2.5 of the text before.
        foreach (string typed in (string[])["2", "2.", "2.5", "2.5x"]) inspector.Type(lamp, intensity, typed);
        Assert.Equal(2.5f, lamp.Intensity);
        house.DestroyNow();
        // One more frame runs with the chosen object gone.
        App.RunFrames(1);
    }
}
