/*
 * Plays the start of the game as a whole: the first cutscene, skipping it, and coming back to a
 * town that remembers her. Each Start and End is one session of the game, and the "arrived"
 * setting lives on between them, which decides whether the cutscene plays. The tests press
 * simulated keys and run frames until the scene shows the result. Errors are checked after the
 * last session has ended.
 */
using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Cameras;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Scenes;
using static Client.Tests.TownScripts;

namespace Client.Tests;

public sealed class ArrivalTests : IDisposable {
    readonly Run run = new();

    public void Dispose() => run.Dispose();

    /// <summary>Somebody new leaves the first cutscene in the middle, and plays.</summary>
    [Fact]
    public void The_first_arrival_can_be_skipped_and_comes_only_once() {
        run.Start();
        // With 0 the cutscene plays, whatever an earlier session has left in the settings.
        Settings.SetInt("arrived", 0);
        // Kept from before the cutscene, to check below that skipping it gives the camera its
        // layers back.
        int layers = Camera.Main!.Layers.Bits;
        GoAshore();
        Assert.True(App.RunUntil(() => Playing == 1), "no cutscene plays");
        var guest = Scene.FindObject("Guest")!.Transform.Find("Figure");
        Assert.True(guest?.SceneObject.GetBelow<RD_Renderer>() != null, "it begins without her");
        var begins = guest!.Position;
        // Both have to hold at once: the cutscene's camera is the live one, and the guest has
        // moved more than 3 from where she began.
        Assert.True(App.RunUntil(() => Live == "CutSenceCarma" && Vector3.Distance(begins, guest.Position) > 3), "she comes no nearer");
        Press(Key.Escape);
        Assert.True(App.RunUntil(() => !guest.Alive() && Live != "CutSenceCarma"), "it goes on");
        Assert.Equal((0, 1f, layers), (Playing, Time.Scale, Camera.Main!.Layers.Bits));
        var before = Hero.Position;
        SimulatedInput.Press(Key.W);
        Assert.True(App.RunUntil(() => Vector3.Distance(before, Hero.Position) > 1), "nobody leads her");
        SimulatedInput.Release(Key.W);
        run.End();

        // The setting is left alone this time, so the skipped cutscene counts as seen and she is
        // led at once.
        run.Start();
        GoAshore();
        Until("keys.leads", "she is led");
        Assert.Equal(0, Playing);
        run.End();

        run.Start();
        Settings.SetInt("arrived", 0);
        GoAshore();
        Assert.True(App.RunUntil(() => Playing == 1));
        run.End();                                      // in the middle of it
        // Ending the session in the middle must also stop the cutscene and set the time scale back
        // to 1, or the next session would inherit them.
        Assert.Equal((0, 1f), (Playing, Time.Scale));
        Assert.Empty(run.Errors);
    }

    /// <summary>A town on a server lets her in only when the title has long been shown.</summary>
    [Fact]
    public void Where_the_town_has_kept_her_she_is_seen_from_behind() {
        run.Start();
        Do($"hero.stayInTitle() coast.comeBack({TownPlaces.FirstTerrace}, 90)");
        App.RunFrames(1);
        Holds("hero.face == 90", "eye.yaw == 90");
        run.End();
        Assert.Empty(run.Errors);
    }

    static Transform Hero => Scene.FindObject("Hero")!.Transform;
    static string? Live => Camera.Main!.SceneObject.Get<CameraBrain>()!.Live?.Name;

    /// <summary>
    /// How many timelines play now; 0 means that no cutscene is running.
    /// </summary>
    static int Playing {
        get {
            TL_Manager.Instance.GetAllPlaying(out var all);
            return all.Count;
        }
    }

    static void GoAshore() => Press(Key.Enter);
}
