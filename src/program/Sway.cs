using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Native;
using Engine.Scenes;

namespace Client;

/// <summary>Lets a lantern swing in the wind, or a boat rock on the water. Each does it out of step with the others.</summary>
public sealed unsafe partial class Sway : Component {
    /// <summary>How far it turns to each side about X, Y and Z, in degrees.</summary>
    [Stored] public Vector3 Angles { get; set; } = new(2, 0, 5);
    /// <summary>How far it goes up and down.</summary>
    [Stored] public float Rise { get; set; }
    /// <summary>Seconds for one time to and fro.</summary>
    [Stored] public float Seconds { get; set; } = 3.2f;

    Vector3 place;
    Quaternion turn;
    float start;
    int swung;                                          // in this frame
    Renderer? watched;                                  // of something that hangs alone: it rests while no view sees it
    NativeArray<int> sight;                             // the last frame in which one did

    protected override void OnCreated() {
        (place, turn) = (Transform.LocalPosition, Transform.LocalRotation);
        start = place.X * 1.7f + place.Z * 0.9f;
    }

    protected override void OnEnabled() {
        if (Transform.ChildCount > 0 || SceneObject.Get<Renderer>() is not { SeenAt: null } renderer) return;
        sight = new(1);
        sight[0] = Time.Frame;
        (watched = renderer).SeenAt = sight.Pointer;
        Camera.Revealing += CatchUp;
    }

    protected override void OnDisabled() {
        if (watched == null) return;
        Camera.Revealing -= CatchUp;
        if (watched.Alive()) watched.SeenAt = null;
        watched = null;
        sight.Dispose();
    }

    // What hangs on it may be seen where it isn't.
    protected override void OnChildrenChanged() => OnDisabled();

    // Before it is drawn.
    void CatchUp() { if (sight[0] == Time.Frame && swung != Time.Frame) Swing(); }

    protected override void OnUpdate() { if (watched == null || Rise != 0 || Time.Frame - sight[0] <= 1) Swing(); }

    void Swing() {
        swung = Time.Frame;
        float time = start + (float)(Time.Game % 3600) / Seconds * MathF.Tau;
        // Two waves of different length: a gust now and then.
        float wind = 0.65f + 0.35f * MathF.Sin(time * 0.23f);
        var angles = Angles * wind * new Vector3(MathF.Sin(time * 0.83f + 1), MathF.Sin(time * 0.41f), MathF.Sin(time));
        Transform.SetLocalPose(place + new Vector3(0, Rise * MathF.Sin(time * 0.9f + 2), 0), turn * Quaternion.Euler(angles.X, angles.Y, angles.Z));
    }
}
