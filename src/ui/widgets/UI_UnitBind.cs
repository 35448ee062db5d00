using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>
/// Keeps an element over somebody in the world, smaller when the camera is farther from the player. Many of them at once belong into the plates over heads.
/// </summary>
public sealed partial class UI_UnitBind : Component, IRenewed {
    const float baseFov = 25, baseScale = 55, OffScreen = 9999;

    public Camera? m_kMainCamera, m_kUICamera;
    public Transform? unitTransform, playerTransform;
    /// <summary>Metres to the right of the unit and above it.</summary>
    [Stored] public float xOffset, yOffset;
    /// <summary>The smallest and the largest size.</summary>
    [Stored] public Vector2 scaleRange = new(0.8f, 1.2f);

    float uiXOffset, uiYOffset;
    [Kept("it is its own")] UIGroup? uiCanvasGroup;

    public partial void Renew();

    /// <summary>Whom it follows, and who sees him.</summary>
    public void BindUnitTransoform(Transform? trans, Transform? playerTrans, Camera? mainCamera, Camera? uiCamera) =>
        (unitTransform, playerTransform, m_kMainCamera, m_kUICamera) = (trans, playerTrans, mainCamera, uiCamera);

    /// <summary>Units beside that place.</summary>
    public void SetUIOffset(float x, float y) => (uiXOffset, uiYOffset) = (x, y);

    protected override void OnCreated() => uiCanvasGroup = SceneObject.Get<UIGroup>() ?? SceneObject.Add<UIGroup>();

    protected override void OnDisabled() => unitTransform = playerTransform = null;

    protected override void OnLateUpdate() {
        if (!unitTransform.Alive() || !playerTransform.Alive() || !m_kMainCamera.Alive() || Transform is not UIRect rect) return;
        var seen = m_kMainCamera.WorldToScreen(unitTransform.Position + unitTransform.Right * xOffset + unitTransform.Up * yOffset);
        bool isSeen = seen.Z > 0 && seen.X >= 0 && seen.X <= Screen.Width && seen.Y >= 0 && seen.Y <= Screen.Height;
        uiCanvasGroup!.Alpha = isSeen ? 1 : 0;
        if (!isSeen) { rect.AnchoredPosition = new(OffScreen); return; }
        float away = Vector3.Distance(m_kMainCamera.Transform.Position, playerTransform.Position);
        float scale = Calc.Clamp(HalfTangent(baseFov) / HalfTangent(m_kMainCamera.FieldOfView) / away * baseScale, scaleRange.X, scaleRange.Y);
        rect.LocalScale = new(scale, scale, 1);
        if ((rect.Parent as UIRect)?.FromScreen(new(seen.X, seen.Y), m_kUICamera) is { } at)
            rect.AnchoredPosition = at + new Vector2(uiXOffset, uiYOffset) * scale;
    }

    static float HalfTangent(float degrees) => MathF.Tan(degrees * MathF.PI / 360);
}
