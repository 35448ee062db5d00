using Engine.Collisions;
using Engine.Graphics;
using Engine.Scenes;

namespace Engine.Cameras;

/// <summary>A place to look from. The brain shows the enabled one with the highest priority, and among equals the one enabled last.</summary>
public sealed partial class VirtualCamera : Component {
    static readonly List<VirtualCamera> enabled = [];

    readonly List<CastHit> touched = [];
    int workedOut = -2;                                 // the frame

    /// <summary>The highest is shown.</summary>
    [Stored] public int Priority { get; set; }
    /// <summary>For the body.</summary>
    [Stored] public Transform? Follow { get; set; }
    /// <summary>For the aim.</summary>
    [Stored] public Transform? LookAt { get; set; }
    /// <summary>The angle that it sees from bottom to top, in degrees.</summary>
    [Stored] public float FieldOfView { get; set; } = 60;
    /// <summary>Nothing nearer is drawn.</summary>
    [Stored] public float Near { get; set; } = 0.3f;
    /// <summary>Nothing farther is drawn.</summary>
    [Stored] public float Far { get; set; } = 1000;
    /// <summary>Width by height of the main camera's picture.</summary>
    public float Aspect => Camera.Main?.Aspect ?? (float)Screen.Width / Math.Max(1, Screen.Height);
    /// <summary>What moves it; none: it stands where its transform is.</summary>
    [Stored] public CameraBody? Body { get; set; }
    /// <summary>What turns it; none: it keeps the rotation of its transform.</summary>
    [Stored] public CameraAim? Aim { get; set; }
    /// <summary>Moves only the picture: to the right, up and forward, after the body.</summary>
    [Stored] public Vector3 PictureOffset { get; set; }
    /// <summary>Turns only the picture: degrees, on top of body and aim.</summary>
    [Stored] public Vector3 PictureRotation { get; set; }
    /// <summary>Layers that it never looks into: where one comes between it and what the body follows, the picture is taken from before that.</summary>
    [Stored] public LayerMask Walls { get; set; }
    /// <summary>Over the whole view; none: the plain colour.</summary>
    [Stored] public Texture? OverlayImage { get; set; }
    /// <summary>The colour over the view, or that of the image.</summary>
    [Stored] public Colour OverlayColour { get; set; } = Colour.Black;
    /// <summary>How much it covers; 0: no overlay.</summary>
    [Stored] public float OverlayAlpha { get; set; }

    /// <summary>The one to show.</summary>
    internal static VirtualCamera? Highest {
        get {
            VirtualCamera? highest = null;
            foreach (var c in enabled) if (highest == null || c.Priority >= highest.Priority) highest = c;
            return highest;
        }
    }

    /// <summary>Moves and turns it, once a frame; a second call only follows what has moved since. Gives its picture.</summary>
    internal CameraView WorkOut() {
        int frame = Time.Frame;
        bool isNew = workedOut < frame - 1;             // it has not been in the picture
        float delta = workedOut == frame ? 0 : Time.Delta;
        workedOut = frame;
        Aim?.TurnAhead(this);
        Body?.Move(this, delta, isNew);
        Aim?.Turn(this, delta, isNew);
        var rotation = Transform.Rotation;
        var turned = Quaternion.Normalize(rotation * Quaternion.Euler(PictureRotation.X, PictureRotation.Y, PictureRotation.Z));
        return new(BeforeWalls(Transform.Position + rotation.Turn(PictureOffset)), turned, FieldOfView, Near, Far,
            OverlayImage, OverlayColour, OverlayAlpha);
    }

    // However it trails its target, and wherever the picture was moved. Beside a wall it keeps off so far that no corner of the picture is behind that.
    Vector3 BeforeWalls(Vector3 place) {
        if (Walls.Bits == 0 || !Follow.Alive() || Body is not FramingBody body) return place;
        Vector3 from = Follow.ToWorld(body.TargetOffset), way = place - from;
        float room = Near * new Vector3(CameraBody.HalfSize(this), 1).Length();
        var lens = Probe.Sphere(room);
        if (Physics.SweepAll(lens, new(from, way), way.Length(), Walls, triggers: false, 1, touched) is not [var wall]) return place;
        if (Physics.RayCast(new(from, way), out var hit, way.Length(), Walls, triggers: false)) place = hit.Point;
        var beside = place + wall.Normal * 2 * room;
        Physics.SweepAll(lens, new(beside, -wall.Normal), 2 * room, Walls, triggers: false, 1, touched);
        return touched is [var near] ? beside - wall.Normal * near.Distance : place;
    }

    internal static void Forget() => enabled.Clear();

    /// <inheritdoc/>
    protected override void OnEnabled() => enabled.Add(this);
    /// <inheritdoc/>
    protected override void OnDisabled() => enabled.Remove(this);
}
