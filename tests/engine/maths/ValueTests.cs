/*
 * Checks the small value types: colours, rectangles, bounds, random numbers, curves and gradients.
 * Most tests build a value, change or sample it, and compare with numbers that can be worked out
 * by hand. They also settle what happens at the borders, such as empty curves, negative sizes,
 * swapped edges and times beyond the last key.
 */
using System.Numerics;
using Engine.Maths;

namespace Engine.Tests;

public class ValueTests {
    /// <summary>
    /// Short forms double each digit, and a fourth digit is alpha: #FF80 reads as FF, FF, 88, 00.
    /// The space in "# F8000" has to be refused explicitly, since .NET's usual hex parsing skips
    /// leading white space.
    /// </summary>
    [Theory]
    [InlineData("#FF8000", "#FF8000FF")]
    [InlineData("#ff800040", "#FF800040")]
    [InlineData("#F80", "#FF8800FF")]
    [InlineData("#F804", "#FF880044")]
    [InlineData("FF8000", null)]
    [InlineData("#FF80", "#FFFF8800")]
    [InlineData("#FF800", null)]
    [InlineData("#GG8000", null)]
    [InlineData("# F8000", null)]
    [InlineData(null, null)]
    public void Colours_read_from_text(string? text, string? expected) {
        Assert.Equal(expected != null, Colour.TryParse(text, out var colour));
        if (expected != null) Assert.Equal(expected, colour.ToHex());
    }

    [Fact]
    public void Colours_survive_bytes_and_gamma() {
        for (int i = 0; i < 256; i++) {
            Colour colour = new Colour32((byte)i, 0, 255, 7);
            Assert.Equal(new Colour32((byte)i, 0, 255, 7), (Colour32)colour);
            // Each byte must survive the way to linear and back, and alpha must not take part in
            // it.
            Assert.Equal(new Colour32((byte)i, 0, 255, 7), (Colour32)colour.Linear.Gamma);
        }
        // Out-of-range channels are clamped when turned into bytes, and NaN becomes 0.
        Assert.Equal(new Colour32(255, 0, 0), (Colour32)new Colour(7, -1, float.NaN));
    }

    [Fact]
    public void Moving_an_edge_keeps_the_other() {
        // The rectangle spans 1 to 11 and 2 to 22. Moving XMin to 3 keeps 11, so the width shrinks
        // to 8; moving YMax to 30 keeps 2, so the height is 28.
        var rect = new Rect(1, 2, 10, 20) { XMin = 3, YMax = 30 };
        Assert.Equal(new Rect(3, 2, 8, 28), rect);
        // A negative width reaches back from 10 to 6, and the edges are still reported in order.
        // The lower edge belongs to the cells, the upper one does not.
        var cells = new RectInt(10, 10, -4, 5);
        Assert.Equal((6, 10), (cells.XMin, cells.XMax));
        cells.XMin = 2;
        Assert.Equal((2, 10), (cells.XMin, cells.XMax));
        Assert.True(cells.Contains(new(2, 10)));
        Assert.False(cells.Contains(new(10, 10)));
    }

    [Fact]
    public void Bounds_grow_and_turn() {
        var bounds = new Bounds(Vector3.Zero, Vector3.One);
        bounds.Include(new Vector3(3, 0, 0));
        // X now runs from -1 to 3, so the centre is 1 and the half size 2. Grow(2) then adds 1 to
        // each half size.
        Assert.Equal(new Bounds(new(1, 0, 0), new(2, 1, 1)), bounds);
        bounds.Grow(2);
        Assert.Equal(new(3, 2, 2), bounds.Extents);
        var turned = bounds.Transformed(Matrix4.Pose(new(0, 5, 0), Quaternion.Euler(0, 0, 90), new(1, 2, 1)));
        // Scaling makes the extents (3, 4, 2) and the quarter turn swaps X and Y. The centre (1,
        // 0, 0) turns to (0, 1, 0) and moves up by 5.
        Assert.True(Calc.Same(turned.Extents, new(4, 3, 2)) && Calc.Same(turned.Centre, new(0, 6, 0)), turned.ToString());
    }

    [Fact]
    public void Random_numbers_keep_their_bounds_and_repeat() {
        var random = new RandomSource(7);
        var seen = new int[5];
        for (int i = 0; i < 5000; i++) seen[random.Range(-2, 3) + 2]++;
        // The upper limit is left out, so five values share 5000 draws, about 1000 each.
        Assert.All(seen, static count => Assert.InRange(count, 800, 1200));
        Assert.Equal(4, random.Range(4, 4));
        // The width of this range does not fit an int.
        Assert.InRange(random.Range(int.MinValue, int.MaxValue), int.MinValue, int.MaxValue - 1);
        for (int i = 0; i < 1000; i++) Assert.InRange(random.Range(-1f, 0.5f), -1f, 0.5f);

        ulong state = random.State;
        float first = random.Range(0f, 1f);
        random.State = state;
        Assert.Equal(first, random.Range(0f, 1f));
    }

    [Fact]
    public void Curves_follow_their_keys() {
        Assert.Equal(0, new Curve().At(3));
        var line = Curve.Line(0, 1, 2, 5);
        Assert.Equal((1f, 3f, 5f), (line.At(-1), line.At(1), line.At(9)));
        line.After = CurveWrap.Repeat;
        line.Before = CurveWrap.PingPong;
        Assert.Equal((2f, 2f), (line.At(4.5f), line.At(-0.5f)));
        var ease = Curve.EaseInOut(0, 0, 1, 1);
        Assert.Equal(0.5f, ease.At(0.5f), 5);
        Assert.InRange(ease.At(0.1f), 0.02f, 0.04f);

        // An infinite outgoing tangent holds the value until the next key.
        var step = new Curve(new CurveKey(1, 8), new CurveKey(0, 3, 0, float.PositiveInfinity));     // sorted by time
        Assert.Equal((3f, 8f), (step.At(0.99f), step.At(1)));

        // Weights of a third are what a curve without weights has; longer ones bend it.
        var plain = new Curve(new CurveKey(0, 0, 0, 2), new CurveKey(4, 1, -1, 0));
        var same = new Curve(new CurveKey(0, 0, 0, 2) { Weighted = 2 }, new CurveKey(4, 1, -1, 0) { Weighted = 1 });
        var bent = new Curve(new CurveKey(0, 0) { Weighted = 3, OutWeight = 1 }, new CurveKey(1, 1) { Weighted = 3, InWeight = 0 });
        for (float t = 0; t <= 4; t += 0.1f) Assert.Equal(plain.At(t), same.At(t), 4);
        // Without weights, this curve with level ends would be at 0.5 half way.
        Assert.True(bent.At(0.5f) < 0.2f);
        Assert.Equal(1, bent.At(1));
    }

    [Fact]
    public void Gradients_run_between_their_colours() {
        // Two keys at 0.5 make a hard edge: white is approached from the left, red holds from 0.5
        // on.
        var gradient = new Gradient(new(0, Colour.Black), new(0.5f, Colour.White), new(0.5f, new(1, 0, 0)), new(1, Colour.Clear));
        Assert.Equal(new Colour(0.5f, 0.5f, 0.5f), gradient.At(0.25f));
        Assert.Equal(new Colour(1, 0, 0), gradient.At(0.5f));
        Assert.Equal(Colour.Clear, gradient.At(2));
        Assert.Equal(Colour.White, new Gradient().At(0));
    }
}
