using System.Numerics;
using Engine;
using Engine.Maths;

namespace Client.Hud;

/// <summary>How a word moves, grows and fades. A unit of its curves is 100 units of the canvas.</summary>
[Stored]
public sealed unsafe partial class MotionPath {
    public const float UI_Rate = 100;

    [Stored("lifeTime")] internal float _lifeTime = 3;
    float __lifeTimeSqr;
    /// <summary>Goes with what it was made over.</summary>
    public bool isFollowEntity = true;
    /// <summary>Drifts this way, not away from whoever caused it.</summary>
    public bool isFixedDir;
    public Vector2 fixedDir;
    [Stored("randomOffset")] internal Vector2 _randomOffset;
    [Stored("speed")] internal float _speed = 3;
    [Stored("scaleSize")] internal float _scaleSize = 1;
    [Stored("xCurve")] internal Curve _xCurve = Curve.Line(0, 0, 1, 0);
    [Stored("yCurve")] internal Curve _yCurve = Curve.EaseInOut(0, 0, 1, 1);
    [Stored("yOffset")] internal float _yOffset = -1;
    [Stored("xOffset")] internal float _xOffset;
    /// <summary>The slope of the line that its letters stand on, in degrees.</summary>
    public float rotationAngle;
    /// <summary>More room between letters.</summary>
    public int letterInterval;
    [Stored("scaleCurve")] internal Curve _scaleCurve = Curve.Line(0, 1, 1, 0);
    [Stored("colorGradient")] internal Gradient _colorGradient = new();
    MotionState[]? state;                               // pinned: jobs point at it, and at the keys
    CurveKey[]? keys;
    GradientKey[]? colours;

    /// <summary>Curve time for each second of age.</summary>
    public float LifeTimePer {
        get {
            if (__lifeTimeSqr > 0) return __lifeTimeSqr;
            float end = _yCurve.Keys is [.., var last] ? Math.Min(last.Time, 1) : 1;
            if (_lifeTime > 0) end /= _lifeTime; else MDebug.singleton.AddErrorLogF("_lifeTime:{0}", _lifeTime);
            return __lifeTimeSqr = end;
        }
    }

    /// <summary>Where a word begins, so that several at once don't cover each other.</summary>
    public Vector3 GetRandOffset() => _randomOffset.LengthSquared() < 1e-10f ? default
        : new(RandomSource.Shared.Range(-_randomOffset.X, _randomOffset.X), RandomSource.Shared.Range(-_randomOffset.Y, _randomOffset.Y), 0);

    /// <summary>What a word is like at an age; false when it is over.</summary>
    public bool ApplyState(Vector2 originOffsetDir, ref Vector2 pathOffset, ref float scale, ref Colour color, float passTime) {
        if (passTime > _lifeTime) return false;
        State->Apply(originOffsetDir, ref pathOffset, ref scale, ref color, passTime);
        return true;
    }

    /// <summary>The same for jobs, for as long as this path is there.</summary>
    internal MotionState* State {
        get {
            if (state == null) Pin();
            fixed (MotionState* first = state) return first;
        }
    }

    void Pin() {
        state = GC.AllocateArray<MotionState>(1, pinned: true);
        keys = GC.AllocateArray<CurveKey>(_xCurve.Keys.Count + _yCurve.Keys.Count + _scaleCurve.Keys.Count, pinned: true);
        colours = GC.AllocateArray<GradientKey>(_colorGradient.Keys.Count, pinned: true);
        _colorGradient.Keys.CopyTo(colours);
        int used = 0;
        fixed (CurveKey* all = keys)
        fixed (GradientKey* first = colours)
            state[0] = new() {
                X = Put(_xCurve, all, ref used), Y = Put(_yCurve, all, ref used), Scale = Put(_scaleCurve, all, ref used),
                Colours = first, ColourCount = colours.Length,
                TimePer = LifeTimePer, Speed = _speed, ScaleSize = _scaleSize, Offset = new(_xOffset, _yOffset)
            };
    }

    MotionState.Keys Put(Curve curve, CurveKey* all, ref int used) {
        curve.Keys.CopyTo(keys!, used);
        used += curve.Keys.Count;
        return new() { First = all + used - curve.Keys.Count, Count = curve.Keys.Count, Before = curve.Before, After = curve.After };
    }
}
