using System.Numerics;
using Engine;
using Engine.Inputs;
using Engine.Scenes;

namespace Client.Tools;

/// <summary>Flies its camera: W, A, S, D to go, Q and E down and up, the right mouse button to look, Shift to be fast.</summary>
public sealed partial class FreeFlight : Component {
    [Stored] public float Speed { get; set; } = 10;

    Vector2 look;

    protected override void OnEnabled() => look = new(Transform.EulerAngles.Y, Transform.EulerAngles.X);

    protected override void OnUpdate() {
        if (Input.IsDown(Key.MouseRight)) {
            look += new Vector2(Input.MouseMovement.X, -Input.MouseMovement.Y) * 0.16f;
            Transform.EulerAngles = new(look.Y = Math.Clamp(look.Y, -89, 89), look.X, 0);
        }
        var way = Transform.Forward * Axis(Key.W, Key.S) + Transform.Right * Axis(Key.D, Key.A) + Vector3.UnitY * Axis(Key.E, Key.Q);
        Transform.Position += way * (Speed * (Input.IsDown(Key.LeftShift) ? 4 : 1) * Time.RealDelta);
    }

    static float Axis(Key more, Key less) => (Input.IsDown(more) ? 1 : 0) - (Input.IsDown(less) ? 1 : 0);
}
