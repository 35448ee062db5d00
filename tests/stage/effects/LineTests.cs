/*
 * Checks which points a drawn line gets, by building the component on a bare object and reading
 * its points back. One test feeds corners and colour times to LineRenderer, the other lets
 * RD_BallisticLine fill its own renderer.
 */
using System.Numerics;
using Client.Stage;
using Engine.Effects;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;

namespace Stage.Tests.Effects;

public sealed class LineTests : EngineTest {
    /// <summary>
    /// A colour time is a share of the length: 0.5 on a line of 4 adds a point at 2. On a line of
    /// 0.3 it adds none, as it would lie only 0.15 from either end. A line without length has no
    /// points.
    /// </summary>
    [Theory]
    [InlineData("0,0 4,0", "0 1", "0,0 4,0")]
    [InlineData("0,0 4,0", "0 0.5 1", "0,0 2,0 4,0")]
    [InlineData("0,0 0.3,0", "0 0.5 1", "0,0 0.3,0")]
    [InlineData("0,0 2,0 4,0.01", "0 1", "0,0 2,0 4,0.01")]
    [InlineData("1,1 1,1", "0 1", "")]
    [InlineData("1,1", "0 1", "")]
    public void A_line_has_points_at_corners_and_where_colours_begin(string corners, string colours, string points) {
        static Vector3 Point(string[] p) => new(float.Parse(p[0]), float.Parse(p[1]), 0);
        static List<Vector3> Read(string text) =>
            [.. text.Split(' ', StringSplitOptions.RemoveEmptyEntries).Select(static p => Point(p.Split(',')))];
        var line = new SceneObject("Line").Add<LineRenderer>();
        line.Colours = new([.. colours.Split(' ').Select(static time => new GradientKey(float.Parse(time), Colour.White))]);
        line.CreateLine(Read(corners));
        Assert.Equal(Read(points), Enumerable.Range(0, line.PointCount).Select(line.GetPoint));
    }

    /// <summary>
    /// Twenty segments need 21 points, and 0 still gives both ends. At 45 degrees a target 10 away
    /// must lie lower than 10, so a height of 20 can't be reached.
    /// </summary>
    [Theory]
    [InlineData(10, 0, 45, 20, 21)]
    [InlineData(10, 0, 45, 0, 2)]
    [InlineData(0, 5, 45, 20, 0)]                       // straight above
    [InlineData(10, 20, 45, 20, 0)]                     // too high for this angle
    public void A_throw_ends_where_it_is_aimed_or_has_no_line(float x, float y, float angle, int segments, int points) {
        var throwing = new SceneObject("Throw").Add<LineRenderer>().SceneObject.Add<RD_BallisticLine>();
        (throwing.m_kStartTrans, throwing.m_kEndTrans) = (new SceneObject("From").Transform, new SceneObject("To").Transform);
        (throwing.m_kEndTrans.Position, throwing.m_fLaunchAngle, throwing.m_fSplitNum) = (new(x, y, 0), angle, segments);
        throwing.UpdateMesh();
        Assert.Equal(points, throwing.m_kLineRenderer!.PointCount);
        if (points > 0) Assert.True(Vector3.Distance(new(x, y, 0), throwing.m_kLineRenderer.GetPoint(points - 1)) < 0.01f);
    }
}
