/*
 * Checks players that show baked meshes one after another, and the shared systems that move them
 * on and turn them to the camera. Player builds one with known pictures. Tests then advance it by
 * a jump, by a step of the system or by whole frames, and look at its index, its renderer or its
 * direction. The systems are singletons that keep their members in a common list, so several tests
 * remove players and check that the others are left in order. The last test covers a growing
 * native array by itself.
 */
using Client.Stage;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Native;
using Engine.Scenes;
using Engine.Tests;

namespace Stage.Tests.Effects;

public sealed class BakedParticleTests : EngineTest {
    static StaticMeshParticlePlayer Player(int frames, bool loops = false, int loopsFrom = 0, int mode = 5) {
        // The holder stays inactive until the fields are set, so that the player sees its final
        // settings when it is enabled.
        var holder = new SceneObject("Baked") { Active = false };
        holder.Add<MeshRenderer>();
        var player = holder.Add<StaticMeshParticlePlayer>();
        (player.frameCount, player.switchInterval, player.Looping, player.LoopingIndex, player.RenderMode) = (frames, 0.1f, loops, loopsFrom, mode);
        player.meshArray = [new(), new()];
        // Pictures repeat as mesh 0, mesh 1, nothing. The index of a picture is therefore not the
        // index of its mesh: picture 3 shows mesh 0 again.
        player.indexes = [.. Enumerable.Range(0, frames).Select(static i => i % 3 == 2 ? BakedParticlePlayer.Nothing : i % 3)];
        holder.Active = true;
        return player;
    }

    /// <summary>
    /// With 0.1 seconds for a picture, 1.35 seconds reach step 13. Looping from 4 repeats the six
    /// pictures 4 to 9, so it lands on 4 + (13 - 4) % 6 = 7. Without a loop, 1.05 seconds are past
    /// the tenth picture, and 65535 says that none is left; a player without pictures gives the
    /// same.
    /// </summary>
    [Theory]
    [InlineData(10, false, 0, 1.05f, 65535)]
    [InlineData(10, false, 0, 0.55f, 5)]
    [InlineData(10, true, 4, 1.35f, 7)]
    [InlineData(10, true, 10, 1.35f, 3)]                // nothing to repeat: all repeat
    [InlineData(0, true, 0, 1, 65535)]
    [InlineData(10, true, 0, 1e30f, -1)]                // any, but one of them
    public void A_jump_in_time_lands_on_a_picture(int frames, bool loops, int loopsFrom, float seconds, int picture) {
        var player = Player(frames, loops, loopsFrom);
        player.Simulate(seconds, false, true);
        if (picture >= 0) Assert.Equal(picture, player.getCurrentIndex()); else Assert.InRange(player.getCurrentIndex(), 0, frames - 1);
        Assert.True(player.isPaused && player.IsAlive(false));
    }

    [Fact]
    public void A_step_may_skip_pictures_and_keeps_the_rest_of_its_time() {
        var info = new EffectPlayerJobSystem.playerInfo {
            simulationSpeed = 1, switchInterval = 0.1f, frameCount = 8, LoopingIndex = 2, currentIndex = 7, Looping = true, isPlaying = true,
        };
        // 0.35 seconds are three steps and a rest of 0.05: from 7, the last picture, back to 2,
        // then 3 and 4.
        EffectPlayerJobSystem.Playback(ref info, 0.35f);
        Assert.Equal(4, info.currentIndex);
        Assert.Equal(0.05f, info.switchIntervalAcc, 1e-4f);
        // Such intervals can't be divided by or counted down, so the step must refuse them and
        // leave the index alone.
        foreach (float interval in (float[])[0, -1, float.NaN]) {
            info.switchInterval = interval;
            Assert.False(EffectPlayerJobSystem.Playback(ref info, 1));
            Assert.Equal(4, info.currentIndex);
        }
    }

    [Fact]
    public void Many_at_once_go_the_way_that_each_would_go_alone() {
        // The fixed seed makes each run the same. Some players stand still, and some are so fast
        // that one step may skip several pictures; a loop may also begin behind the last picture.
        var random = new Random(3);
        var players = new List<StaticMeshParticlePlayer>();
        for (int i = 0; i < 101; i++) {
            players.Add(Player(1 + random.Next(20), i % 3 > 0, random.Next(12)));
            (players[i].isPaused, players[i].SimulationSpeed) = (false, i % 7 == 0 ? 0 : random.NextSingle() * (i % 5 == 0 ? 20 : 2));
        }
        // Takes out the last, one from the middle and the first, going downwards so that the
        // numbers still fit the list. The system has to close each gap without mixing up the rest.
        foreach (int gone in (int[])[100, 64, 0]) {
            players[gone].SceneObject.DestroyNow();
            players.RemoveAt(gone);
        }
        // These copies start at picture 0 with no time gathered, so they must be made before the
        // first step, while the players stand there too.
        var alone = players.ConvertAll(static p => new EffectPlayerJobSystem.playerInfo {
            simulationSpeed = p.simulationSpeed, switchInterval = p.switchInterval, frameCount = p.frameCount,
            LoopingIndex = p.LoopingIndex, Looping = p.Looping, isPlaying = true
        }).ToArray();
        for (int step = 0; step < 200; step++) {
            float delta = random.NextSingle() * 0.05f;
            EffectPlayerJobSystem.Instance.Step(delta);
            for (int i = 0; i < alone.Length; i++) EffectPlayerJobSystem.Playback(ref alone[i], delta);
        }
        Assert.Equal(alone.Select(static info => (info.currentIndex, info.isPlaying)), players.Select(static p => (p.getCurrentIndex(), p.IsAlive(false))));
    }

    [Fact]
    public void Players_show_their_pictures_until_the_last_one() {
        var (player, other) = (Player(4), Player(100));
        var renderer = player.SceneObject.Get<MeshRenderer>()!;
        List<string> seen = [];
        for (int i = 0; i < 5; i++) {
            // A little more than the interval, so that rounding can't hold a picture back; five
            // frames gather just 0.0005 seconds too much, not enough for another step.
            App.RunFrames(1, 0.1001f);
            seen.Add(renderer.Enabled ? Array.IndexOf(player.meshArray, renderer.Mesh).ToString() : "-");
        }
        // The first look comes after one step, so picture 0 isn't in the list. The first dash is
        // an empty picture, the last two mean that the player has ended.
        Assert.Equal("1 - 0 - -", string.Join(' ', seen));
        Assert.False(player.IsAlive(false));
        player.Play(false);
        App.RunFrames(1, 0.01f);
        Assert.True(renderer.Enabled);
        player.SceneObject.DestroyNow();
        App.RunFrames(1, 0.1f);
        Assert.Equal((1, true), (EffectPlayerJobSystem.Instance.Count, other.getCurrentIndex() > 0));
    }

    /// <summary>
    /// The camera stands at z = -5 and looks along x. Alignment 0 takes over its direction (1, 0).
    /// Alignment 3 follows the line from the camera to the player at the origin, so forward is (0,
    /// 1) and points away from the camera.
    /// </summary>
    [Theory]
    [InlineData(0, 0, 1, 0)]                            // turned as the camera
    [InlineData(0, 3, 0, 1)]                            // to the camera itself
    [InlineData(3, 0, 1, 0)]
    public void Some_turn_to_the_camera(int mode, int alignment, float x, float z) {
        var camera = new SceneObject("Eye") { Tag = "MainCamera" }.Add<Camera>();
        (camera.Transform.Position, camera.Transform.EulerAngles) = (new(0, 0, -5), new(0, 90, 0));
        var player = Player(4, mode: mode);
        // Switched off and on again so that the new alignment is in force when the player is
        // enabled.
        player.SceneObject.Active = false;
        player.RenderAlignment = alignment;
        player.SceneObject.Active = true;
        BillboardJobSystem.Instance.UpdateObjects();
        App.RunFrames(1);
        Assert.Equal(x, player.Transform.Forward.X, 1e-3f);
        Assert.Equal(z, player.Transform.Forward.Z, 1e-3f);
    }

    [Fact]
    public void Who_leaves_while_others_are_turned_takes_nobody_along() {
        new SceneObject("Eye") { Tag = "MainCamera" }.Add<Camera>();
        var players = Enumerable.Range(0, 4).Select(static _ => Player(4, mode: 3)).ToArray();
        var system = BillboardJobSystem.Instance;
        // The system is shared, so players that were there before are left out of the count.
        int others = system.Count - players.Length;
        system.UpdateObjects();
        players[3].SceneObject.Active = false;          // in the middle of it
        App.RunFrames(1);
        players[0].SceneObject.Active = false;
        var late = Player(4, mode: 3);
        system.UpdateObjects();
        App.RunFrames(1);
        Assert.Equal(3, system.Count - others);
        var indices = new[] { players[1], players[2], late }.Select(static p => p.billboardJobSystemIndex);
        // Two of four have left and one has come. The three must hold different places within the
        // list; the cast to uint also rejects -1.
        Assert.Equal(3, indices.Distinct().Count(i => (uint)i < (uint)system.Count));
    }

    [Fact]
    public void A_player_that_begins_anew_shows_its_first_picture_at_once() {
        var player = Player(3);
        App.RunFrames(1, 0.1001f);
        var renderer = player.SceneObject.Get<MeshRenderer>()!;
        Assert.Same(player.meshArray[1], renderer.Mesh);
        player.Replay(false);
        // No frame runs after Replay, so the mesh must be changed by the call itself.
        Assert.Same(player.meshArray[0], renderer.Mesh);
    }

    [Fact]
    public void Native_arrays_grow_and_shrink_by_halves() {
        using var array = new DynamicNativeArray<int>(Lifetime.Permanent);
        for (int i = 0; i < 33; i++) Assert.Equal(i, array.Add(i));
        Assert.Equal(64, array.InternalArray.Length);
        // The last element moves into the gap: 32 comes to the front. The 32 that remain are still
        // half of 64, so the room stays.
        array.RemoveAtSwapBack(0);
        Assert.Equal((64, 32), (array.InternalArray.Length, array[0]));
        // Now 31 fills place 5, and with 31 left, less than half, the room shrinks to 32. It
        // doesn't go below 16, even when the array is empty.
        array.RemoveAtSwapBack(5);
        Assert.Equal((32, 31), (array.InternalArray.Length, array[5]));
        while (array.Count > 0) array.RemoveAtSwapBack(0);
        Assert.Equal(16, array.InternalArray.Length);
        Assert.Throws<IndexOutOfRangeException>(() => array[0]);
    }
}
