/*
 * Checks how UILayoutManager places, scales and hides named elements, and how it writes their
 * overrides as text and reads them back. New creates an element with a UILayoutPlugin, which takes
 * its override from the manager by name. Changes count as modified until SaveModified keeps them
 * or ResetModified undoes them. The manager comes from a static Instance, so Dispose puts it back
 * after each test.
 */
using System.Numerics;
using Client.UI;
using Engine;
using Engine.Scenes;
using Engine.Tests;

namespace Client.Tests;

public class ArrangementTests : EngineTest {
    /// <summary>
    /// Numbers are hundredths, and the flags say which of them count: 1 anchor, 2 position, 4
    /// alpha, 8 scale. Here 9 = 1 + 8, so the anchor is (1, 0.5), the scale is 1.25, and the zeros
    /// for position and alpha are ignored.
    /// </summary>
    const string Skill = """{"items":[{"n":"Skill1","d":{"flags":9,"a_x":100,"a_y":50,"p_x":0,"p_y":0,"al":0,"sc":125}}]}""";

    readonly UILayoutManager manager = UILayoutManager.Instance;
    readonly Engine.UI.Canvas screen;

    public ArrangementTests() => screen = Mouse.NewCanvas();

    /// <summary>
    /// Interaction and overrides left in the shared manager could reach the next test, so both are
    /// reset before the base class cleans up.
    /// </summary>
    public override void Dispose() {
        manager.SetPlayerInteractionEnabled(false);
        manager.SetOverridesFromJson("");
        base.Dispose();
    }

    UILayoutPlugin New(string name, float x = 0, UILayoutTag tag = default) {
        var plate = Mouse.Plate(screen.Transform, 0, 0, 100, 50, name);
        // The plate is inactive while the plugin is set up, so the plugin first becomes active
        // with its name, default position and tag in place.
        plate.SceneObject.Active = false;
        var plugin = plate.SceneObject.Add<UILayoutPlugin>();
        (plugin.pluginName, plugin.defaultAnchorPos, plugin.layoutTag) = (name, new(x, 0), tag);
        plate.SceneObject.Active = true;
        return plugin;
    }

    /// <summary>
    /// Halves go to the even neighbour: 12.5 gives 12 and 13.5 gives 14, while 12345.6 simply
    /// rounds up to 12346.
    /// </summary>
    [Theory]
    [InlineData(0.125f, 12), InlineData(0.025f, 2), InlineData(0.015f, 2), InlineData(0.005f, 0), InlineData(-0.125f, -12), InlineData(0.135f, 14), InlineData(123.456f, 12346)]
    public void Numbers_are_kept_in_hundredths(float value, int written) => Assert.Equal(written, CompactUILayoutOverride.FloatToInt(value));

    [Fact]
    public void All_three_texts_bring_back_the_same_arrangement() {
        manager.SetOverridesFromJson(Skill);
        var (plain, packed) = (manager.GetOverridesAsLegacyJson(), manager.GetOverridesAsCompressedJson());
        Assert.Equal("""{"data":[{"pluginName":"Skill1","overrideData":{"hasAnchor":true,"anchor":"""
            + """{"x":1,"y":0.5},"hasAnchorPos":false,"anchorPos":"""
            + """{"x":0,"y":0},"hasAlpha":false,"alpha":0,"hasScale":true,"scale":1.25}}]}""", plain);
        foreach (Action take in (Action[])[() => manager.SetOverridesFromJson(plain), () => manager.SetOverridesFromCompressedJson(packed)]) {
            // Emptying the manager first proves that the result comes from the text just read.
            manager.SetOverridesFromJson("");
            Assert.Equal("""{"items":[]}""", manager.GetOverridesAsJson());
            take();
            Assert.Equal(Skill, manager.GetOverridesAsJson());
        }
    }

    [Fact]
    public void No_text_is_an_empty_arrangement() {
        foreach (string? none in (string?[])["", null]) {
            manager.SetOverridesFromJson(Skill);
            manager.SetOverridesFromCompressedJson(none);
            Assert.Equal("""{"items":[]}""", manager.GetOverridesAsJson());
        }
    }

    [Fact]
    public void A_text_that_cant_be_read_changes_nothing() {
        manager.SetOverridesFromJson(Skill);
        // Some of these are valid JSON of the wrong shape, which must be refused just like text
        // that is no JSON.
        string[] faulty = [
            "hello", "[1]", """{"items":[{}]}""", """{"items":7}""", """{"items":[{"n":"a","d":{"flags":"x"}}]}""", """{"other":1}"""
        ];
        foreach (string bad in faulty) {
            manager.SetOverridesFromJson(bad);
            Assert.StartsWith("Failed to parse JSON overrides: ", TakeError());
        }
        manager.SetOverridesFromCompressedJson("H4sI");
        Assert.StartsWith("Failed to decompress and parse JSON: ", TakeError());
        Assert.Equal(Skill, manager.GetOverridesAsJson());
    }

    [Fact]
    public void Elements_snap_to_edges_and_are_held_by_the_nearest_corner() {
        var plugin = New("bar");
        manager.SetPlayerInteractionEnabled(true);
        App.RunFrames(1);
        // Held by its centre, the 100 by 50 plate would end with its edges 20 and 15 from the
        // corner; it snaps to a gap of 8 on both sides.
        Mouse.Drag(Screen.Width / 2, Screen.Height / 2, 70, 40);
        Assert.Equal((new Vector2(8, 8), Vector2.Zero), (plugin.RectT.AnchoredPosition, plugin.RectT.AnchorMin));
        Assert.Equal(new Vector2(8, 8), Mouse.PlaceOf(plugin));
        Assert.True(manager.IsModified());
        manager.SaveModified();
        Assert.False(manager.IsModified());
        // A scale of 9 is limited to 2, and the reset returns to 1, the scale at the last save.
        plugin.SetScale(9);
        Assert.Equal(2, plugin.GetScale());
        manager.ResetModified();
        Assert.Equal(1, plugin.GetScale());
    }

    [Fact]
    public void What_isnt_there_keeps_its_place_and_takes_it_when_it_comes() {
        // The override is read before its elements exist, and 5000.0 hundredths place both later
        // "bag" elements at 50.
        manager.SetOverridesFromJson("""{"items":[{"n":"bag","d":{"flags":2,"p_x":5000.0,"p_y":0}},{"n":"gone","d":{"flags":4,"al":50}}]}""");
        manager.SaveModified();
        var (first, second) = (New("bag"), New("bag"));
        Assert.Equal((50, 50), (first.RectT.AnchoredPosition.X, second.RectT.AnchoredPosition.X));
        first.SceneObject.DestroyNow();
        // The group must still reach the second element after the first one is destroyed.
        manager.SetGroupPosition("bag", new(70, 0));
        manager.SaveModified();
        Assert.Equal(70, second.RectT.AnchoredPosition.X);
        Assert.Contains("gone", manager.GetOverridesAsJson());
    }

    [Fact]
    public void Only_the_chosen_kinds_are_seen_while_one_arranges() {
        var (bar, fight) = (New("bar"), New("fight", 200, UILayoutTag.Combat));
        fight.Alpha = 0.6f;
        manager.SetTagInteractionEnabled(UILayoutTag.Combat, false);
        manager.SetPlayerInteractionEnabled(true);
        Assert.Equal((1, 0, false), (bar.CanvasG.Alpha, fight.CanvasG.Alpha, fight.CanvasG.Interactable));
        manager.SetPlayerInteractionEnabled(false);
        manager.SetTagInteractionEnabled(UILayoutTag.Combat, true);
        // The element gets back its own alpha of 0.6, not full opacity.
        Assert.Equal((0.6f, true), (fight.CanvasG.Alpha, fight.CanvasG.Interactable));
    }

    [Fact]
    public void Whatever_a_text_brings_back_counts_as_unchanged() {
        New("bar");
        App.RunFrames(1);
        // For i = 1 the position is (1.37, 0.59). Such fractions have no exact float form, so many
        // values are tried to show that rounding between text and element does not count as a
        // change.
        for (int i = 0; i < 200; i++) {
            manager.SetOverridesFromJson(
                $$$"""{"items":[{"n":"bar","d":{"flags":3,"a_x":50,"a_y":100,"p_x":{{{i * 137 % 30000}}},"p_y":{{{i * 59 % 20000}}}}}]}""");
            Assert.False(manager.IsModified(), $"text {i}");
        }
    }
}
