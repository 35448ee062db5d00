/*
 * Builds a slot whose UIGraphicSwitch has its states written as lists, and looks at what arrives
 * in the game. Build writes the given text as the slot, puts a small picture beside it and returns
 * the faults of the content builder. The first test loads the slot from the bundle and switches
 * states; the second reads the faults with their lines. The app runs headless for the length of
 * each test.
 */
using Builder;
using Client.UI;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Kit.Tests;

/// <summary>States that an author writes as lists of values arrive in the game.</summary>
public sealed class StateBuildTests : IDisposable {
    readonly string folder = Directory.CreateTempSubdirectory("states").FullName;

    public StateBuildTests() => App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder + "/user", ShippedFolder = folder + "/out" });

    public void Dispose() {
        App.Stop();
        Directory.Delete(folder, true);
    }

    List<Fault> Build(string text) {
        Directory.CreateDirectory(folder + "/in/ui");
        File.WriteAllText(folder + "/in/ui/slot.object.json", text);
        // The picture is written for each build, so "ui/leaf.png" can be found by the sources
        // while "ui/tree.png" can't.
        File.WriteAllBytes(folder + "/in/ui/leaf.png", new Texture2D(8, 8).ToPng());
        return new ContentBuild(folder + "/in", folder + "/out", folder + "/cache", "", _ => { }).Run();
    }

    [Fact]
    public void Lists_of_values_become_states() {
        // The place in a list is the number of the state, and null leaves a state without a value
        // for that property. The text also holds a note with a brace in it and a trailing comma,
        // which the reader has to get past, and the switch stands before the LayoutElement that it
        // sets.
        Assert.Empty(Build("""
            { "components": [
              { "type": "Image" },
              { "type": "UIGraphicSwitch", "states": {           // a note: {
                  "Color": ["#FF0000", "#00FF00"],
                  "LayoutElement": [null, { "options": "MinWidth, MinHeight", "minWidth": 5 }],
                  "Sprite": [null, "ui/leaf.png"], }, "excludeFromGroupAutoRefresh": true },
              { "type": "LayoutElement" } ],
              "children": [ { "components": [ { "type": "RawImage" }, { "type": "UIGraphicSwitch", "states": { "Texture": ["ui/leaf.png"] } } ] } ] }
            """));
        var slot = Bundle.Open(folder + "/out/ui.bundle")!.Load<ObjectTemplate>("ui/slot")!.Instantiate();
        var states = slot.Get<UIGraphicSwitch>()!;
        // State 1 takes the second entry of each list: green, a least width of 5, and the leaf.
        states.GraphicSwitch(1);
        slot.Transform.Child(0).SceneObject.Get<UIGraphicSwitch>()!.GraphicSwitch(0);
        Assert.Equal(("leaf", new(0, 1, 0), 5, true),
            (slot.Get<Image>()!.Sprite!.Name, slot.Get<Image>()!.Colour, slot.Get<LayoutElement>()!.MinSize.X, states.excludeFromGroupAutoRefresh));
        // The same path is a Sprite for one component and a Texture for the other; both must end
        // at one texture and not at two copies.
        Assert.Same(slot.Get<Image>()!.Sprite!.Texture, slot.GetBelow<RawImage>()!.Texture);
    }

    [Fact]
    public void What_is_wrong_is_told_with_its_line() {
        Assert.Equal([
            "2 there is no state of \"Colour\": write \"Color\"",
            "3 \"Size\": expected 2 numbers",
            "5 UIGraphicSwitch has no \"state\": write \"states\""
        ], Build("""
            { "components": [ { "type": "UIGraphicSwitch", "states": {
                "Colour": ["#FFF"],
                "Size": [[1, 2], [1]],
              }, "references": [],
              "state": 1 } ] }
            """).Select(static f => $"{f.Line} {f.Text}"));
        // Just the first 19 characters are compared, the line and the kind that was expected; the
        // rest of the message is left open.
        Assert.Equal("2 expected a Sprite", Build("""
            { "components": [ { "type": "UIGraphicSwitch", "states": {
                "Sprite": ["ui/tree.png"] } } ] }
            """).Select(static f => $"{f.Line} {f.Text}").Single()[..19]);
    }
}
