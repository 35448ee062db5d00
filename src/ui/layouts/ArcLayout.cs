using Engine;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Places its children on a circle, which can be turned by hand and with the wheel.</summary>
public partial class ArcLayout : Component, IPointerDrag, IPointerWheel, ISizeReceiver {
    const float WheelDegrees = 5;

    /// <summary>In degrees: the arc that the children cover, if they don't stand all around; and where it begins, from the left and clockwise.</summary>
    [Stored] public float m_fArc, m_fRotation;
    /// <summary>Of the circle.</summary>
    [Stored] public float m_fRadius;
    /// <summary>They stand all around; and the first one half a step behind the beginning.</summary>
    [Stored] public bool m_bEquallySpaced, m_bCenterSymmetry;
    /// <summary>It can't be turned by hand.</summary>
    [Stored] public bool m_bDisableDrag;

    PointerEvent? drag;
    float m_fOffsetRotation, m_fStartAngle, m_fInitialOffsetRotation;
    bool m_bLayoutDrity;

    /// <inheritdoc/>
    public void OnSizeChanged() => m_bLayoutDrity = true;

    /// <inheritdoc/>
    protected override void OnChildrenChanged() => m_bLayoutDrity = true;

    /// <inheritdoc/>
    protected override void OnStart() => m_bLayoutDrity = true;

    /// <inheritdoc/>
    protected override void OnDisabled() => (m_fOffsetRotation, m_bLayoutDrity) = (0, true);

    /// <inheritdoc/>
    protected override void OnLateUpdate() {
        if (!m_bLayoutDrity) return;
        m_bLayoutDrity = false;
        int count = 0;
        for (int i = 0; i < Transform.ChildCount; i++) if (Transform.Child(i).SceneObject.Active) count++;
        float step = m_bEquallySpaced ? 360f / Math.Max(1, count) : count > 1 ? m_fArc / (count - 1) : 0;
        float angle = m_fRotation + m_fOffsetRotation + (m_bEquallySpaced && m_bCenterSymmetry ? step / 2 : 0);
        for (int i = 0; i < Transform.ChildCount; i++) {
            var child = Transform.Child(i);
            if (!child.SceneObject.Active) continue;
            var (sin, cos) = MathF.SinCos(angle * MathF.PI / 180);
            child.LocalPosition = new(-cos * m_fRadius, sin * m_fRadius, 0);
            angle += step;
        }
    }

    // ---- turning ----

    /// <inheritdoc/>
    public bool Handles(PointerEventKind kind, PointerEvent e) => kind == PointerEventKind.Wheel || !m_bDisableDrag;

    /// <inheritdoc/>
    public void OnBeginDrag(PointerEvent e) {
        if (drag is { IsDragging: true } && drag != e) return;          // another finger is at it
        if (AngleAt(e) is { } angle) (drag, m_fStartAngle, m_fInitialOffsetRotation) = (e, angle, m_fOffsetRotation);
    }

    /// <inheritdoc/>
    public void OnDrag(PointerEvent e) { if (e == drag && AngleAt(e) is { } angle) Turn(m_fInitialOffsetRotation - (angle - m_fStartAngle)); }

    /// <inheritdoc/>
    public void OnPointerWheel(PointerEvent e) => Turn(m_fOffsetRotation + e.Wheel.Y * WheelDegrees);

    void Turn(float to) => (m_fOffsetRotation, m_bLayoutDrity) = (to, true);

    float? AngleAt(PointerEvent e) => Transform is UIRect rect && rect.FromScreen(e.Position, e.PressCamera) is { } at
        ? MathF.Atan2(at.Y, at.X) * 180 / MathF.PI : null;
}
