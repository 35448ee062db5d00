using System.Numerics;
using Engine;
using Engine.Effects;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>The way of something thrown from one place to another at a given angle. Where it can't get there, there is no line.</summary>
public sealed partial class RD_BallisticLine : Component {
    [Stored] public Transform? m_kStartTrans, m_kEndTrans;
    /// <summary>Metres a second, each second.</summary>
    [Stored] public float m_fG = -9.8f;
    /// <summary>Above the horizon, in degrees.</summary>
    [Stored] public float m_fLaunchAngle;
    [Stored] public int m_fSplitNum = 20;
    [Stored] public LineRenderer? m_kLineRenderer;
    /// <summary>The first turns with the start, the second doesn't turn.</summary>
    [Stored] public Vector3 m_kStartOffset, m_kEndOffset;

    protected override void OnEnabled() => m_kLineRenderer ??= SceneObject.Get<LineRenderer>();

    protected override void OnLateUpdate() => UpdateMesh();

    public void UpdateMesh() {
        if (!m_kStartTrans.Alive() || !m_kEndTrans.Alive() || !m_kLineRenderer.Alive()) return;
        var start = m_kStartTrans.ToWorld(m_kStartOffset);
        var way = m_kEndTrans.Position + m_kEndOffset - start;
        var level = way with { Y = 0 };
        float far = level.Length();
        var (sin, cos) = MathF.SinCos(m_fLaunchAngle * (MathF.PI / 180));
        float squared = far * far * (m_fG / 2) / (cos * cos * (way.Y - far * sin / cos));
        if (!(squared > 0) || !float.IsFinite(squared)) {
            m_kLineRenderer.PointCount = 0;
            return;
        }
        int split = Math.Max(1, m_fSplitNum);
        float speed = MathF.Sqrt(squared), step = far / (speed * cos) / split;
        level /= far;
        m_kLineRenderer.PointCount = split + 1;
        for (int i = 0; i <= split; i++) {
            float t = step * i;
            m_kLineRenderer.SetPoint(i, start + level * (speed * cos * t) + Vector3.UnitY * (speed * sin * t + m_fG / 2 * t * t));
        }
    }
}
