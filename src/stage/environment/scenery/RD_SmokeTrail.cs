using System.Numerics;
using Engine;
using Engine.Effects;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Smoke that rises and drifts, drawn by the line on its object: a chain of points, the newest at the object.</summary>
public sealed partial class RD_SmokeTrail : Component, IRenewed {
    const int Spare = 10;

    /// <summary>How many points, and the seconds between two of them.</summary>
    [Stored] public int numberOfPoints = 15;
    [Stored] public float updateSpeed = 0.15f;
    /// <summary>Metres a second: up, and to all sides.</summary>
    [Stored] public float riseSpeed = 2, spread = 1;
    /// <summary>More of the way, as the object is turned.</summary>
    [Stored] public Vector3 directionOffset;
    /// <summary>How much neighbours go the same way, and how round the line is.</summary>
    [Stored] public float directionSmooth = 1;
    /// <summary>Points that are put in between.</summary>
    [Stored] public int smoothSubdivisions = 2;

    LineRenderer? _line;
    Vector3[] _positions = [], _directions = [], _renderPositions = [];
    int _currentNumberOfPoints = 2;
    float _timeSinceUpdate;

    protected override void OnStart() {
        _line = SceneObject.Get<LineRenderer>();
        int most = Math.Max(2, numberOfPoints);
        _positions = new Vector3[most];
        _directions = new Vector3[most];
        _renderPositions = new Vector3[(most - 1) * (Math.Max(0, smoothSubdivisions) + 1) + 1 + Spare];
        for (int i = 0; i < _currentNumberOfPoints; i++) (_positions[i], _directions[i]) = (Transform.Position, RandomDirection());
        _line?.SetPoints(_positions, _currentNumberOfPoints);
    }

    void IRenewed.Renew() {
        _currentNumberOfPoints = 2;
        StartAgain();                                   // where its next user puts it
    }

    protected override void OnUpdate() {
        _timeSinceUpdate += Time.Delta;
        if (_timeSinceUpdate > updateSpeed) {
            _timeSinceUpdate -= updateSpeed;
            Emit();
        }
        Drift(Time.Delta);
        if (!_line.Alive()) return;
        if (directionSmooth > 0 && smoothSubdivisions > 0) _line.SetPoints(_renderPositions, Refine());
        else _line.SetPoints(_positions, _currentNumberOfPoints);
    }

    // The chain grows to its length; from then on its end goes.
    void Emit() {
        if (_currentNumberOfPoints < _positions.Length) _currentNumberOfPoints++;
        int count = _currentNumberOfPoints;
        Array.Copy(_positions, 0, _positions, 1, count - 1);
        Array.Copy(_directions, 0, _directions, 1, count - 1);
        _directions[0] = RandomDirection();
    }

    void Drift(float delta) {
        int count = _currentNumberOfPoints;
        if (directionSmooth > 0 && count > 2) {
            float share = Calc.Clamp(directionSmooth * delta * 10, 0, 1);
            for (int i = 1; i < count - 1; i++) _directions[i] += share * ((_directions[i - 1] + _directions[i + 1]) / 2 - _directions[i]);
        }
        _positions[0] = Transform.Position;
        for (int i = 1; i < count; i++) _positions[i] += _directions[i] * delta;
    }

    /// <summary>Gives the number of points of the finer line.</summary>
    int Refine() {
        int count = _currentNumberOfPoints, needed = (count - 1) * (smoothSubdivisions + 1) + 1, made = 0;
        if (_renderPositions.Length < needed) _renderPositions = new Vector3[needed + Spare];
        float round = Calc.Clamp(directionSmooth, 0, 1);
        _renderPositions[made++] = _positions[0];
        for (int k = 1; k < count; k++) {
            var (from, to) = (_positions[k - 1], _positions[k]);
            var (before, after) = (k == 1 ? from : _positions[k - 2], k == count - 1 ? to : _positions[k + 1]);
            for (int l = 1; l <= smoothSubdivisions; l++) {
                float u = l / (smoothSubdivisions + 1f);
                _renderPositions[made++] = Vector3.Lerp(Vector3.Lerp(from, to, u), Spline(before, from, to, after, u), round);
            }
            _renderPositions[made++] = to;
        }
        return made;
    }

    static Vector3 Spline(Vector3 p0, Vector3 p1, Vector3 p2, Vector3 p3, float u) =>
        0.5f * (2 * p1 + (p2 - p0) * u + (2 * p0 - 5 * p1 + 4 * p2 - p3) * (u * u) + (-p0 + 3 * p1 - 3 * p2 + p3) * (u * u * u));

    Vector3 RandomDirection() {
        var random = RandomSource.Shared;
        var way = new Vector3(random.Range(-1f, 1f), random.Range(0f, 1f), random.Range(-1f, 1f));
        return way.Normalized() * spread + new Vector3(0, riseSpeed, 0) + Transform.Rotation.Turn(directionOffset);
    }
}
