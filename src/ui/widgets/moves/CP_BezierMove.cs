/*
 * Moves its object along a quadratic Bézier curve through time measured on the real clock, so the
 * place depends on the seconds passed and not on the number of frames.
 */
using System.Numerics;
using Engine;
using Engine.Maths;
using Engine.Scenes;

namespace Client.UI;

/// <summary>Takes its object along a curve, facing ahead.</summary>
public sealed partial class CP_BezierMove : Component, IRenewed {
    readonly Vector3[] p = new Vector3[3];
    float time;
    double nowCurrentTime;
    Action? callback;

    void IRenewed.Renew() {
        (time, callback) = (0, null);
        StartAgain();
    }

    /// <summary>Begins at the first point. After the seconds the call comes in every frame.</summary>
    public void SetInfo(float moveTime, Vector3 p0, Vector3 p1, Vector3 p2, Action? _callback) {
        (time, p[0], p[1], p[2], nowCurrentTime, callback) = (moveTime, p0, p1, p2, Time.Real, _callback);
        Transform.Position = p0;
    }

    /// <summary>
    /// Restarts the clock, so time between SetInfo and the start isn't counted.
    /// </summary>
    protected override void OnStart() => nowCurrentTime = Time.Real;

    protected override void OnUpdate() {
        // A duration of 0 or less counts as already over.
        float t = time > 0 ? (float)((Time.Real - nowCurrentTime) / time) : 2;
        if (t > 1) { callback.Tell(this); return; }
        var at = (1 - t) * (1 - t) * p[0] + 2 * (1 - t) * t * p[1] + t * t * p[2];
        // Must come before the move, as it needs the old place; without movement the direction
        // stays.
        if ((at - Transform.Position).Normalized() is var ahead && ahead != default) Transform.Forward = ahead;
        Transform.Position = at;
    }
}
