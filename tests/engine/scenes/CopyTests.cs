/*
 * Checks that copies of object trees carry stored values, redirect references within the tree and
 * run callbacks at the right moment, also for nested copies, templates and copies that are reused.
 * Diary records each of its callbacks with the title it has at that moment in a static list, which
 * the test class clears before each test. The tests build a source tree, clear the list again
 * where building it wrote lines, copy, and compare lines, values and references.
 */
using Engine.Assets;
using Engine.Scenes;

namespace Engine.Tests;

public sealed class CopyTests : EngineTest {
    /// <summary>
    /// The title is read when the callback runs, so a line such as "created a" from a copy proves
    /// that stored values are in place before OnCreated.
    /// </summary>
    public sealed class Diary : Component {
        [Stored] public string Title = "";
        [Stored] public Diary? Next;
        public static readonly List<string> Lines = [];
        protected override void OnCreated() => Lines.Add($"created {Title}");
        protected override void OnEnabled() => Lines.Add($"enabled {Title}");
        protected override void OnDestroyed() => Lines.Add($"destroyed {Title}");
    }
    public sealed class OtherTransform : Transform { [Stored] public int Value; }

    public CopyTests() => Diary.Lines.Clear();

    [Fact]
    public void A_copy_has_present_values_and_refers_to_itself() {
        var outside = new SceneObject("outside").Add<Diary>();
        var source = new SceneObject("source");
        // Inactive before anything is added, so the source's own components run no callbacks. The
        // copy takes over this state and stays silent until it is activated.
        source.Active = false;
        var a = source.Add<Diary>();
        var child = new SceneObject("child", source.Transform) { Layer = 3 };
        // This takes the place of the child's transform, so it comes before the position is set;
        // the copy must keep the derived type along with its value.
        child.Add<OtherTransform>().Value = 8;
        child.Transform.LocalPosition = new(1, 2, 3);
        var b = child.Add<Diary>();
        (a.Title, b.Title, a.Next, b.Next) = ("a", "b", b, outside);
        var parent = new SceneObject("parent");
        Diary.Lines.Clear();

        var copy = source.Copy(parent.Transform);
        Assert.Equal(("source(Clone)", false, parent.Transform), (copy.Name, copy.Active, copy.Transform.Parent));
        Assert.Empty(Diary.Lines);
        var inner = copy.Transform.Find("child")!;
        Assert.Equal((8, 3, new System.Numerics.Vector3(1, 2, 3)), (((OtherTransform)inner).Value, inner.SceneObject.Layer, inner.LocalPosition));
        // a pointed to b inside the tree, so its copy points to the copied b. b pointed outside,
        // so its copy shares that target.
        Assert.Equal((inner.SceneObject.Get<Diary>(), outside), (copy.Get<Diary>()!.Next, inner.SceneObject.Get<Diary>()!.Next));

        copy.Active = true;
        Assert.Equal(["created a", "created b", "enabled a", "enabled b"], Diary.Lines);
        Diary.Lines.Clear();
        // The source of this copy is active by now, so only startInactive keeps the callbacks
        // back.
        var second = copy.Copy(startInactive: true);
        Assert.Equal((Scene.Active, false), (second.Scene, second.ActiveInTree));
        Assert.Empty(Diary.Lines);
        copy.Copy();
        Assert.Equal(["created a", "created b", "enabled a", "enabled b"], Diary.Lines);
    }

    public sealed class Nosy : Component {
        public static SceneObject? Other;
        /// <summary>
        /// Starts a second copy while the first is still being filled. Other is cleared before the
        /// call, because the inner copy sets Number too and would otherwise start another one
        /// without end.
        /// </summary>
        [Stored] public int Number { get; set { field = value; var other = Other; Other = null; other?.Copy(); } }
    }

    [Fact]
    public void A_copy_may_be_made_while_another_one_is() {
        var source = new SceneObject("source");
        source.Add<Nosy>().Number = 4;
        var (a, b) = (source.Add<Diary>(), new SceneObject("child", source.Transform).Add<Diary>());
        (a.Title, a.Next, b.Title, b.Next) = ("a", b, "b", a);
        Nosy.Other = source;
        source.Copy();
        // The source, the outer copy and the one its setter made. In each, the two diaries must
        // point to each other and not into another tree.
        Assert.Equal(3, Scene.Active.RootCount);
        for (int i = 0; i < 3; i++) {
            var root = Scene.Active.Root(i);
            var (first, second) = (root.Get<Diary>()!, root.Transform.Child(0).SceneObject.Get<Diary>()!);
            Assert.Equal(("a", second, "b", first, 4), (first.Title, first.Next, second.Title, second.Next, root.Get<Nosy>()!.Number));
        }
    }

    [Fact]
    public void A_template_gets_no_callbacks_and_its_instances_do() {
        var template = Asset.Parse<ObjectTemplate>("""
            { "name": "Door", "components": [ { "type": "Diary", "title": "door" } ], "children": [ { "name": "Handle", "components": [ { "type": "Diary", "title": "handle" } ] } ] }
            """);
        App.RunFrames(2);
        Assert.Empty(Diary.Lines);
        Assert.Null(template.Root.Scene);
        Assert.Null(Scene.FindObject("Handle"));
        Assert.Equal("Handle", template.Root.Transform.Find("Handle")!.Name);
        var made = template.Instantiate();
        Assert.Equal(("Door(Clone)", Scene.Active), (made.Name, made.Scene));
        Assert.Equal(["created door", "created handle", "enabled door", "enabled handle"], Diary.Lines);
        template.DestroyNow();
        Assert.True(made.Transform.Find("Handle").Alive());
        Assert.False(template.Root.Alive());
    }

    public sealed class Waker : Component {
        [Stored] public string Word = "", Own = "", Shown = "";
        /// <summary>
        /// What happens here belongs to the state that Renew restores; what OnEnabled or a user
        /// sets later does not.
        /// </summary>
        protected override void OnCreated() { Own = "awake"; SceneObject.Add<Diary>().Title = "own"; }
        protected override void OnEnabled() => Shown = "shown";
    }

    [Fact]
    public void What_a_copy_makes_of_itself_stays_also_when_its_first_user_wakes_it() {
        var source = new SceneObject("source") { Active = false };
        new SceneObject("part", source.Transform).Add<Waker>();
        Assert.True(source.CopyForReuse().Active);
        var copy = source.CopyForReuse(startInactive: true);
        var waker = copy.GetBelow<Waker>(includeInactive: true)!;
        waker.Word = "mine";
        copy.Active = true;
        var diary = waker.SceneObject.Get<Diary>()!;
        diary.Title = "mine";
        copy.Renew();
        Assert.Equal(("", "awake", "", "own"), (waker.Word, waker.Own, waker.Shown, diary.Title));
        Assert.True(diary.Alive());
    }

    [Fact]
    public void What_was_added_to_a_copy_goes_when_it_is_given_back() {
        var source = new SceneObject("source");
        new SceneObject("part", source.Transform);
        var (copy, other) = (source.CopyForReuse(), source.CopyForReuse());
        var part = copy.Transform.Child(0);
        var added = new SceneObject("mine", copy.Transform);
        // An original part now hangs below an added object, so it has to be moved back before that
        // object is destroyed.
        part.SetParent(added.Transform);
        var light = part.SceneObject.Add<Diary>();
        other.Transform.SetParent(part);                // somebody else gives that back
        copy.DropAdded();
        App.RunFrames(1);
        Assert.Equal((copy.Transform, 1, false, false, part), (part.Parent, copy.Transform.ChildCount, added.Alive(), light.Alive(), other.Transform.Parent));
        // DropAdded left the other reusable copy below part; Renew clears it away as well.
        copy.Renew();
        Assert.Equal((0, false, true), (part.ChildCount, other.Alive(), copy.CanRenew));
    }
}
