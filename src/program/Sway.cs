using System.Numerics;
using Engine;
using Engine.Maths;
using Engine.Scenes;

namespace Client;

/// <summary>Lets a lantern swing in the wind, or a boat rock on the water. Each does it out of step with the others.</summary>
public sealed partial class Sway : Component {
    /// <summary>How far it turns to each side about X, Y and Z, in degrees.</summary>
    [Stored] public Vector3 Angles { get; set; } = new(2, 0, 5);
    /// <summary>How far it goes up and down.</summary>
    [Stored] public float Rise { get; set; }
    /// <summary>Seconds for one time to and fro.</summary>
    [Stored] public float Seconds { get; set; } = 3.2f;

    Vector3 place;
    Quaternion turn;
    float start;

    protected override void OnCreated() {
        (place, turn) = (Transform.LocalPosition, Transform.LocalRotation);
        start = place.X * 1.7f + place.Z * 0.9f;
    }

    protected override void OnUpdate() {
        float time = start + (float)(Time.Game % 3600) / Seconds * MathF.Tau;
        // Two waves of different length: a gust now and then.
        float wind = 0.65f + 0.35f * MathF.Sin(time * 0.23f);
        var angles = Angles * wind * new Vector3(MathF.Sin(time * 0.83f + 1), MathF.Sin(time * 0.41f), MathF.Sin(time));
        Transform.SetLocalPose(place + new Vector3(0, Rise * MathF.Sin(time * 0.9f + 2), 0), turn * Quaternion.Euler(angles.X, angles.Y, angles.Z));
    }
}
