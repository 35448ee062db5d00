using Engine;
using Engine.Maths;

namespace UIAnimation;

/// <summary>The curve of one channel.</summary>
[Stored] public sealed partial class CurveWrapper {
    public Curve? Curve;
}

/// <summary>A curve as plain numbers, as older panels keep it.</summary>
[Stored] public sealed partial class RodavadEzovCurveChannel {
    const int HoldMode = 8, RepeatMode = 2, PingPongMode = 4;

    public RodavadEzovCurveKey[]? keyframes;
    public int preWrapMode, postWrapMode, serializationVersion;

    /// <summary>None when it is of a kind that nobody knows.</summary>
    internal Curve? Build() {
        if (serializationVersion is not (0 or 1) || keyframes == null) return null;
        return new([.. keyframes.Select(static key => key.Build())]) { Before = Wrap(preWrapMode), After = Wrap(postWrapMode) };
    }

    static CurveWrap Wrap(int mode) => mode switch { RepeatMode => CurveWrap.Repeat, PingPongMode => CurveWrap.PingPong, _ => CurveWrap.Hold };
}

/// <summary>A point of such a curve.</summary>
[Stored] public sealed partial class RodavadEzovCurveKey {
    public float time, value, inTangent, outTangent, inWeight, outWeight;
    public int weightedMode;

    internal CurveKey Build() => new(time, value, inTangent, outTangent) { InWeight = inWeight, OutWeight = outWeight, Weighted = weightedMode };
}

/// <summary>The eases of up to four channels, as older panels keep them.</summary>
[Stored] public sealed partial class RodavadEzovEaseChannels {
    public EaseType e0, e1, e2, e3;

    /// <summary>The first ones, as many as there is room for.</summary>
    internal EaseType[] First(EaseType[] into) {
        for (int i = 0; i < into.Length; i++) into[i] = i switch { 0 => e0, 1 => e1, 2 => e2, _ => e3 };
        return into;
    }
}
