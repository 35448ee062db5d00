/*
 * Feeds tiny, huge and signed zero values in random combinations to the maths helpers and to a
 * parent and child transform. Exact results are not checked, only that numbers are finite and
 * rotations have unit length. Any draws from the full table, while Usual keeps to its tamer front
 * part, for arguments where huge values are not covered.
 */
using System.Numerics;
using Engine.Maths;
using Engine.Scenes;

namespace Engine.Tests;

/// <summary>The smallest and the largest numbers, in all places at once: what comes out is always a number, and a rotation a rotation.</summary>
public sealed class ExtremeTests : EngineTest {
    /// <summary>
    /// The order matters: Usual draws from the first 12 entries, up to 1e5. From 1e25 on, squaring
    /// a value overflows a float.
    /// </summary>
    static readonly float[] some = [0, -0f, 1e-45f, -1e-30f, 1e-20f, 1e-10f, 1e-6f, -1e-5f, 1, -1, 0.5f, 1e5f, -1e15f, 1e19f, 1e25f, 3e38f, -3e38f];
    readonly Random random = new(1);

    /// <summary>
    /// Half of the draws are the exact entry, the others are scaled down by a random factor below
    /// 1.
    /// </summary>
    float Any() => some[random.Next(some.Length)] * (random.Next(2) == 0 ? 1 : random.NextSingle());
    float Usual() => some[random.Next(12)] * (random.Next(2) == 0 ? 1 : random.NextSingle());
    Vector3 AnyVector() => new(Any(), Any(), Any());
    Vector3 UsualVector() => new(Usual(), Usual(), Usual());

    static void Number(string of, params ReadOnlySpan<float> values) { foreach (float v in values) Assert.True(float.IsFinite(v), $"{of} gives {v}"); }
    static void Number(string of, Vector3 v) => Number(of, v.X, v.Y, v.Z);
    /// <summary>
    /// A NaN length fails too, since its comparison is false.
    /// </summary>
    static void Rotation(string of, Quaternion q) => Assert.True(MathF.Abs(q.Length() - 1) < 1e-3f, $"{of} gives {q}");

    [Fact]
    public void Values_stay_numbers() {
        for (int i = 0; i < 20_000; i++) {
            var (a, b) = (AnyVector(), AnyVector());
            Rotation($"about {a}", Quaternion.About(a, Usual()));
            Rotation($"look {a} {b}", Quaternion.Look(a, b));
            Number($"normalized {a}", a.Normalized());
            Number($"angle {a} {b}", Calc.Angle(a, b));
            Number("euler", new Quaternion(Any(), Any(), Any(), Any()).ToEuler());
            Number("slerp", Calc.Slerp(UsualVector(), UsualVector(), Usual()));
            Number("noise", Calc.Noise(Usual(), Any()));
            float speed = Usual();
            // Arguments are evaluated from left to right, so the last one is the speed that Smooth
            // has just written.
            Number("smooth", Calc.Smooth(Usual(), Usual(), ref speed, Usual(), Usual()), speed);
            var wrap = (CurveWrap)(i % 3);
            // Key times come unsorted and may coincide; the curve has to cope with both.
            var curve = new Curve(new(Usual(), Usual(), Usual(), Usual()), new(Usual(), Usual(), Usual(), Usual()), new(Usual(), Usual())) {
                After = wrap, Before = wrap,
            };
            Number("curve", curve.At(Usual()));
        }
    }

    [Fact]
    public void Poses_stay_poses() {
        var parent = new SceneObject("parent").Transform;
        var child = new SceneObject("child", parent).Transform;
        // The parent is posed first, because the child's world position and angles are converted
        // through it. Its rotation is four raw numbers, not a unit quaternion.
        for (int i = 0; i < 20_000; i++) {
            (parent.LocalScale, parent.LocalPosition, parent.LocalRotation) = (UsualVector(), UsualVector(), new(Any(), Any(), Any(), Any()));
            (child.Position, child.EulerAngles, child.LocalScale) = (UsualVector(), UsualVector(), UsualVector());
            child.LookAt(UsualVector());
            string of = $"scale {parent.LocalScale} with {child.LocalScale}";
            Number(of, child.Position);
            Number(of, child.WorldScale);
            Number(of, child.ToLocal(UsualVector()));
            Rotation(of, child.Rotation);
            // Leaving the parent and coming back converts the pose to world space and into local
            // space again, through scales that may be zero or tiny.
            child.SetParent(null);
            child.SetParent(parent);
            Number(of, child.LocalPosition);
            Number(of, child.LocalScale);
            (child.LocalPosition, child.LocalScale) = (default, Vector3.One);
        }
    }
}
