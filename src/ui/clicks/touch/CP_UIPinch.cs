using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Shows nothing, and tells when two fingers that went down on it go apart or together.</summary>
public sealed class CP_UIPinch : Graphic {
    const float Least = 0.1f;                           // pixels

    static readonly List<PointerHit> s_raycastResults = [];

    /// <summary>The middle between the fingers, and how much farther apart they are than before, in pixels.</summary>
    public Action<float, float, float>? OnPinch;

    float lastPinchDistance;
    bool isPinching, hasCheckedInitialCondition;

    /// <summary>Whether a point of the screen meets it.</summary>
    public bool IsTouchOnRectTransform(Vector2 screenPosition) {
        foreach (var hit in Pointer.Cast(screenPosition, s_raycastResults)) if (hit.Target == SceneObject) return true;
        return false;
    }

    protected override void FillMesh(UIMesh mesh) { }

    protected override void OnUpdate() {
        if (TouchInputProvider.touchCount != 2) {
            isPinching = hasCheckedInitialCondition = false;
            return;
        }
        Vector2 first = TouchInputProvider.GetTouch(0).Position, second = TouchInputProvider.GetTouch(1).Position;
        float apart = Vector2.Distance(first, second), change = apart - lastPinchDistance;
        lastPinchDistance = apart;
        if (!hasCheckedInitialCondition) {
            hasCheckedInitialCondition = true;
            isPinching = IsTouchOnRectTransform(first) && IsTouchOnRectTransform(second);
        } else if (isPinching && MathF.Abs(change) > Least && OnPinch is { } listener) {
            var middle = (first + second) / 2;
            try { listener(middle.X, middle.Y, change); } catch (Exception e) { Log.Exception(e, this); }
        }
    }

    protected override void OnDisabled() {
        base.OnDisabled();
        isPinching = hasCheckedInitialCondition = false;
    }

    protected override void OnDestroyed() => OnPinch = null;
}
