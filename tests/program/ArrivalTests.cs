/*
 * Plays the first cutscene under three conditions: skipped halfway, already seen, and cut off by
 * the end of the run. The setting "arrived" decides whether it plays and outlasts a run, so the
 * second run leaves it alone and the third sets it back to 0. Playing asks TL_Manager how many
 * timelines run, and Live tells which camera leads.
 */
using Client.Stage;
using Engine;
using Engine.Cameras;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Scenes;

namespace Client.Tests;

public sealed class ArrivalTests : IDisposable {
    readonly Run run = new();

    public void Dispose() => run.Dispose();

    /// <summary>Somebody new leaves the first cutscene in the middle, and plays.</summary>
    [Fact]
    public void The_first_arrival_can_be_skipped_and_comes_only_once() {
        run.Start();
        Settings.SetInt("arrived", 0);
        // Taken before the cutscene, to compare with what the camera draws after the skip.
        int layers = Camera.Main!.Layers.Bits;
        GoAshore();
        Assert.True(App.RunUntil(() => Playing == 1), "no cutscene plays");
        // Kept in a variable, because after the skip the test asks this very figure whether it is
        // still alive.
        var guest = Scene.FindObject("Guest")!.Transform.Find("Figure");
        Assert.True(guest?.SceneObject.GetBelow<RD_Renderer>() != null, "it begins without her");
        App.RunFrames(60 * 9);                          // she is on the pier by now
        Assert.Equal("CutSenceCarma", Live);
        Press(Key.Escape);
        App.RunFrames(60);
        Assert.Equal((0, 1f, layers, false), (Playing, Time.Scale, Camera.Main!.Layers.Bits, guest.Alive()));
        Assert.NotEqual("CutSenceCarma", Live);
        // Walking more than one metre shows that the keys move her again.
        var before = Hero.Position;
        SimulatedInput.Press(Key.W);
        App.RunFrames(60);
        SimulatedInput.Release(Key.W);
        Assert.True((Hero.Position - before).Length() > 1);
        run.End();

        run.Start();
        GoAshore();
        // Time enough for a cutscene to begin, if one were to.
        App.RunFrames(60);
        Assert.Equal(0, Playing);
        run.End();

        run.Start();
        Settings.SetInt("arrived", 0);
        GoAshore();
        Assert.True(App.RunUntil(() => Playing == 1));
        run.End();                                      // in the middle of it
        Assert.Equal((0, 1f), (Playing, Time.Scale));
        Assert.Empty(run.Errors);
    }

    static Transform Hero => Scene.FindObject("Hero")!.Transform;
    static string? Live => Camera.Main!.SceneObject.Get<CameraBrain>()!.Live?.Name;

    static int Playing {
        get {
            TL_Manager.Instance.GetAllPlaying(out var all);
            return all.Count;
        }
    }

    static void GoAshore() {
        Press(Key.Enter);
    }

    static void Press(Key key) {
        SimulatedInput.Press(key);
        App.RunFrames(2);
        SimulatedInput.Release(key);
        App.RunFrames(1);
    }
}
