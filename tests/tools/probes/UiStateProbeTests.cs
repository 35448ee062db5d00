/*
 * Puts a request file before the UI state probe and reads the JSON that it answers with. Of two
 * images on one canvas only ui_sys_skill_item may be told, and the request has to be gone
 * afterwards.
 */
using System.Text.Json;
using Client.Tools;
using Engine;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;

namespace Client.Tests;

public sealed class UiStateProbeTests : EngineTest {
    [Fact]
    public void A_request_is_answered_once_whatever_the_panels_hold() {
        string request = Path.Combine(Folders.Persistent, "skills-ui-state.request"), answer = Path.Combine(Folders.Persistent, "skills-ui-state.json");
        new SceneObject("canvas").Add<Canvas>();
        var panel = new SceneObject("ui_sys_skill_item", Scene.FindObject("canvas")!.Transform);
        // JSON has no numbers for these two, so the answer must give them in another way: NaN is
        // expected to read "NaN".
        panel.Add<Image>().Colour = new(float.NaN, float.PositiveInfinity, 0, 1);
        new SceneObject("other", Scene.FindObject("canvas")!.Transform).Add<Image>();
        RodavadEzovUiStateProbe.Boot();
        File.WriteAllText(request, "");
        Assert.True(App.RunUntil(() => File.Exists(answer)));
        // A request that stayed could be answered a second time.
        Assert.False(File.Exists(request));
        using var told = JsonDocument.Parse(File.ReadAllText(answer));
        var image = Assert.Single(told.RootElement.GetProperty("images").EnumerateArray());
        Assert.Equal(("canvas/ui_sys_skill_item", "NaN"), (image.GetProperty("path").GetString(), image.GetProperty("color").GetProperty("r").ToString()));
    }
}
