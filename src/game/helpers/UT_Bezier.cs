/*
 * Redraws the whole line on each update from the present positions of the control points, so
 * moving one shows without a further call. OnStart takes a renderer from its own object when none
 * is set; without a live one nothing is drawn.
 */
using System.Numerics;
using Client.Base;
using Engine;
using Engine.Effects;
using Engine.Scenes;

namespace Client.Game;

/// <summary>Draws a line along its control points: a curve through each four that follow one another.</summary>
public partial class UT_Bezier : Component, IRenewed {
    const int SEGMENT_COUNT = 50;

    [Stored] public Transform[] m_kControlPoints = [];
    [Stored] public LineRenderer? m_kLineRenderer;
    [Stored] public int m_iLayerOrder;

    protected override void OnStart() {
        if (!m_kLineRenderer.Alive()) m_kLineRenderer = SceneObject.Get<LineRenderer>();
        if (m_kLineRenderer.Alive()) m_kLineRenderer.SortingLayer = m_iLayerOrder;
    }

    void IRenewed.Renew() => StartAgain();

    protected override void OnUpdate() => DrawCurve();

    void DrawCurve() {
        // Five control points give two curves and 100 line points: the second reads points 1 to 4
        // and fills places 50 to 99. With fewer than four the line stays as it was.
        int curves = m_kControlPoints.Length - 3;
        if (curves < 1 || !m_kLineRenderer.Alive()) return;
        m_kLineRenderer.PointCount = curves * SEGMENT_COUNT;
        for (int i = 0; i < curves; i++) {
            var (a, b, c, d) = (Point(i), Point(i + 1), Point(i + 2), Point(i + 3));
            for (int j = 1; j <= SEGMENT_COUNT; j++)
                m_kLineRenderer.SetPoint(i * SEGMENT_COUNT + j - 1, UT_Math.CalculateBezierPoint((float)j / SEGMENT_COUNT, a, b, c, d));
        }
    }

    Vector3 Point(int index) => m_kControlPoints[index].Position;
}
