/*
 * Drives the manager of the role scene with three bodies, each under a place of its own, and reads
 * "_Alpha" back from their materials. The constructor builds the places first, and Pass then moves
 * time on in frames of 0.05 seconds, so that fades and timelines run through the frame loop. One
 * test follows a fade from the first choice to the reset, the other a chain of timelines. Bodies
 * that a test adds later are numbered from 3 on.
 */
using Client.Stage;
using Engine;
using Engine.Graphics;
using Engine.Motion;
using Engine.Scenes;
using Engine.Tests;

namespace Stage.Tests;

public sealed class RoleSceneTests : EngineTest {
    readonly LC_CreateOrSelectRoleManager manager;
    readonly List<MeshRenderer> characters = [];

    public RoleSceneTests() {
        manager = new SceneObject("roles").Add<LC_CreateOrSelectRoleManager>();
        var places = manager.selectRoleNodeSceneNode = new SceneObject("places");
        for (int i = 0; i < 3; i++) characters.Add(Character(new(i.ToString(), places.Transform)));
    }

    static MeshRenderer Character(SceneObject place) {
        var renderer = new SceneObject("body", place.Transform).Add<MeshRenderer>();
        renderer.Material = new(Shader.Find("Standard"));
        return renderer;
    }

    float[] Seen() => [.. characters.Select(static c => c.OwnMaterial()!.GetFloat("_Alpha"))];

    void Pass(float seconds) { for (int i = 0; i < seconds * 20; i++) App.RunFrames(1, 0.05f); }

    [Fact]
    public void All_but_the_chosen_one_fade_and_come_back() {
        var shadow = characters[0].SceneObject.Add<RD_VisibleBase>();
        manager.ResetRoleFade();
        // Choices count from 1, the list from 0: 2 keeps characters[1] and fades the others within
        // one second, so that after half of it they stand near 0.5.
        manager.RoleFadeOut(2, 1);
        Pass(0.5f);
        Assert.InRange(Seen()[0], 0.4f, 0.6f);
        // A body that comes late has to join at the alpha that the fade has reached, about 0.5,
        // not at its beginning.
        characters.Add(Character(manager.selectRoleNodeSceneNode!.Transform.Child(0).SceneObject));
        manager.RefreshRoleRenderers();                 // came in the middle of it
        Assert.InRange(Seen()[3], 0.4f, 0.6f);
        Pass(0.7f);
        Assert.Equal([0, 0, 0, 0], [Seen()[0], Seen()[2], Seen()[3], shadow.ShadowAlpha()]);
        characters.Add(Character(manager.selectRoleNodeSceneNode!.Transform.Child(2).SceneObject));
        var late = characters[4].SceneObject.Add<RD_VisibleBase>();
        manager.RefreshRoleRenderers();                 // came when all was over
        Assert.Equal([0, 0], [Seen()[4], late.ShadowAlpha()]);
        manager.RoleFadeOut(1, 1);                      // somebody else is chosen: he is back, and who has gone stays away
        Pass(0.5f);
        Assert.Equal([1, 0, 1], [Seen()[0], Seen()[2], shadow.ShadowAlpha()]);
        Assert.InRange(Seen()[1], 0.4f, 0.6f);
        manager.selectRoleNodeSceneNode!.Active = false;        // who leaves switches all of it off first
        manager.ResetRoleFade();
        Assert.Equal([1, 1, 1, 1], [Seen()[0], Seen()[2], Seen()[3], shadow.ShadowAlpha()]);
    }

    [Fact]
    public void The_end_of_a_timeline_may_begin_the_next() {
        SceneObject Scene(double seconds) {
            var scene = new SceneObject("scene") { Active = false };
            var director = new SceneObject("director", scene.Transform).Add<TimelineDirector>();
            director.Timeline = new() { Tracks = [new ActivationTrack { Clips = [new() { Duration = seconds }] }] };
            return scene;
        }
        // The first ends between the looks at 0.2 and 0.4 seconds. Its callback starts the second,
        // so ending the first must not wipe out what the callback has just begun.
        var (first, second) = (Scene(0.3), Scene(0.2));
        Assert.Equal(0.3f, manager.GetTimelineDuration(first), 0.001f);
        var heard = new List<string>();
        manager.PlayTimeline(first, () => { heard.Add("first"); manager.PlayTimeline(second, () => heard.Add("second")); });
        Pass(0.2f);
        Assert.Empty(heard);
        Pass(0.2f);
        Assert.Equal(["first"], heard);
        Pass(0.4f);
        Assert.Equal(["first", "second"], heard);
        manager.PlayTimeline(null, null);
        Assert.Contains("PlayTimeline SceneNode Null", TakeError());
        // The places hold no director, and that counts as a length of zero, not as an error.
        Assert.Equal(0, manager.GetTimelineDuration(manager.selectRoleNodeSceneNode));
    }
}
