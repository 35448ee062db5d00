/*
 * Checks singletons, walks through the object tree, pooled scene nodes, and the helpers for
 * layers, effects, colours and texts. The tests run against the engine set up by their base class,
 * and App.RunFrames moves its time on where a result depends on frames. Singletons and pool
 * settings are static, so each kind of singleton has a nested class of its own, and the pooling
 * test clears the pool node it has set.
 */
using System.Numerics;
using Client.Base;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Tests;
using Vexmoor;
using Vexmoor.Base;

namespace Base.Tests;

public sealed class SceneTests : EngineTest {
    sealed class Plain : Singleton<Plain>;
    sealed class Manager : SingletonBehaviour<Manager>;
    sealed class Placed : SingletonBehaviour<Placed>;
    sealed class First : SingletonBehaviourBase<First>;

    [Fact]
    public void A_plain_manager_exists_once() {
        Assert.Same(Plain.Instance, Plain.Instance);
        // The instance was made by the line above, so a second construction must fail.
        Assert.Throws<Exception>(() => new Plain());
        Assert.False(Plain.Instance.IsInited);
        Assert.True(Plain.Instance.Init());
        Assert.True(Plain.Instance.IsInited);
        Plain.Instance.Uninit();
        Assert.False(Plain.Instance.IsInited);
    }

    [Fact]
    public void Whoever_goes_through_children_may_take_them_away() {
        var root = new SceneObject("Root");
        // Builds four children named 0 to 3, each with one child called "below".
        for (int i = 0; i < 4; i++) _ = new SceneObject("below", new SceneObject($"{i}", root.Transform).Transform);
        var seen = new List<string>();
        // The callback detaches or destroys the child it is given. No sibling may be skipped
        // because of that, and a detached child is still entered; "1" is destroyed, so its "below"
        // is missing from the list.
        root.Transform.ForEachChildRecursive(child => {
            seen.Add(child.Name);
            if (child.Name == "1") child.SceneObject.DestroyNow(); else if (child.Name != "below") child.SetParent(null);
        });
        Assert.Equal(["0", "below", "1", "2", "below", "3", "below"], seen);
    }

    [Fact]
    public void A_scene_manager_is_found_or_made() {
        var placed = new SceneObject("placed").Add<Placed>();
        // An instance already in the scene is found, and no second one is made.
        Assert.Same(placed, Placed.Instance);
        var made = Manager.Instance;
        Assert.Same(made, Manager.Instance);
        Assert.Equal("(singleton) " + typeof(Manager).FullName, made.Name);
        Assert.Same(Scene.Persistent, made.SceneObject.Scene);
        Assert.False(Manager.IsDestroy());
        made.SceneObject.DestroyNow();
        Assert.True(Manager.IsDestroy());
        // Asking for the instance after its destruction makes a new one, which also takes back the
        // destroyed mark.
        Assert.NotSame(made, Manager.Instance);
        Assert.False(Manager.IsDestroy());              // the game goes on after a visit to a scene without it
    }

    [Fact]
    public void Of_some_components_only_the_first_stays() {
        var first = new SceneObject("first").Add<First>();
        var second = new SceneObject("second").Add<First>();
        App.RunFrames(1);
        // The whole object that carries the second component goes, not just the component.
        Assert.Equal((true, false), (first.Alive(), second.SceneObject.Alive()));
        Assert.Same(first, First.Instance);
    }

    [Fact]
    public void A_pooled_copy_goes_out_and_comes_back() {
        var home = new SceneObject("pool") { Active = false }.Transform;
        CoreSetting.m_kPoolNode = home;
        UT_PooledSceneNode.InitializePool(1);
        var record = UT_PooledSceneNode.GetPooledObject();
        var copy = new SceneObject("copy") { Active = false };
        // Stands in for the loader: the record learns its resource and its copy, then parks the
        // copy under the pool node.
        record.PreInitialize(2, "copy.prefab");
        record.OnInstanceInit(copy, 5);
        record.ReParentToPool();
        Assert.Same(home, copy.Transform.Parent);

        var room = new SceneObject("room");
        // The place is only noted here; OnGet applies it and switches the copy on.
        record.PreSetParent(room.Transform, new(1, 2, 3), Quaternion.Identity);
        record.OnGet();
        Assert.Equal((true, room.Transform, new Vector3(1, 2, 3)), (copy.ActiveInTree, copy.Transform.Parent, copy.Transform.LocalPosition));
        // A copy that is in use is not released, however late the time given.
        Assert.False(record.ReleaseByTime(99999));

        App.RunFrames(3);
        record.OnRecycle();
        record.ReParentToPool();
        Assert.Equal((3, false, home), (record.lastUseFrame, copy.Active, copy.Transform.Parent));
        // The last use was in frame 3, and more than 2400 frames must have passed: 2403 - 3 is
        // just not enough, 2404 - 3 is.
        Assert.Equal((false, true), (record.OnCheckRecycle(2403), record.OnCheckRecycle(2404)));

        // With a null parent the position is ignored as well, so the copy stays where it was.
        record.PreSetParent(null, new(9, 9, 9), Quaternion.Identity);
        record.OnGet();
        Assert.Equal((home, new Vector3(1, 2, 3)), (copy.Transform.Parent, copy.Transform.LocalPosition));

        // The copy dies outside the pool's control. Recycling and releasing must cope with that,
        // and still hand the emptied record back for the next user.
        copy.DestroyNow();
        record.OnRecycle();
        record.ReParentToPool();
        record.Release();
        Assert.Equal((-1L, null), (record.m_resId, record.m_go));
        Assert.Same(record, UT_PooledSceneNode.pool.MoveNext());
        Assert.Null(UT_PooledSceneNode.pool.MoveNext());
        CoreSetting.m_kPoolNode = null;
    }

    [Fact]
    public void Children_are_found_by_name() {
        var root = new SceneObject("Root");
        var a = new SceneObject("a", root.Transform);
        var deep = new SceneObject("x", a.Transform);
        var near = new SceneObject("x", root.Transform);
        // The direct child wins, although the deeper "x" sits under the earlier sibling.
        Assert.Same(near.Transform, root.GetChildByName("x"));
        Assert.Same(deep.Transform, root.Transform.FindChildRecursive("a/x"));
        Assert.Null(root.GetChildByName("y"));
        Assert.Equal(("/Root/a/x", "Root/a/x/", "/Root"), (deep.GetHierachyPath(), deep.Transform.GetPath(), root.GetHierachyPath()));

        var found = new List<Transform>();
        // The predicate does not choose what is collected: it decides whether to go below a child.
        // With false the direct children are still listed; with true the deeper ones come before
        // their parent.
        root.Transform.FilterChildren(ref found, _ => false);
        Assert.Equal([a.Transform, near.Transform], found);
        found.Clear();
        root.Transform.FilterChildren(ref found, _ => true);
        Assert.Equal([deep.Transform, a.Transform, near.Transform], found);
        root.Transform.DestroyChildren();
        Assert.Equal(0, root.Transform.ChildCount);
    }

    [Fact]
    public void A_child_takes_place_and_layer_of_its_parent() {
        var parent = new SceneObject("parent") { Layer = 5 };
        parent.Transform.Position = new(1, 1, 1);
        var child = new SceneObject("child");
        child.Transform.SetLocalScale(3, 3, 3);
        child.SetParent(parent);
        parent.AddChild(null);
        // Parenting through this helper resets the local position and the scale of 3, and hands
        // down the layer.
        Assert.Equal((5, new Vector3(1, 1, 1), Vector3.One), (child.Layer, child.Transform.Position, child.Transform.LocalScale));
        Assert.Same(child.Transform, child.Transform.SetY(4, false));
        // The 4 is a world height; with the parent at height 1 it becomes a local 3.
        Assert.Equal(new Vector3(0, 3, 0), child.Transform.LocalPosition);

        var hidden = new SceneObject("hidden", parent.Transform) { Active = false };
        parent.SetAllLayer(7);
        // Inactive children are passed over, so the hidden one keeps layer 0.
        Assert.Equal((7, 7, 0), (parent.Layer, child.Layer, hidden.Layer));
    }

    [Fact]
    public void An_effect_knows_how_long_it_has_been_running() {
        var material = new Material(Shader.Find("Unlit/Colour"));
        App.RunFrames(5, 0.1f);
        // Made inactive so that the material is in place before the component starts running.
        var late = new SceneObject("late") { Active = false };
        late.Add<HVFXShaderHelper>().m_Mat = material;
        late.Active = true;
        App.RunFrames(4, 0.1f);
        // The first of the four frames sets the starting point, which leaves 3 * 0.1. The five
        // frames before the component existed do not count.
        Assert.Equal(0.3f, material.GetFloat("_PastTime"), 1e-4f);
        new SceneObject("nothing to show").Add<HVFXShaderHelper>();
        App.RunFrames(1);
    }

    [Fact]
    public void Numbers_and_texts() {
        var turned = new Vector2(1, 0).Rotate(90);
        Assert.Equal(0, turned.X, 1e-6f);
        Assert.Equal(1, turned.Y, 1e-6f);
        Assert.Equal((false, true), (new Engine.Maths.Colour(0.0005f, 0, 0, 0).IsNotClear(), Engine.Maths.Colour.Black.IsNotClear()));
        // A placeholder without a value stays as it is.
        Assert.Equal("7 7 #v2#", "#v1# #v1# #v2#".StringReplaceEx([7]));
        // Han characters count double: 2 + 2 * 2 = 6.
        Assert.Equal(6, "ab汉字".GetStringRealLength());
    }
}
