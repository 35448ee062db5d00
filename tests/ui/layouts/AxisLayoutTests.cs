/*
 * Checks where two layouts, one for rows and columns and one for circles, put their children. Fill
 * puts numbered plates under a layout, a test changes its properties, and PlacesIn runs one frame
 * and then reads the rounded local positions in child order. The assertions build on the
 * properties set before them, so the order of the steps matters.
 */
using Client.UI;
using Engine;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;

namespace Client.Tests;

/// <summary>Rows, columns and circles of our own.</summary>
public sealed class AxisLayoutTests : EngineTest {
    readonly Canvas screen;

    public AxisLayoutTests() => screen = Mouse.NewCanvas();

    static void Fill(Transform parent, int count) { for (int i = 0; i < count; i++) Mouse.Plate(parent, 0, 0, 100, 40, $"{i}"); }

    static string PlacesIn(Component layout) {
        App.RunFrames(1);
        static float Whole(float at) => MathF.Round(at) + 0f;           // no -0
        return string.Join("  ", Enumerable.Range(0, layout.Transform.ChildCount).Select(i => layout.Transform.Child(i).LocalPosition)
            .Select(static at => $"{Whole(at.X)} {Whole(at.Y)}"));
    }

    [Fact]
    public void Children_stand_one_after_the_other_and_follow_every_change() {
        var row = Mouse.Plate(screen.Transform, 400, 300, 400, 60).SceneObject.Add<UIAxisLayout>();
        (row.Spacing, row.SpacingHeadAndTail) = (10, 1);
        Fill(row.Transform, 3);
        // The row is 400 wide with its left edge at -200: 10 of space at the head and half a plate
        // make -140, and the next centres follow 100 + 10 apart.
        Assert.Equal("-140 0  -30 0  80 0", PlacesIn(row));
        row.ReverseArrangement = true;
        Assert.Equal("80 0  -30 0  -140 0", PlacesIn(row));
        (row.ReverseArrangement, row.SpacingHeadAndTail, row.ChildForceExpand) = (false, 0, true);
        // Without head and tail the plates leave 100 of the 400 free, which the two gaps share:
        // centres are 100 + 50 apart.
        Assert.Equal("-150 0  0 0  150 0", PlacesIn(row));
        (row.ChildForceExpand, row.IsHorizontal) = (false, false);
        Assert.Equal("-150 50  -150 0  -150 -50", PlacesIn(row));
        (row.ChildAlignment, row.AutoSizeMainAxis, row.AutoSizeSubAxis) = (Align.MiddleCentre, true, true);
        Assert.Equal("0 50  0 0  0 -50", PlacesIn(row));
        // Three heights of 40 and two gaps of 10 make 140.
        Assert.Equal(new(100, 140), ((UIRect)row.Transform).Size);
        row.AddIgnoreChild((UIRect)row.Transform.Child(1));
        // The ignored child keeps its place at 0, and the other two close up to 40 + 10 apart, 25
        // to either side of it.
        Assert.Equal("0 25  0 0  0 -25", PlacesIn(row));
    }

    [Fact]
    public void Children_stand_round_a_circle() {
        var circle = Mouse.Plate(screen.Transform, 400, 300, 300, 300).SceneObject.Add<ArcLayout>();
        (circle.m_fRadius, circle.m_bEquallySpaced, circle.m_bCenterSymmetry) = (100, true, true);
        Fill(circle.Transform, 4);
        // Four children stand 90 degrees apart, halfway between the axes: 100 * sin 45° rounds to
        // 71. They run clockwise from the upper left.
        Assert.Equal("-71 71  71 71  71 -71  -71 -71", PlacesIn(circle));
        var finger = new PointerEvent { Position = new(300, 300) };
        circle.OnBeginDrag(finger);
        finger.Position = new(400, 400);                // from the left to the top
        circle.OnDrag(finger);
        // A quarter turn clockwise brings each child to where the next one stood.
        Assert.Equal("71 71  71 -71  -71 -71  -71 71", PlacesIn(circle));
        circle.SceneObject.Active = false;
        circle.SceneObject.Active = true;
        // Switching the object off and on has dropped the turn.
        Assert.StartsWith("-71 71", PlacesIn(circle));
    }
}
