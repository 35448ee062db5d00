/*
 * Checks what the one world manager remembers for others: whether keys are blocked, who the player
 * is and where hovering UI belongs. Each test changes that state and then takes away what it rests
 * on, a script or a scene object, to see what the manager falls back to.
 */
using Client.Stage;
using Engine;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;

namespace Stage.Tests;

public sealed class WorldRootTests : EngineTest {
    /// <summary>
    /// Asks for Instance at each use, so no test holds on to a manager from before.
    /// </summary>
    static LC_WorldManager world => LC_WorldManager.Instance;

    [Fact]
    public void Blocking_keys_ends_what_they_began_and_tells_the_last_listener() {
        int cancelled = 0;
        bool canHandle = true;
        var told = new List<bool>();
        (world.CanHandleInput, world.CancelAllProcessAction) = (() => canHandle, () => cancelled++);
        world.AddListenerForBlockInputChanged(static _ => Assert.Fail("replaced"));
        world.AddListenerForBlockInputChanged(told.Add);
        // The repeated block is told to the listener again, but cancels nothing more: only the
        // step from free to blocked does.
        world.SetInputBlock(true);
        world.SetInputBlock(true);
        world.SetInputBlock(false);
        Assert.Equal((1, false), (cancelled, world.GetInputBlock()));
        // The block that counts joins two sources: the handler now refuses input, so GetInputBlock
        // is true while the raw flag is still false.
        canHandle = false;                              // somebody writes
        Assert.Equal((true, false), (world.GetInputBlock(), world.RecoveryRawInputBlock));
        // Keys were blocked already by the handler, so the count stays at 1.
        world.SetInputBlock(true);
        Assert.Equal(1, cancelled);
        // Four calls of SetInputBlock give four entries in told; the fifth, false, comes from
        // here.
        world.ForgetScripts();                          // the next ones begin with keys that work
        canHandle = true;
        Assert.False(world.GetInputBlock());
        Assert.Equal([true, true, false, true, false], told);
    }

    [Fact]
    public void The_player_is_known_while_there_is_one() {
        var hero = new SceneObject("hero");
        world.SetPlayer(hero.Transform);
        Assert.Same(hero.Transform, world.GetPlayer());
        // A destroyed player must read as null, and UpdateLogic has to run without one.
        hero.DestroyNow();
        Assert.Null(world.GetPlayer());
        world.UpdateLogic();
        Assert.Null(LC_WorldManager.TryRayCast(new Ray(default, System.Numerics.Vector3.UnitY)).Collider);
    }

    [Fact]
    public void What_hovers_has_its_usual_place_again_after_a_scene_with_its_own() {
        // Read before the scene sets its own node, so it is the one to return to.
        var usual = world.m_kUIHUDNode;
        var own = new SceneObject("own").Add<Canvas>();
        world.m_kUIHUDNode = own.Transform;
        Assert.Same(own.Transform, world.m_kUIHUDRect);
        own.SceneObject.DestroyNow();
        Assert.Same(usual, world.m_kUIHUDRect);
    }
}
