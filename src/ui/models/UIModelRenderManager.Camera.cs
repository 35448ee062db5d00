using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

// The camera before the models. Each canvas has a view of its own, which comes back when it is on top again.
public sealed partial class UIModelRenderManager {
    const float LeastScroll = 0.01f;

    static readonly Vector4 ease = new(0.25f, 0.1f, 0.25f, 1);

    readonly Dictionary<Canvas, CameraSnapshot> m_kCanvasCameraSnapshotMap = [];
    Camera? modelCamera;
    CameraSnapshot defaultPose;
    Canvas? m_kCurrentTopCanvas;
    Transform? cameraLookAt;
    Vector3 camereChangeOffset;                         // what the wheel has added since the last new view

    (Vector3 From, Vector3 To, Quaternion FromTurn, Quaternion ToTurn, float Seconds, float Passed, Vector4 Bezier)? cameraMove;
    (Transform Node, Quaternion From, Quaternion To, float Seconds, float Passed, Vector4 Bezier)? modelTurn;

    /// <summary>Sees all models, and nothing else. Where it stands when it is set is where it returns to.</summary>
    public Camera? m_kModelCamera {
        get => modelCamera;
        set {
            bool isOther = modelCamera != value;
            if (isOther) {                              // views of another place are nothing for this one
                if (modelCamera.Alive()) (modelCamera.Enabled, modelCamera.Target) = (false, null);
                m_kCanvasCameraSnapshotMap.Clear();
                (cameraMove, camereChangeOffset) = (null, default);
            }
            modelCamera = value;
            if (!value.Alive()) return;
            if (isOther) {
                defaultPose = CameraSnapshot.Of(value);
                (ModelCameraFOVMatrix, ModelVPMatrixInverse) = (value.Projection, (value.Projection * value.WorldToView).Inverse);
            }
            (value.Clear, value.Background, value.Enabled) = (CameraClear.Colour, default, ModelCameraNeedShow());
            if (m_kModelRT.Alive()) value.Target = m_kModelRT;
            PlaceAll();
        }
    }

    public Matrix4 ModelCameraFOVMatrix { get; private set; }
    public Matrix4 ModelVPMatrixInverse { get; private set; }

    // ---- what scripts ask for ----

    /// <summary>Moves the camera, at once or in some seconds, and keeps the view for the top canvas. A field of view of 0 leaves it as it is.</summary>
    public void SetCameraChange(Vector3 kPosition, Quaternion kRotation, float fUpdateTime, float fFov, Vector4 kCameraLerpBezier) {
        if (!modelCamera.Alive()) return;
        UpdateTopCanvas();
        camereChangeOffset = default;
        var at = modelCamera.Transform;
        if (fUpdateTime <= 0) (at.LocalPosition, at.LocalRotation, cameraMove) = (kPosition, kRotation, null);
        else cameraMove = (at.LocalPosition, kPosition, at.LocalRotation, kRotation, fUpdateTime, 0, kCameraLerpBezier);
        if (fFov > 0) modelCamera.FieldOfView = fFov;
        if (m_kCurrentTopCanvas is not null) m_kCanvasCameraSnapshotMap[m_kCurrentTopCanvas] = new(kPosition, kRotation, modelCamera.FieldOfView);
    }

    /// <summary>Back to where it stood at first.</summary>
    public void ResumeModelCamera(float fUpdateTime) =>
        SetCameraChange(defaultPose.kLocalPosition, defaultPose.kLocalRotation, fUpdateTime, defaultPose.fFOV, default);

    /// <summary>Forgets the view of the top canvas.</summary>
    public void RemoveTopCanvasCameraBinding(Canvas? kCanvas) {
        if (kCanvas is null || kCanvas != m_kCurrentTopCanvas) return;
        m_kCurrentTopCanvas = null;
        m_kCanvasCameraSnapshotMap.Remove(kCanvas);
        UpdateTopCanvas();
    }

    /// <summary>Places a model, and turns it at once or in some seconds.</summary>
    public void SetModelNodeChange(
        Transform? kModelNode, Vector3 kPosition, Vector3 kScale, Quaternion kRotation, float fUpdateTime, Vector4 kRotationLerpBezier = default) {
        if (!kModelNode.Alive()) {
            Log.Error("SetModelNodeChange: kModelNode is null");
            return;
        }
        (kModelNode.Position, kModelNode.LocalScale) = (kPosition, kScale);
        if (fUpdateTime <= 0) (kModelNode.LocalRotation, modelTurn) = (kRotation, null);
        else modelTurn = (kModelNode, kModelNode.LocalRotation, kRotation, fUpdateTime, 0, kRotationLerpBezier);
    }

    /// <summary>What the wheel brings the camera nearer to; none: straight ahead.</summary>
    public void SetLookAtTransform(Transform? te) => cameraLookAt = te;

    /// <summary>How far along something is after a part of its time, on a curve through two points as style sheets have it.</summary>
    public static float EvaluateCubicBezierEasing(float time01, Vector4 bezier) {
        float t = Math.Clamp(time01, 0, 1);
        bezier = bezier == default ? ease : Vector4.Clamp(bezier, default, Vector4.One);
        float cx = 3 * bezier.X, bx = 3 * (bezier.Z - bezier.X) - cx, ax = 1 - cx - bx;
        float cy = 3 * bezier.Y, by = 3 * (bezier.W - bezier.Y) - cy, ay = 1 - cy - by, u = t;
        for (int i = 0; i < 6; i++) {
            float slope = cx + u * (2 * bx + 3 * ax * u), x = u * (cx + u * (bx + ax * u));
            if (MathF.Abs(slope) < 0.000001f || MathF.Abs(x - t) < 0.00001f) break;
            u = Math.Clamp(u - (x - t) / slope, 0, 1);
        }
        return Math.Clamp(u * (cy + u * (by + ay * u)), 0, 1);
    }

    // ---- every frame ----

    // Another canvas is on top: its own view, without a movement.
    void UpdateTopCanvas() {
        if (!modelCamera.Alive()) return;
        SortCanvases();
        var top = m_TmpCanvases.Count > 0 ? m_TmpCanvases[0] : null;
        if (top == m_kCurrentTopCanvas) return;
        if (m_kCurrentTopCanvas is { } before) {
            var view = CameraSnapshot.Of(modelCamera) with { Offset = camereChangeOffset };
            if (cameraMove is { } move) view = view with { kLocalPosition = move.To, kLocalRotation = move.ToTurn };        // as if it had arrived
            if (before.Alive()) m_kCanvasCameraSnapshotMap[before] = view; else m_kCanvasCameraSnapshotMap.Remove(before);
        }
        m_kCurrentTopCanvas = top;
        var pose = defaultPose;
        if (top != null && !m_kCanvasCameraSnapshotMap.TryGetValue(top, out pose)) m_kCanvasCameraSnapshotMap.Add(top, pose = defaultPose);
        (camereChangeOffset, cameraMove) = (pose.Offset, null);
        pose.Show(modelCamera);
    }

    // True also in the frame in which it arrives.
    bool UpdateCameraLerp() {
        if (cameraMove is not { } move) return false;
        move.Passed += Time.Delta;
        float done = EvaluateCubicBezierEasing(move.Passed / move.Seconds, move.Bezier);
        bool isThere = move.Passed >= move.Seconds;
        var at = modelCamera!.Transform;
        at.LocalPosition = isThere ? move.To : Vector3.Lerp(move.From, move.To, done);
        at.LocalRotation = isThere ? move.ToTurn : Quaternion.Slerp(move.FromTurn, move.ToTurn, done);
        cameraMove = isThere ? null : move;
        return true;
    }

    void UpdateModelNodeChange() {
        if (modelTurn is not { } turn || !turn.Node.Alive()) return;
        turn.Passed += Time.Delta;
        bool isThere = turn.Passed >= turn.Seconds;
        turn.Node.LocalRotation = isThere ? turn.To : Quaternion.Slerp(turn.From, turn.To, EvaluateCubicBezierEasing(turn.Passed / turn.Seconds, turn.Bezier));
        modelTurn = isThere ? null : turn;
    }

    // The wheel turns what lies under the pointer, which may be a list beside the model.
    bool IsPointedAt() {
        foreach (var node in m_kUITransToModelMap.Keys)
            if (node.Alive() && IsShown(node) && ScreenArea(node).Contains(Input.MousePosition)
                && (Pointer.Hits.Count == 0 || Pointer.Hits[0].Canvas == node.SceneObject.GetAbove<Canvas>())) return true;
        return false;
    }

    // Without limits there is no zoom.
    void Zoom() {
        float scroll = Input.Wheel.Y;
        if (MathF.Abs(scroll) <= LeastScroll || GetCameraMaxNearOffset == null || GetCameraMaxFarOffset == null || !IsPointedAt()) return;
        float after = camereChangeOffset.Z + scroll;
        if (scroll > 0 ? after > GetCameraMaxNearOffset() : after < -GetCameraMaxFarOffset()) return;
        var way = Vector3.UnitZ;
        if (cameraLookAt.Alive()) {
            way = cameraLookAt.Position - modelCamera!.Transform.Position;
            way = way.Length() <= 0.00001f ? default : Vector3.Normalize(way);
        }
        modelCamera!.Transform.LocalPosition += way * scroll;
        camereChangeOffset += way * scroll;
        if (LuaScrollRefreshUIModel is not { } listener) return;
        foreach (var model in m_kModelToUITransMap.Keys.ToArray()) if (model.Alive()) listener.Tell(model, true, this);
    }
}
