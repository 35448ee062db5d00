/*
 * Works out where a word is, how large and in which colour at an age, from raw pointers to keys.
 * That memory must outlive the jobs that call Apply.
 */
using System.Numerics;
using Engine.Maths;

namespace Client.Hud;

/// <summary>A <see cref="MotionPath"/> as jobs read it.</summary>
unsafe struct MotionState {
    public struct Keys {
        public CurveKey* First;
        public int Count;
        public CurveWrap Before, After;
        public readonly float At(float time) => Curve.At(new(First, Count), time, Before, After);
    }

    public Keys X, Y, Scale;
    public GradientKey* Colours;
    public int ColourCount;
    public float TimePer, Speed, ScaleSize;
    public Vector2 Offset;

    /// <summary>What a word is like at an age.</summary>
    public readonly void Apply(Vector2 direction, ref Vector2 pathOffset, ref float scale, ref Colour colour, float age) {
        float time = TimePer * age;
        // The drift grows with the age itself, the curve follows the scaled time. Only X drifts;
        // direction.Y isn't read.
        pathOffset.X = direction.X * Speed * MotionPath.UI_Rate * age + (X.At(time) + Offset.X) * MotionPath.UI_Rate;
        pathOffset.Y = (Y.At(time) + Offset.Y) * MotionPath.UI_Rate;
        scale = Scale.At(time) * ScaleSize;
        colour = Gradient.At(new(Colours, ColourCount), time);
    }
}
