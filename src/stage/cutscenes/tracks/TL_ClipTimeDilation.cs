using Engine;
using Engine.Maths;
using Engine.Motion;

namespace Client.Stage;

/// <summary>Time runs slower or faster, from one speed to another. The span of the curve's times and values is stretched over both.</summary>
[Stored]
public sealed partial class TL_ClipTimeDilation : TimelineClip {
    public float originalTimeScale = 1, targetTimeScale = 1;
    /// <summary>None: evenly.</summary>
    public Curve? timeScaleCurve;

    protected override TimelineBehaviour CreateBehaviour(TimelineDirector director) => new TL_BehaviourTimeDilation(this);
}

sealed class TL_BehaviourTimeDilation(TL_ClipTimeDilation clip) : TimelineBehaviour {
    const float Slowest = 0.01f;                        // at 0 the cutscene would stand still too

    // Of all cutscenes together: the first finds the usual speed, and the last gives it back.
    static int playing;
    static float before = 1;

    readonly List<CurveKey> keys = clip.timeScaleCurve?.Keys ?? [];

    protected override void OnPlay() {
        if (playing++ == 0) before = Time.Scale;
        Set(clip.originalTimeScale);
    }

    protected override void OnFrame(float delta, EngineObject? target) {
        double share = Duration > 0 ? Math.Clamp(LocalTime / Duration, 0, 1) : 0;
        float from = clip.originalTimeScale, way = clip.targetTimeScale - from;
        float first = 0, length = 0, lowest = 0, height = 0;
        if (keys.Count > 0) {
            (first, lowest) = (keys.Min(static k => k.Time), keys.Min(static k => k.Value));
            (length, height) = (keys.Max(static k => k.Time) - first, keys.Max(static k => k.Value) - lowest);
        }
        Set(length == 0 || height == 0 ? from + way * (float)share : from + (clip.timeScaleCurve!.At(first + (float)share * length) - lowest) * way / height);
    }

    protected override void OnPause() { if (--playing == 0) Time.Scale = before; }

    static void Set(float speed) => Time.Scale = Math.Max(speed, Slowest);
}
