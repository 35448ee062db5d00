/*
 * Checks how a UIRect gets its place and size from its parent through anchors, pivot and offsets,
 * and what a new parent, a copy or a turned rectangle does to them. The constructor gives each
 * test a fresh root rectangle and New hangs others below it. The expected numbers rest on what a
 * new rectangle starts with: 100 by 100, with pivot and anchors in the middle. Receiver components
 * write size changes into one static list, which has to be emptied before use.
 */
using System.Numerics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Engine.Tests;

public class RectTests : EngineTest {
    readonly UIRect parent;

    public RectTests() => parent = New("parent", null);

    static UIRect New(string name, UIRect? parent) => new SceneObject(name, parent).Add<UIRect>();

    [Fact]
    public void What_is_no_number_for_a_moment_does_no_harm() {
        var child = New("child", parent);
        // The anchor is the middle of the parent's right edge, 50 from its pivot, so the offset of
        // -10 puts the child at x 40.
        child.SetAnchors(new(1, 0.5f), new(1, 0.5f));
        child.AnchoredPosition = new(-10, 0);
        var place = child.LocalPosition;
        float zero = 0;
        // 0 / 0 gives NaN. Only the parent's size gets a good value again at the end, so a pivot,
        // offset or corner that had kept NaN or infinity would still show in the child.
        parent.Size = new(200 * zero / zero, 20);
        parent.Pivot = new(float.NaN, 0.5f);
        child.AnchoredPosition = new(1 / zero, 0);
        child.CornerMin = new(float.NaN);
        parent.Size = new(100, 100);
        Assert.Equal((place, new Vector2(100)), (child.LocalPosition, child.Size));
    }

    [Fact]
    public void A_rectangle_follows_its_anchors() {
        var child = New("child", parent);
        child.AnchoredPosition = new(10, 20);
        Assert.Equal(new Vector3(10, 20, 0), child.LocalPosition);

        // Stretched along the bottom edge, the child adds the parent's width to its own 100. Its
        // place is the middle of that edge plus the offset: 0 + 10 and -50 + 20.
        child.SetAnchors(Vector2.Zero, new(1, 0));
        Assert.Equal(new Vector2(10, 20), child.AnchoredPosition);
        Assert.Equal(new Vector2(200, 100), child.Size);
        Assert.Equal(new Vector3(10, -30, 0), child.LocalPosition);

        parent.Size = new(300, 200);
        Assert.Equal(new Vector2(400, 100), child.Size);
        Assert.Equal(new Vector3(10, -80, 0), child.LocalPosition);
        // The parent's origin is now its lower left corner, so the middle of the bottom edge lies
        // at (150, 0).
        parent.Pivot = Vector2.Zero;
        Assert.Equal(new Vector3(160, 20, 0), child.LocalPosition);

        // A border of 5 leaves 290 by 190 of 300 by 200. Area counts from the child's own pivot,
        // hence the negative halves.
        child.Fill(5);
        Assert.Equal(new Rect(-145, -95, 290, 190), child.Area);
        Assert.Equal((new Vector2(5), new Vector2(-5)), (child.CornerMin, child.CornerMax));
        // Moving one corner leaves the other in place: 300 - 5 - 15 = 280 and 200 - 5 - 25 = 170.
        child.CornerMax = new(-15, -25);
        Assert.Equal(new Vector2(5), child.CornerMin);
        Assert.Equal(new Vector2(280, 170), child.Size);
    }

    [Fact]
    public void Another_parent_keeps_what_was_asked_for() {
        var other = New("other", null);
        (other.Position, other.Pivot, other.Size) = (new(1000, 0, 0), Vector2.Zero, new(50, 50));
        var child = New("child", parent);
        child.SetAnchors(Vector2.Zero, Vector2.One);
        child.AnchoredPosition = new(3, 4);

        // The child keeps its 100 beyond the anchors, so it is 50 + 100 wide here, after 200 under
        // the first parent.
        child.SetParent(other, keepWorldPose: false);
        Assert.Equal((new Vector2(3, 4), new Vector2(150)), (child.AnchoredPosition, child.Size));
        // Without the flag the world pose stays: the middle of the other parent, (1025, 25), plus
        // the offset (3, 4).
        child.SetParent(parent);
        Assert.Equal(new Vector3(1028, 29, 0), child.Position);

        var copy = (UIRect)child.SceneObject.Copy(other).Transform;
        Assert.Equal((child.AnchoredPosition, child.AnchorMax, new Vector2(150)), (copy.AnchoredPosition, copy.AnchorMax, copy.Size));
    }

    [Fact]
    public void A_component_of_the_UI_makes_its_object_a_rectangle() {
        (parent.Size, parent.Pivot) = (new(200), Vector2.Zero);
        var o = new SceneObject("image", parent) { Active = false };
        o.Transform.LocalPosition = new(7, 8, 9);
        var below = New("below", (UIRect?)null);
        below.SetParent(o.Transform, false);
        below.SetAnchors(Vector2.One, Vector2.One);
        // Adding the group replaces the plain transform, so Transform is read anew. The old x and
        // y become the offset from the parent's middle, 100 + 7 and 100 + 8, and z stays.
        var rect = o.Add<UIGroup>().Transform as UIRect;
        Assert.NotNull(rect);
        Assert.Equal((new Vector2(7, 8), new Vector3(107, 108, 9)), (rect.AnchoredPosition, rect.LocalPosition));
        Assert.Equal(new Vector3(50, 50, 0), below.LocalPosition);
        rect.Size = new(10);
        // An object that already has a rectangle hands it back, with its size, instead of getting
        // a second one.
        Assert.Equal(new Vector2(10), ((UIRect)o.Add(typeof(UIRect))).Size);
    }

    sealed class Receiver : Component, ISizeReceiver {
        public static readonly List<string> Told = [];
        public void OnSizeChanged() => Told.Add($"{Name} {((UIRect)Transform).Size.X}");
    }

    [Fact]
    public void Sizes_are_there_before_anybody_is_told() {
        Receiver.Told.Clear();
        UIRect wide = New("wide", parent), fixedSize = New("fixed", parent), deep = New("deep", wide);
        wide.Fill();
        deep.Fill();
        // Receivers are added from the deepest up, so the order told below, parent first, cannot
        // come from the order of adding. The fixed one keeps its size and stays silent, as does
        // the second, equal assignment.
        foreach (var r in (UIRect[])[deep, fixedSize, wide, parent]) r.SceneObject.Add<Receiver>();
        parent.Size = new(500, 100);
        parent.Size = new(500, 100);
        Assert.Equal(["parent 500", "wide 500", "deep 500"], Receiver.Told);
    }

    /// <summary>
    /// The point (110, 140) is (10, 40) from the pivot; turned back by 90 degrees it is (40, -10),
    /// and halved by the scale (20, -5). The z scale of 0 must not spoil this. Likewise (199, 1)
    /// lands at (-49.5, -49.5), just inside, and (201, 1) at y -50.5, outside.
    /// </summary>
    [Fact]
    public void Points_of_the_screen_are_found_on_turned_and_flat_rectangles() {
        (parent.Position, parent.LocalEulerAngles, parent.LocalScale) = (new(100, 100, 0), new(0, 0, 90), new(2, 2, 0));
        Assert.True(Vector2.Distance(new(20, -5), parent.FromScreen(new(110, 140))!.Value) < 1e-3f);
        Assert.True(parent.Contains(new(199, 1)));
        Assert.False(parent.Contains(new(201, 1)));
        // Turned about y the rectangle is seen edge-on, so no single point of it lies under the
        // pointer.
        parent.LocalEulerAngles = new(0, 90, 0);
        Assert.Null(parent.FromScreen(new(100, 100)));
    }
}
