/*
 * Drives the login panel for updates in a headless app and reads back its labels, slider and
 * buttons. The test writes an English text file into a temporary shipped folder, wires a panel by
 * hand, then sends it download figures, errors and a manifest's progress. Frames have to run
 * between a call and a check of the slider, as it moves with them.
 */
using Client.Content;
using Client.Game;
using Client.Scripts;
using Engine;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;
using ResourceManifest = Vexmoor.ZkAsset.ResourceManifest;

namespace Client.Tests;

public sealed class UpdatePanelTests : EngineTest {
    /// <summary>
    /// Static, because the base constructor receives the path before any instance field could be
    /// read.
    /// </summary>
    static readonly string shipped = Directory.CreateTempSubdirectory("texts").FullName;

    public UpdatePanelTests() : base(new AppOptions { Mode = AppMode.Headless, ShippedFolder = shipped }) { }

    public override void Dispose() {
        base.Dispose();
        Directory.Delete(shipped, true);
    }

    static T New<T>(string name) where T : Component, new() => new SceneObject(name).Add<T>();

    [Fact]
    public void It_shows_progress_and_errors_in_the_players_language() {
        LanguageMain.SetLanguage("portuguese");         // has no texts of its own
        File.WriteAllText(Path.Combine(shipped, "GameUpdateContent_en.json"), """
            { "stageinfo": [
                { "key": "ResManifestLoading", "content": "Reading" },
                { "key": "Full", "title": "No room", "error": "{0} more", "rightbtn": "Again" }
            ] }
            """);
        // Stays inactive until its widgets are assigned, so that activation finds them in place.
        var root = new SceneObject("panel") { Active = false };
        var panel = root.Add<UI_Sys_Login_RenewAnnouncementPanel>();
        (panel.loadingRoot, panel.tipRoot, panel.downloadingSlider) = (new("loading"), new("tip"), New<Slider>("bar"));
        panel.sliderText = New<Label>("a");
        panel.processText = New<Label>("b");
        panel.downloadingSpeedText = New<Label>("c");
        panel.tipsText = New<Label>("d");
        (panel.title, panel.tipsContent, panel.leftBtn, panel.rightBtn) = (New<Label>("e"), New<Label>("f"), New<Label>("g"), New<Label>("h"));
        (panel.cancleBtn, panel.sureBtn, panel.leftBtn.Text) = (New<Button>("no"), New<Button>("yes"), "Quit");
        root.Active = true;
        panel.Init();

        // The sizes are in KB: 512 of 2048 is 25.0%, and a speed of 2048 shows as MB by the same
        // step of 1024.
        panel.OnRefreshDownLoading(2, 512, 2048);
        Assert.Equal(("25.0%", "512.0KB/2.0MB", "2.0MB/s"), (panel.sliderText.Text, panel.processText.Text, panel.downloadingSpeedText.Text));
        App.RunFrames(120);
        Assert.Equal(0.25f, panel.downloadingSlider.Value, 0.001f);
        // A total of zero counts as finished instead of being divided by.
        panel.OnRefreshDownLoading(2, 0, 0);
        Assert.Equal("100.0%", panel.sliderText.Text);
        float before = panel.downloadingSlider.Value;
        panel.OnRefreshDownLoading(2, 1, 2048);
        App.RunFrames(1);
        Assert.Equal(before, panel.downloadingSlider.Value);    // never back

        int again = 0;
        Assert.False(panel.OnShowErrorTips("Unknown", true, null, null));
        Assert.Equal((false, false), (panel.loadingRoot.Active, panel.tipRoot.Active));
        // The last argument fills {0}. The entry has no leftbtn, so that label keeps "Quit".
        Assert.True(panel.OnShowErrorTips("Full", false, () => again++, null, "5 MB"));
        Assert.Equal(("No room", "5 MB more", "Quit", "Again", false),
            (panel.title.Text, panel.tipsContent.Text, panel.leftBtn.Text, panel.rightBtn.Text, panel.cancleBtn.SceneObject.Active));
        panel.sureBtn.Clicked.Raise();
        Assert.Equal((1, false), (again, panel.tipRoot.Active));

        var progress = new SharedFloat();
        // A new kind of progress starts the slider from 0 again, although downloads never move it
        // back.
        ResourceManifest.TellInitLoad(progress);
        Assert.Equal(("Reading", 0f), (panel.tipsText.Text, panel.downloadingSlider.Value));
        progress.Set(1);
        App.RunFrames(1);
        Assert.Equal(1, panel.downloadingSlider.Value);
        LanguageMain.SetLanguage("english");
    }
}
