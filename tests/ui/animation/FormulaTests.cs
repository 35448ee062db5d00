/*
 * Checks the arithmetic behind the animations: formulas over a list of values, ease curves, a
 * binder that turns a property of one element into a moment of another's animation, and the lookup
 * of members by name. Formulas, eases and lookups are called directly. The binder test needs
 * frames, because the binder reads its source while the app runs.
 */
using Client.UI;
using Engine;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;
using UIAnimation;
using Bind = UIAnimation.UIAnimationTriggerBinder.BindInfo;

namespace Client.Tests;

public sealed class FormulaTests : EngineTest {
    /// <summary>
    /// The value list holds a single 3, so x0 and x both give 3, while an index outside the list,
    /// even one too large for an int, gives 0 and still counts as success. Powers group from the
    /// right: 2^3^2 is 2^9, or 512. Reading stops at what it can't understand, so 3a+1 gives 3, and
    /// a missing closing bracket is forgiven.
    /// </summary>
    [Theory]
    [InlineData("x0", 3), InlineData("x", 3), InlineData("x1", 0), InlineData("x99999999999", 0), InlineData("2^3^2", 512), InlineData("-(1+2)*x0", -9), InlineData("7%4", 3), InlineData("1 + 2 * 3", 7)]
    [InlineData("(1+2", 3), InlineData("3a+1", 3), InlineData("1 + 2  ", 3), InlineData("", 0), InlineData(".5 * 4.", 2), InlineData("- -2", 2), InlineData("8 / 2 - 1", 3)]
    public void Formulas(string formula, float expected) => Assert.Equal((expected, true), (Bind.Evaluate(formula, [3], out bool success), success));

    [Fact]
    public void Formulas_that_lead_nowhere() {
        // A failure gives 0 with success false, not infinity or NaN. The million brackets must be
        // turned down before recursion gets that deep, because a stack overflow can't be caught in
        // .NET and would end the whole test run.
        foreach (string? formula in new[] { null, "1/0", "0/0", new string('(', 1_000_000) }) {
            Assert.Equal(0, Bind.Evaluate(formula, [], out bool success));
            Assert.False(success);
        }
    }

    [Fact]
    public void Eases_begin_and_end_where_they_should() {
        foreach (var type in Enum.GetValues<EaseType>()) {
            var ease = EaseManager.ToEaseFunction(type);
            Assert.Equal((0, 1), (MathF.Round(ease(0, 1, 0, 0), 3), MathF.Round(ease(1, 1, 0, 0), 3)));
            // One half is the other, turned round.
            if (type.ToString().StartsWith("InOut")) Assert.Equal(1, ease(0.3f, 1, 1.7f, 0.4f) + ease(0.7f, 1, 1.7f, 0.4f), 3);
        }
        // With the last two arguments at zero the values can be worked out by hand: InOutQuad at
        // 0.75 is 1 - 2 * 0.25², or 0.875, and OutCirc at 0.2 is the root of 1 - 0.8², or 0.6.
        // Numbers outside the enum fall back to linear.
        foreach (var (type, time, expected) in new[] {
            (EaseType.Linear, 0.25f, 0.25f), (EaseType.InQuad, 0.25f, 0.0625f),
            (EaseType.InOutQuad, 0.75f, 0.875f), (EaseType.InBack, 0.5f, 0.125f),
            (EaseType.OutBounce, 0.9f, 0.98807f),
            (EaseType.OutElastic, 0.5f, 1.015625f), (EaseType.InExpo, 0.5f, 0.03125f),
            (EaseType.OutCirc, 0.2f, 0.6f), ((EaseType)31, 0.4f, 0.4f), ((EaseType)(-1), 0.4f, 0.4f)
        }) Assert.Equal(expected, EaseManager.Evaluate(type, null, time, 1, 0, 0), 4);
    }

    [Fact]
    public void A_binding_shows_the_moment_that_belongs_to_a_value() {
        var canvas = new SceneObject("canvas").Add<Canvas>();
        UIRect source = new SceneObject("source", canvas.Transform).Add<UIRect>(), moved = new SceneObject("moved", canvas.Transform).Add<UIRect>();
        var mover = moved.SceneObject.Add<UIAnimatorMovement>();
        mover.TargetPosition = new(10, 0, 0);
        var common = moved.SceneObject.Add<UIAnimationCommonTrigger>();
        common.TriggerList.Add(new() {
            triggerType = CommonTriggerType.Custom1,
            uiTotalCommanderList = [new() { uiTotalCommander = moved.SceneObject.Add<UIAnimatorTotalCommander>() }]
        });
        var bind = new Bind {
            trigger = common, maxValue = 100, maxTime = 0.5f,
            properties = [new() { bindObj = source, propertyNames = ["anchoredPosition", "x"] }]
        };
        var binder = new SceneObject("binder", canvas.Transform).Add<UIAnimationTriggerBinder>();
        // The binding is added while the binder is off, so that enabling finds it and marks the
        // mover as driven.
        binder.Enabled = false;
        binder.bindInfos.Add(bind);
        binder.Enabled = true;
        Assert.True(mover.isDriven);

        // Sets the source value, gives the binder one frame to read it and returns where the moved
        // element then stands.
        float At(float value) {
            source.AnchoredPosition = new(value, 0);
            App.RunFrames(1);
            return moved.LocalPosition.X;
        }
        // The value 50 of 100 becomes 0.25 s of 0.5 s, which is half of the way to 10. Beyond the
        // maximum the end stays.
        Assert.Equal((5, 10, 10), (At(50), At(100), At(101)));
        bind.isAlwaysAnimate = true;
        // The curve falls from 1 to 0, so 25 of 100 becomes 0.75 of the time and 7.5 of the way.
        bind.curve = Curve.Line(0, 1, 1, 0);
        Assert.Equal(7.5f, At(25), 3);
        (bind.minValue, bind.curve) = (100, null);
        // Minimum and maximum are now both 100. The empty range must act as a step and not divide
        // by zero.
        Assert.Equal((0, 10), (At(99), At(101)));
        binder.Enabled = false;
        Assert.False(mover.isDriven);
        // With a live trigger 50 would give 0, as it lies below the range. That 10 remains shows
        // that a destroyed trigger is passed over.
        common.DestroyNow();
        binder.Enabled = true;
        Assert.Equal(10, At(50));
    }

    sealed class Odd : Component { public int Whole = 3; public string Text = "4"; public double Broad { get; } = 2.5; public Odd Self => this; }

    [Fact]
    public void Members_are_read_by_their_names() {
        var odd = new SceneObject("odd").Add<Odd>();
        odd.Transform.LocalPosition = new(1, 2, 3);
        (string, float)[] values = [
            ("whole", 3), ("text", 0), ("self.broad", 2.5f), ("Self.Self.Whole", 3), ("nothing.x", 0), ("transform.localPosition.y", 2)
        ];
        // Upper and lower case don't matter, and a path may lead through fields, properties and
        // other objects. A missing member gives 0, and so does a string, even one that reads as a
        // number.
        foreach (var (path, expected) in values)
            Assert.Equal(expected, ReflectionCache.GetPropertyValue(odd, path.Split('.')));
        Assert.Equal(2, ReflectionCache.GetPropertyValue(odd.Transform, ["localPosition", "y"]));
        Assert.Equal("Invalid arguments", Assert.Throws<ArgumentException>(() => ReflectionCache.GetPropertyValue(odd, [])).Message);
    }
}
