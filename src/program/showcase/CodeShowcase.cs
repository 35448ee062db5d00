using System.Collections;
using Client.Content;
using Engine;
using Engine.Scenes;
using Engine.UI;
using Vexmoor.Tidecore;

namespace Client.Showcase;

/// <summary>The first scene of a game whose code can be replaced: fetches what the server has, and only then lets the game begin.</summary>
public sealed partial class CodeShowcase : Component {
    /// <summary>The one that is replaced.</summary>
    public const string Assembly = "GameCode";

    const string Setting = "client_config";
    const int BytesPerSecond = 1 << 20;

    readonly string served = Directory.CreateTempSubdirectory("code").FullName, before = LauncherConfig.GetBuildConfig(Setting);
    PracticeDelivery? server;
    Task? making;

    /// <summary>Has the component that goes to the scene "Launcher"; inactive until the code is there.</summary>
    [Stored] public SceneObject? Then { get; set; }

    protected override void OnCreated() => TidecoreLoadAssemblyWork.Runtime = new HotUpdateRuntime();       // as when a program starts

    protected override void OnStart() => StartRoutine(Update());

    IEnumerator Update() {
        yield return Wait.Seconds(1);                   // to see how it was
        server = PracticeDelivery.Open(served, BytesPerSecond);
        if (server == null) {
            Scene.Find<Caption>()!.Show("There is no delivery server beside this program");
            yield break;
        }
        making = Task.Run(() => KitServer.Ask("Delivery",
            "code", "1", Folders.Shipped, KitServer.FileOf(Assembly),
            "--folder", served, "--server", server.Address,
            "--zone", HotUpdateConfig.ZoneName, "--channel", HotUpdateConfig.ChannelName));
        while (!making.IsCompleted) yield return null;
        LauncherConfig.UpdateBuildConfig(Setting, server.Address);
        var start = Then!.Get<StartupWithTidecore>()!;
        var screen = Pieces.Screen().Transform;
        start._updateText = Pieces.Text(screen, "", 44, align: TextAlign.Centre | TextAlign.Middle);
        start._updateText.Rect.Fill();
        AddBox(start, screen);
        start._pipeline = new() { CoroutineProxy = this, OnStateChanged = start.OnStateChanged, OnError = start.OnError };
        start.StartPipeline();
    }

    /// <summary>Seen when the code can't be fetched: says why, and has it tried again.</summary>
    static void AddBox(StartupWithTidecore start, Transform screen) {
        var box = Pieces.Plate(screen, Pieces.Panel, "Box");
        box.Rect.Size = new(880, 260);
        start._confirmText = Pieces.Text(box.Transform, "", 28, align: TextAlign.Centre | TextAlign.Middle);
        start._confirmText.Rect.At(40, 20, 800, 140);
        start._yesButton = Pieces.Control<Button>(box.Transform, "Try again");
        start._yesButton.Rect().At(180, 170, 240, 60);
        start._yesButton.Stress();
        start._yesButton.Clicked.Add(start.OnClickYes);
        start._noButton = Pieces.Control<Button>(box.Transform, "Quit");
        start._noButton.Rect().At(460, 170, 240, 60);
        start._noButton.Clicked.Add(start.OnClickNo);
        start._confirmPanel = box.SceneObject;
        start._confirmPanel.Active = false;
    }

    // Without a display frames are faster than a server.
    protected override void OnUpdate() { if (server != null && App.Options.Mode != AppMode.Window) Thread.Sleep(10); }

    protected override void OnDestroyed() {
        making?.Wait();
        server?.Dispose();
        LauncherConfig.UpdateBuildConfig(Setting, before);
        Directory.Delete(served, true);
    }
}
