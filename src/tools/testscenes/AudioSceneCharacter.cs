/*
 * Walks its object from keys and left stick and turns it while the left mouse button is held.
 * Rotation runs after Move, so a turn steers the next frame's step.
 */
using System.Numerics;
using Engine;
using Engine.Collisions;
using Engine.Inputs;
using Engine.Scenes;

namespace Client.Tools;

/// <summary>Walks about in scenes with sounds, to hear them from everywhere.</summary>
public sealed partial class AudioSceneCharacter : Component {
    public CharacterMover? controller;
    [Stored] public float MoveSpeed = 1, XRotationSpeed = 1;
    public float x;

    protected override void OnStart() => controller = SceneObject.Get<CharacterMover>();

    protected override void OnUpdate() {
        Move();
        Rotation();
    }

    public void Move() {
        float ahead = Axis(Key.W, Key.S) + Input.LeftStick.Y, right = Axis(Key.D, Key.A) + Input.LeftStick.X;
        if (controller.Alive()) controller.Move((Transform.Forward * ahead + Transform.Right * right) * MoveSpeed);
    }

    public void Rotation() {
        if (!Input.IsDown(Key.MouseLeft)) return;
        // Degrees add up over drags, so a new drag goes on from the last heading: with x at 30, a
        // movement of 60 at speed 1 gives 90, a quarter turn.
        x += Input.MouseMovement.X * XRotationSpeed;
        Transform.Rotation = Quaternion.CreateFromAxisAngle(Vector3.UnitY, x * MathF.PI / 180);
    }

    /// <summary>
    /// Both keys held give 1 - 1 = 0, so they cancel out.
    /// </summary>
    static float Axis(Key more, Key less) => (Input.IsDown(more) ? 1 : 0) - (Input.IsDown(less) ? 1 : 0);

    /// <summary>
    /// The parent goes too, with whatever else hangs below it.
    /// </summary>
    protected override void OnDestroyed() => Transform.Parent?.SceneObject.Destroy();
}
