/*
 * Plays the game twice through simulated keys to see that the hero's place outlasts a run. The
 * first run waits for the town to fill, walks, checks that the figures belong to their units, and
 * ends; the second must bring her within half a unit of the noted place.
 */
using System.Numerics;
using Client.Game;
using Client.Stage;
using Engine;
using Engine.Inputs;
using Engine.Scenes;

namespace Client.Tests;

public sealed class TownTests : IDisposable {
    readonly Run run = new();

    public void Dispose() => run.Dispose();

    /// <summary>Goes ashore, some steps towards the town, and away in the middle of a walk.</summary>
    [Fact]
    public void The_player_comes_back_to_where_she_was() {
        run.Start();
        Assert.True(App.RunUntil(() => Scene.FindAll<RD_VisibleBase>().Count > 10), "nobody lives in the town");
        Hold(2, Key.Down);
        Hold(2, Key.Enter);
        Hold(120, Key.W);
        var before = Hero;
        Assert.True(Vector3.Distance(new(2, 1.35f, -9), before) > 3);
        // Noted again after 30 frames without a key, so that what is compared is where she stands
        // at the end.
        App.RunFrames(30);
        before = Hero;
        Assert.All(Scene.FindAll<RD_VisibleBase>().Where(static figure => figure.GetUuid() != 0), static figure => Assert.True(IsBelow(figure.Transform, RD_Utils.GetUnitInfo(figure.GetUuid()).kTransform), "somebody else has its number"));
        run.End();

        run.Start();
        App.RunUntil(() => Vector3.Distance(before, Hero) < 0.5f, 5);
        Assert.InRange(Vector3.Distance(before, Hero), 0, 0.5f);
        run.End();
        Assert.True(run.Errors.Count == 0, string.Join("\n", run.Errors));
    }

    /// <summary>
    /// Climbs through the parents; the unit itself counts as below, and a null unit gives false.
    /// </summary>
    static bool IsBelow(Transform? part, Transform? unit) {
        while (part != null && part != unit) part = part.Parent;
        return part != null;
    }

    static Vector3 Hero => Scene.FindObject("Hero")!.Transform.Position;

    static void Hold(int frames, Key key) {
        SimulatedInput.Press(key);
        App.RunFrames(frames);
        SimulatedInput.Release(key);
        App.RunFrames(1);
    }
}
