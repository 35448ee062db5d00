/*
 * Samples a straight way by game time and passes each point to AutoSmoothPosition, which glides
 * there and calls TickPosition from its own Tick.
 */
using System.Numerics;
using Engine;
using Engine.Maths;

namespace Client.Stage;

/// <summary>Hands a component the next point of a straight way, twice in each smoothing time.</summary>
public sealed class WalkMode {
    Vector3 _startPos, _endPos;
    float _duration, _smoothTime, _updateTimer;
    double _startTime;

    /// <summary>It is on its way.</summary>
    public bool isValid { get; private set; }

    public void Start(Vector3 startPos, Vector3 endPos, float duration, float smoothTime) {
        (_startPos, _endPos, _duration, _smoothTime) = (startPos, endPos, duration, smoothTime);
        (_startTime, _updateTimer, isValid) = (Time.Game, 0, true);
    }

    public void Stop() => isValid = false;

    public void TickPosition(AutoSmoothPosition component) {
        if (!isValid || (_updateTimer -= Time.Delta) > 0) return;
        double passed = Time.Game - _startTime;
        // A duration of 0 is at its end at once, so the division below is never reached with it.
        bool isAtEnd = passed >= _duration;
        var sample = isAtEnd ? _endPos : Vector3.Lerp(_startPos, _endPos, Math.Max(0, (float)(passed / _duration)));
        // SetOnly, because Set would stop this walk at its first point.
        component.SetOnly(sample.X, sample.Y, sample.Z, _smoothTime);
        _updateTimer = _smoothTime * 0.5f;
        if (isAtEnd) Stop();
    }
}
