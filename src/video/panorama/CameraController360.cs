using System.Numerics;
using Engine;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;

namespace orvel.libvlc;

/// <summary>Turns its object, mostly a camera, by dragging with the mouse or a finger. No device here has a gyroscope.</summary>
public sealed partial class CameraController360 : Component {
    const float PerPixel = 0.1f;

    [Stored] public float m_HorizontalSensitivity = 2, m_VerticalSensitivity = 2;
    /// <summary>In seconds.</summary>
    [Stored] public float m_SmoothTime = 0.1f;
    /// <summary>In degrees, up and down.</summary>
    [Stored] public float m_VerticalLimit = 80;

    Vector3 m_CurrentRotation, m_TargetRotation, m_RotationVelocity;

    protected override void OnStart() {
        var angles = Transform.LocalEulerAngles;
        if (angles.X > 180) angles.X -= 360;            // looking up is below 0
        m_CurrentRotation = m_TargetRotation = angles;
    }

    protected override void OnUpdate() {
        if (Input.Touches.Count > 0) Turn(Input.Touches[0].Movement * PerPixel);
        else if (Input.IsDown(Key.MouseLeft)) Turn(Input.MouseMovement * PerPixel);
        m_CurrentRotation = Calc.Smooth(m_CurrentRotation, m_TargetRotation, ref m_RotationVelocity, m_SmoothTime, Time.Delta);
        Transform.LocalEulerAngles = m_CurrentRotation;
    }

    void Turn(Vector2 by) {
        m_TargetRotation.X = Math.Clamp(m_TargetRotation.X - by.Y * m_VerticalSensitivity, -m_VerticalLimit, m_VerticalLimit);
        m_TargetRotation.Y += by.X * m_HorizontalSensitivity;
    }
}
