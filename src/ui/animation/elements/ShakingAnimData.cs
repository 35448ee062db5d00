using System.Numerics;
using Engine;
using Engine.Maths;

namespace UIAnimation;

/// <summary>What kind of shake.</summary>
public enum ShakeStyle {
    /// <summary>Irregular.</summary>
    Perlin,
    /// <summary>Regular.</summary>
    Sine,
    /// <summary>Both.</summary>
    Mixed
}

/// <summary>How something shakes. Each track shakes in its own way.</summary>
[Stored] public sealed partial class ShakingAnimData {
    /// <summary>For a place, its turn and its scale.</summary>
    internal const int Tracks = 5;

    readonly Vector2?[] _seeds = new Vector2?[Tracks];
    readonly float?[] _sinePhases = new float?[Tracks];

    /// <summary>Seconds, and beats in a second.</summary>
    public float duration = 0.5f, frequency = 25;
    /// <summary>How strong it is on the way from 0 to 1.</summary>
    public Curve curve = Curve.EaseInOut(0, 1, 1, 0);
    public ShakeStyle style;
    /// <summary>A regular shake begins anywhere in its beat.</summary>
    public bool sineRandomPhase;
    /// <summary>How much of a mixed shake is regular.</summary>
    public float mixedWeight = 0.5f;
    public float perlinScale = 0.3f, sineScale = 0.70710677f;

    /// <summary>Another shake of the same kind.</summary>
    public void Play(int track) {
        _seeds[track] = new(Angle(), Angle());
        if (sineRandomPhase) _sinePhases[track] = Angle();
    }

    /// <summary>How far a track is out after some seconds.</summary>
    public float UpdateAnim(int track, float time) => curve.At(duration > 0 ? time / duration : 1) * style switch {
        ShakeStyle.Perlin => PerlinShake(track, time),
        ShakeStyle.Sine => SineShake(track, time),
        ShakeStyle.Mixed => MixedShake(track, time),
        _ => 0
    };

    public float PerlinShake(int track, float time) {
        var seed = _seeds[track] ??= new(Angle(), Angle());
        return (2 * Calc.Noise(frequency * time + seed.X, seed.Y) - 1) / perlinScale;
    }

    public float SineShake(int track, float time) =>
        MathF.Sin(frequency * time * MathF.PI + (sineRandomPhase ? _sinePhases[track] ??= Angle() : 0)) / sineScale;

    public float MixedShake(int track, float time) => SineShake(track, time) * mixedWeight + PerlinShake(track, time) * (1 - mixedWeight);

    static float Angle() => RandomSource.Shared.Range(0, MathF.Tau);
}
