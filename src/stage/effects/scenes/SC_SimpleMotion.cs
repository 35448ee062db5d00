using System.Numerics;
using Engine;
using Engine.Effects;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Turns and moves its object along curves, again and again, and plays particles on the way.</summary>
public sealed partial class SC_SimpleMotion : Component, IRenewed {
    public enum Axis { X, Y, Z }

    public enum MotionEventType { None, PlayParticle }

    /// <summary>Something that happens at a part of the loop, from 0 to 1.</summary>
    [Stored]
    public partial class MontionEvent {
        public SceneObject? Object;
        public float Time;
        public MotionEventType EventType;
    }

    [Stored] public bool enableRotation;
    /// <summary>Seconds of a loop.</summary>
    [Stored] public float rotationDuration;
    [Stored] public Axis rotationAxis;
    /// <summary>Degrees over the loop, from 0 to 1.</summary>
    [Stored] public Curve rotationCurve = Curve.Line(0, 0, 1, 0);
    [Stored] public List<MontionEvent> m_kRotationEvents = [];
    [Stored] public bool enableMotion;
    /// <summary>Seconds of a loop.</summary>
    [Stored] public float motionDuration;
    /// <summary>Metres over the loop, from 0 to 1.</summary>
    [Stored] public Curve motionCurveX = Curve.Line(0, 0, 1, 0), motionCurveY = Curve.Line(0, 0, 1, 0), motionCurveZ = Curve.Line(0, 0, 1, 0);
    [Stored] public List<MontionEvent> m_kMotionEvents = [];

    Loop rotation = new(), motion = new();
    Quaternion m_kInitRotation;
    Vector3 m_kInitPosition, m_kAxis;

    void IRenewed.Renew() {
        (rotation, motion) = (new(), new());
        StartAgain();                                   // where its next user puts it
    }

    protected override void OnStart() {
        (m_kInitRotation, m_kInitPosition) = (Transform.LocalRotation, Transform.LocalPosition);
        m_kAxis = rotationAxis switch { Axis.X => Vector3.UnitX, Axis.Y => Vector3.UnitY, _ => Vector3.UnitZ };
        rotation.Begin(m_kRotationEvents);
        motion.Begin(m_kMotionEvents);
    }

    protected override void OnUpdate() {
        if (enableRotation && rotationDuration > 0) {
            float t = rotation.Advance(rotationDuration);
            Transform.LocalRotation = m_kInitRotation * Quaternion.About(m_kAxis, rotationCurve.At(t));
            rotation.Fire(t);
        }
        if (enableMotion && motionDuration > 0) {
            float t = motion.Advance(motionDuration);
            Transform.LocalPosition = m_kInitPosition + new Vector3(motionCurveX.At(t), motionCurveY.At(t), motionCurveZ.At(t));
            motion.Fire(t);
        }
    }

    /// <summary>Time that runs round, with what happens in it.</summary>
    sealed class Loop {
        MontionEvent[] sorted = [];
        int fired;
        float elapsed;

        public void Begin(List<MontionEvent> events) => sorted = [.. events.OrderBy(static e => e.Time)];

        /// <summary>Where in the loop it is now. What is left of the old one happens before a new one begins.</summary>
        public float Advance(float duration) {
            elapsed += Time.Delta;
            if (elapsed > duration) {
                Fire(float.PositiveInfinity);
                (elapsed, fired) = (elapsed % duration, 0);
            }
            return elapsed / duration;
        }

        public void Fire(float t) {
            for (; fired < sorted.Length && sorted[fired].Time < t; fired++)
                if (sorted[fired] is { EventType: MotionEventType.PlayParticle, Object: { } target } && target.Alive()) target.Get<ParticleEmitter>()?.Play();
        }
    }
}
