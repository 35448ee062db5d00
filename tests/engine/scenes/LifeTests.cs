/*
 * Checks the life of scene objects: the order of callbacks, destruction at once and at the end of
 * a frame, what callbacks may do to a tree that is dying, and moving, searching and ordering
 * within trees. Small components act or report from their callbacks; Teller writes its own into
 * the static list seen, which is cleared before each test, so that whole sequences can be
 * compared. Some tests instead make thousands of changes and compare the outcome with a plain list
 * or an exact value.
 */
using Engine.Maths;
using Engine.Scenes;

namespace Engine.Tests;

public sealed class LifeTests : EngineTest {
    static readonly List<string> seen = [];

    class Teller : Component {
        protected override void OnCreated() => seen.Add("created " + Name);
        protected override void OnEnabled() => seen.Add("enabled " + Name);
        protected override void OnDisabled() => seen.Add("disabled " + Name);
        protected override void OnDestroyed() => seen.Add("destroyed " + Name);
        protected override void OnChildrenChanged() => seen.Add("children " + Name);
        protected override void OnParentChanged() => seen.Add("parent " + Name);
    }

    /// <summary>
    /// Is gone before Add returns, which must still hand back an object that can be asked whether
    /// it lives.
    /// </summary>
    sealed class Suicide : Component { protected override void OnCreated() => this.DestroyNow(); }

    /// <summary>Does in its callbacks what a test tells it.</summary>
    sealed class Actor : Component {
        public Action? Disabled, Destroyed;
        protected override void OnDisabled() => Disabled?.Invoke();
        protected override void OnDestroyed() => Destroyed?.Invoke();
    }

    /// <summary>
    /// Adds to an object in the middle of its destruction; the newcomer must be ended along with
    /// it.
    /// </summary>
    sealed class Phoenix : Component { protected override void OnDestroyed() => SceneObject.Add<Teller>(); }

    sealed class Hydra : Component {
        public static int Heads;
        protected override void OnDestroyed() {
            // The first 999 heads leave a successor that is destroyed in turn, the thousandth
            // leaves none, so Heads ends at exactly 1000.
            if (++Heads < 1000) new SceneObject("head").Add<Hydra>().SceneObject.Destroy();
        }
    }

    public LifeTests() => seen.Clear();

    /// <summary>
    /// Builds the tree while its root is inactive, so the callbacks come in one pass when the root
    /// is activated, or not at all. The Teller of c is disabled: it is created and destroyed but
    /// never enabled.
    /// </summary>
    static SceneObject Tree(bool active = true) {
        var root = new SceneObject("a") { Active = false };
        root.Add<Teller>();
        new SceneObject("b", root.Transform).Add<Teller>();
        new SceneObject("c", root.Transform).Add<Teller>().Enabled = false;
        root.Active = active;
        return root;
    }

    [Fact]
    public void A_tree_is_created_first_and_enabled_then_and_ends_in_the_same_order() {
        var root = Tree();
        Assert.Equal(["created a", "created b", "created c", "enabled a", "enabled b"], seen);
        seen.Clear();
        root.DestroyNow();
        Assert.Equal(["disabled a", "disabled b", "destroyed a", "destroyed b", "destroyed c"], seen);
        Assert.False(root.Alive());
        Assert.False(root.Transform.Alive());
    }

    [Fact]
    public void What_was_never_active_hears_nothing() {
        Tree(active: false).DestroyNow();
        Assert.Empty(seen);
    }

    [Fact]
    public void Destroy_waits_for_the_end_of_the_updates_and_hides_at_once() {
        var root = Tree();
        root.Destroy();
        root.Destroy();
        Assert.True(root.Alive());
        Assert.Null(Scene.FindObject("a"));
        App.RunFrames(1);
        Assert.False(root.Alive());
        Assert.Single(seen, "destroyed a");

        var later = new SceneObject("later");
        later.Destroy(0.5f);
        // Half a second has to fall between 29 and 31 frames, as it does with steps of a sixtieth:
        // 29 make 0.483 and 31 make 0.517.
        App.RunFrames(29);
        Assert.True(later.Alive());
        App.RunFrames(2);
        Assert.False(later.Alive());
    }

    [Fact]
    public void A_destroyed_object_keeps_its_place_in_maps_and_refuses_additions() {
        var o = new SceneObject("x");
        o.Transform.Position = new(1, 2, 3);
        var map = new Dictionary<EngineObject, int> { [o] = 1 };
        o.DestroyNow();
        // The hash code and equality must not change with destruction, or the entry would be lost.
        Assert.Equal(1, map[o]);
        Assert.Equal("x", o.Name);
        Assert.Equal(default, o.Transform.Position);
        Assert.Throws<InvalidOperationException>(() => o.Add<Teller>());
        Assert.Throws<InvalidOperationException>(() => new SceneObject("y", o.Transform));
    }

    [Fact]
    public void Callbacks_may_destroy_and_add() {
        Assert.False(new SceneObject().Add<Suicide>().Alive());
        var o = new SceneObject("p");
        o.Add<Phoenix>();
        o.DestroyNow();
        Assert.False(o.Alive());
        // All four lines come from the Teller that Phoenix added while it was being destroyed.
        Assert.Equal(["created p", "enabled p", "disabled p", "destroyed p"], seen);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void What_a_callback_takes_out_of_a_dying_tree_lives_on(bool whenDisabled) {
        var pool = new SceneObject("pool");
        var dying = new SceneObject("dying");
        var actor = dying.Add<Actor>();
        var saved = new SceneObject("saved", dying.Transform);
        var teller = saved.Add<Teller>();
        // With Disabled this runs during the first pass over the dying tree, with Destroyed during
        // the second, when saved is already disabled and has to be enabled again.
        void Save() => saved.Transform.SetParent(pool.Transform);
        if (whenDisabled) actor.Disabled = Save; else actor.Destroyed = Save;
        dying.DestroyNow();
        Assert.Equal((true, true, true, false), (saved.Alive(), teller.EnabledInTree, teller.Stamp != 0, dying.Alive()));
        Assert.DoesNotContain("destroyed saved", seen);
        pool.DestroyNow();
        Assert.Single(seen, "destroyed saved");
    }

    [Fact]
    public void Routines_clean_up_once_the_whole_tree_is_gone() {
        var root = new SceneObject("root");
        SceneObject? made = null;
        System.Collections.IEnumerator Steps(SceneObject other) {
            // The finally block runs on stopping only if the routine has reached the yield, so
            // StartRoutine has to run it that far at once; no frame passes in this test.
            try { yield return null; } finally {
                other.DestroyNow();
                if (root.Alive()) new SceneObject("late", root.Transform); else made = new SceneObject("after");
            }
        }
        SceneObject a = new("a", root.Transform), b = new("b", root.Transform);
        // Each routine destroys the other's object on its way out. If one ran while root was still
        // alive, it would add a child to a tree that is ending; made is set only when root is
        // gone.
        a.Add<Teller>().StartRoutine(Steps(b));
        b.Add<Teller>().StartRoutine(Steps(a));
        root.DestroyNow();
        Assert.Equal((false, false, false, true), (root.Alive(), a.Alive(), b.Alive(), made.Alive()));
    }

    [Fact]
    public void Moving_in_the_tree_keeps_the_pose_and_tells_those_concerned() {
        var a = new SceneObject("a");
        a.Add<Teller>();
        a.Transform.SetPose(new(1, 0, 0), System.Numerics.Quaternion.Euler(0, 90, 0));
        a.Transform.LocalScale = new(2, 2, 2);
        var b = new SceneObject("b");
        b.Add<Teller>();
        b.Transform.SetPose(new(5, 1, 2), System.Numerics.Quaternion.Euler(10, 20, 30));
        seen.Clear();
        b.Transform.SetParent(a.Transform);
        Assert.Equal(["parent b", "children a"], seen);
        Assert.True(Calc.Same(new(5, 1, 2), b.Transform.Position));
        Assert.True(Calc.Same(System.Numerics.Quaternion.Euler(10, 20, 30), b.Transform.Rotation));
        // A world scale of 1 below a parent with scale 2 gives 0.5.
        Assert.Equal(0.5f, b.Transform.LocalScale.X, 1e-5f);
        // The version of a child has to change when only its parent moves.
        uint version = b.Transform.PoseVersion;
        a.Transform.Position += new System.Numerics.Vector3(0, 1, 0);
        Assert.NotEqual(version, b.Transform.PoseVersion);
        Assert.Equal(2, b.Transform.Position.Y, 1e-4f);
        Assert.Throws<ArgumentException>(() => a.Transform.SetParent(b.Transform));
        Assert.Equal("a/b", b.Transform.Path);
    }

    [Fact]
    public void What_destroys_something_new_for_ever_gives_the_frame_back() {
        Hydra.Heads = 0;
        new SceneObject("head").Add<Hydra>().SceneObject.Destroy();
        App.RunFrames(1);
        // One frame ends many heads but gives up before the chain is through; later frames do the
        // rest.
        Assert.InRange(Hydra.Heads, 100, 999);
        App.RunFrames(10);
        Assert.Equal((1000, 0), (Hydra.Heads, Scene.Active.RootCount));
    }

    [Fact]
    public void Many_changes_of_parent_leave_the_size_as_it_is() {
        Transform a = new SceneObject("a").Transform, b = new SceneObject("b").Transform, moving = new SceneObject("moving").Transform;
        (a.Rotation, b.Rotation) = (System.Numerics.Quaternion.Euler(10, 20, 30), System.Numerics.Quaternion.Euler(-33, 71, 5));
        (a.LocalScale, b.LocalScale) = (new(3), new(0.7f));
        // Each step computes a new local scale under differently turned and scaled parents, so
        // rounding errors could add up; the result must be exactly one. The last step, 19999,
        // leaves the object below b, hence the extra move to the root.
        for (int i = 0; i < 20_000; i++) moving.SetParent((i % 3) switch { 0 => a, 1 => b, _ => null });
        moving.SetParent(null);
        Assert.Equal(System.Numerics.Vector3.One, moving.LocalScale);
    }

    [Fact]
    public void A_tree_that_is_too_deep_is_refused_from_both_ends() {
        Transform top = new SceneObject("top").Transform, end = top;
        for (int i = 1; i < 1000; i++) end = new SceneObject("", end).Transform;
        _ = end.Position;
        // The chain has 1000 levels, the most allowed. Another at the bottom or above the top
        // would make 1001, and a copy put below another object counts likewise.
        Assert.Throws<InvalidOperationException>(() => new SceneObject("", end));
        var above = new SceneObject("above").Transform;
        Assert.Throws<InvalidOperationException>(() => top.SetParent(above));
        Assert.Throws<InvalidOperationException>(() => top.SceneObject.Copy(above));
        end.SetParent(null);
        top.SetParent(above);                           // one less by now
        Assert.Same(above, top.Parent);
    }

    [Fact]
    public void Searches_go_in_tree_order_and_pass_inactive_ones() {
        var root = Tree();
        var inner = new SceneObject("d", root.Transform.Child(0));
        inner.Add<Teller>();
        // c is found although its Teller is disabled; only inactive objects are passed over.
        Assert.Equal(["a", "b", "d", "c"], root.GetAllBelow<Teller>().Select(t => t.Name));
        root.Transform.Child(0).SceneObject.Active = false;
        Assert.Equal(["a", "c"], root.GetAllBelow<Teller>().Select(t => t.Name));
        Assert.Equal(4, Scene.FindAll<Teller>(includeInactive: true).Count);
        Assert.Same(inner, Scene.FindObject("a/b/d", includeInactive: true));
        Assert.Null(Scene.FindObject("a/b/d"));
        Assert.Equal(["d", "b", "a"], inner.GetAllAbove<Teller>(true).Select(t => t.Name));
    }

    [Fact]
    public void Root_objects_keep_their_order_while_others_leave() {
        var all = Enumerable.Range(0, 50).Select(i => new SceneObject("r" + i)).ToList();
        foreach (var o in all.Where((_, i) => i % 3 != 0)) o.DestroyNow();
        var left = Enumerable.Range(0, Scene.Active.RootCount).Select(i => Scene.Active.Root(i).Name);
        Assert.Equal(all.Where((_, i) => i % 3 == 0).Select(o => o.Name), left);
        all[48].Transform.SiblingIndex = 0;
        Assert.Same(all[48], Scene.Active.Root(0));
    }

    [Fact]
    public void Children_keep_their_order_however_they_come_go_and_move() {
        var random = new Random(1);
        var parents = new[] { new SceneObject("a").Transform, new SceneObject("b").Transform };
        var expected = new[] { new List<Transform>(), [] };
        for (int i = 0; i < 200; i++) expected[0].Add(new SceneObject($"{i}", parents[0]).Transform);
        for (int step = 0; step < 20_000; step++) {
            int from = random.Next(2);
            // Steps 0 to 499 take only from a and 500 to 999 only from b; the next thousand choose
            // at random, then it starts again.
            if (step / 500 % 4 is 0 or 1) from = step / 500 % 4;                // now and then nearly all go over
            if (expected[from].Count == 0) continue;
            int at = random.Next(4) == 0 ? 0 : random.Next(expected[from].Count);
            var child = expected[from][at];
            expected[from].RemoveAt(at);
            if (random.Next(20) == 0) {
                // Counted without the child, as it has just been taken out; the upper end puts it
                // last.
                int to = random.Next(expected[from].Count + 1);
                expected[from].Insert(to, child);
                child.SiblingIndex = to;
            } else {
                expected[1 - from].Add(child);
                child.SetParent(parents[1 - from], keepWorldPose: false);
            }
            if (random.Next(30) != 0) continue;
            for (int p = 0; p < 2; p++) Assert.Equal(expected[p], Enumerable.Range(0, parents[p].ChildCount).Select(parents[p].Child));
            // For an empty parent both sides are -1. Reading the index only in half of the checks
            // lets changes pile up without a read in between.
            if (random.Next(2) == 0) Assert.Equal(expected[1 - from].Count - 1, expected[1 - from].LastOrDefault()?.SiblingIndex ?? -1);
        }
    }
}
