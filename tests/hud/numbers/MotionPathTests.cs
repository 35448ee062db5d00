/*
 * Checks how a motion path turns the seconds a word has lived into its offset, scale and colour,
 * and that the random start of a word stays within its bounds.
 */
using System.Numerics;
using Client.Hud;
using Engine.Maths;
using Engine.Tests;

namespace Hud.Tests;

public sealed class MotionPathTests : EngineTest {
    [Fact]
    public void A_word_rises_drifts_and_fades_over_its_life() {
        var path = new MotionPath {
            _lifeTime = 2, _yCurve = Curve.Line(0, 0, 0.5f, 1),
            _colorGradient = new(new GradientKey(0, Colour.White), new GradientKey(1, Colour.Clear))
        };
        Assert.Equal(0.25f, path.LifeTimePer);
        var (offset, scale, colour) = (Vector2.Zero, 0f, Colour.Black);
        Assert.True(path.ApplyState(new(-0.5f, 0.8f), ref offset, ref scale, ref colour, 1));
        // At 1 second and 0.25 a second the gradient stands a quarter of the way from white to
        // clear, which leaves 0.75 in all four channels.
        Assert.Equal((new Vector2(-150, -50), 0.75f, new Colour(0.75f, 0.75f, 0.75f, 0.75f)), (offset, scale, colour));
        Assert.True(path.ApplyState(default, ref offset, ref scale, ref colour, 2));
        Assert.Equal(default, offset);
        Assert.False(path.ApplyState(default, ref offset, ref scale, ref colour, 2.01f));
        Assert.Equal(0.25f, new MotionPath { _lifeTime = 4, _yCurve = new() }.LifeTimePer);
    }

    [Fact]
    public void A_life_of_nothing_is_told() {
        // A life of zero seconds can't be divided by: the answer is 1, and a message tells of it.
        Assert.Equal(1, new MotionPath { _lifeTime = 0 }.LifeTimePer);
        Assert.Equal("_lifeTime:0", TakeError());
    }

    [Fact]
    public void Words_begin_within_their_bounds() {
        var path = new MotionPath { _randomOffset = new(10, 0) };
        // One draw could land inside by chance, hence a hundred.
        for (int i = 0; i < 100; i++) Assert.True(path.GetRandOffset() is { X: >= -10 and <= 10, Y: 0, Z: 0 });
        Assert.Equal(default, new MotionPath().GetRandOffset());
    }
}
