using Engine.Scenes;

namespace Engine.Collisions;

/// <summary>Ways to move along and turn about the axes of the world.</summary>
[Flags]
public enum BodyAxes {
    /// <summary>None.</summary>
    None = 0,
    /// <summary>Along X.</summary>
    MoveX = 1,
    /// <summary>Up and down.</summary>
    MoveY = 2,
    /// <summary>Along Z.</summary>
    MoveZ = 4,
    /// <summary>About X.</summary>
    TurnX = 8,
    /// <summary>About the upright axis.</summary>
    TurnY = 16,
    /// <summary>About Z.</summary>
    TurnZ = 32,
    /// <summary>About any axis.</summary>
    Turns = 56
}

/// <summary>
/// Hands its object over to the simulation, with all colliders here and below, down to the next body. That moves things only while
/// <see cref="Physics.AutoStep"/> is on, or when <see cref="Physics.Step"/> is called.
/// </summary>
public sealed partial class RigidBody : Component {
    const float Lightest = 1e-4f, Heaviest = 1e9f, ToDegrees = 180 / MathF.PI, FastestTurn = 1e6f;

    Vector3 velocity, turning;                          // while it is not enabled

    internal Carrier? Carrier;

    /// <summary>In kilograms.</summary>
    [Stored] public float Mass { get; set { field = value >= Lightest ? Math.Min(value, Heaviest) : Lightest; Carrier?.Reweigh(); } } = 1;
    /// <summary>The share of its speed that it loses in a second.</summary>
    [Stored] public float LinearDrag { get; set => field = Math.Max(0, Calc.Finite(value, field)); }
    /// <summary>The share of its turning that it loses in a second.</summary>
    [Stored] public float AngularDrag { get; set => field = Math.Max(0, Calc.Finite(value, field)); } = 0.05f;
    /// <summary>It falls.</summary>
    [Stored] public bool UseGravity { get; set { field = value; Carrier?.TakeSettings(); } } = true;
    /// <summary>It follows its transform and pushes others.</summary>
    [Stored] public bool IsKinematic { get; set { field = value; Carrier?.TakeSettings(); } }
    /// <summary>What the simulation must not do with it.</summary>
    [Stored] public BodyAxes Frozen { get; set { field = value; Carrier?.TakeSettings(); } }

    /// <summary>In metres a second.</summary>
    public Vector3 Velocity {
        get => Carrier?.Velocity ?? velocity;
        set { if (IsFinite(value)) if (Carrier != null) { Carrier.Velocity = value; Carrier.Wake(); } else velocity = value; }
    }

    /// <summary>In degrees a second about the axes of the world.</summary>
    public Vector3 AngularVelocity {
        get => (Carrier?.Turning ?? turning) * ToDegrees;
        set {
            if (!IsFinite(value, FastestTurn)) return;
            if (Carrier != null) {
                Carrier.Turning = value / ToDegrees;
                Carrier.Wake();
            } else turning = value / ToDegrees;
        }
    }

    /// <inheritdoc/>
    protected override void OnEnabled() {
        Carrier = new(this) { Velocity = velocity, Turning = turning };
        (velocity, turning) = (default, default);
        Colliders.Share(SceneObject);
    }

    /// <inheritdoc/>
    protected override void OnDisabled() {
        var carrier = Carrier;
        Carrier = null;
        Colliders.Share(SceneObject);
        carrier?.End();
    }

    bool IsFinite(Vector3 value, float fastest = float.MaxValue) {
        if (Calc.IsFinite(value) && value.Length() <= fastest) return true;
        Log.Warning($"\"{Name}\" can't move at {value}: it keeps its velocity", this);
        return false;
    }
}
