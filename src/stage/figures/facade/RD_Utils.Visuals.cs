using System.Diagnostics.CodeAnalysis;
using System.Numerics;
using Engine;
using Engine.Maths;
using Engine.Motion;
using Engine.Scenes;

namespace Client.Stage;

// The visuals of all entities: their ticks, the graphs that animate them, and how they turn to the camera.
public static partial class RD_Utils {
    /// <summary>Animates the player and who is important, in every frame; the others share two graphs that take turns.</summary>
    public static MotionGraph? GlobalPbNormal, GlobalPbSplit1, GlobalPbSplit2;

    /// <summary>Figures lean after a camera that looks down more steeply than this, by a part of the difference.</summary>
    public static float PitchStartAngle = 40, PitchFollowRate = 0.55f;
    public static float extraTilt;

    /// <summary>Figures turn one of eight sides to the camera, as sprites do.</summary>
    public static bool Open2DSimulation = true;
    public static float DefaultRotate = -15;

    /// <summary>For each side a tilt and a turn, in degrees. Place 0 is free.</summary>
    public static readonly Vector2[] DefaultTowardAngles = new Vector2[9];
    public static readonly TowardSimCache[] towardCaches = new TowardSimCache[9];

    static readonly List<RD_VisibleBase> m_kRootVisibleAnimators = [], inStep = [];
    static (float Yaw, float Pitch, float Tilt) cached = (float.NaN, float.NaN, float.NaN);
    static bool isStepOut = true;
    static float deltaTimeStep1, deltaTimeStep2;

    public static void RegisterVisibleAnimator(RD_VisibleBase visible) {
        if (visible.IsTicked) return;
        visible.IsTicked = true;
        m_kRootVisibleAnimators.Add(visible);
    }

    public static void UnRegisterVisibleAnimator(RD_VisibleBase visible) { if (visible.IsTicked) Forget(visible); }

    public static void SetPitchParam(int pitchStartAngle, float pitchFollowRate) => (PitchStartAngle, PitchFollowRate) = (pitchStartAngle, pitchFollowRate);

    /// <summary>First of all that visuals do in a late frame. It moves no bones: animators have, and jobs do by the time of the picture.</summary>
    public static void TickAnimators(float deltaTime) {
        FollowCamera();
        ForEachVisual(static (visual, delta) => visual.Tick(delta), deltaTime);
    }

    /// <summary>When the animation of the frame has been worked out.</summary>
    public static void PostTickAnimators(float deltaTime) => ForEachVisual(static (visual, delta) => visual.PostTick(delta), deltaTime);

    /// <summary>The last one first, each once, whoever comes or goes meanwhile.</summary>
    static void ForEachVisual(Action<RD_VisibleBase, float> step, float deltaTime) {
        inStep.AddRange(m_kRootVisibleAnimators);
        for (int i = inStep.Count - 1; i >= 0; i--) {
            var visual = inStep[i];
            if (!visual.IsTicked) continue;
            if (!visual.Alive()) Forget(visual);
            else try { step(visual, deltaTime); } catch (Exception e) { Log.Exception(e, visual); }
        }
        inStep.Clear();
    }

    static void Forget(RD_VisibleBase visual) {
        visual.IsTicked = false;
        m_kRootVisibleAnimators.Remove(visual);
    }

    static void FollowCamera() {
        if (RD_RenderSetting.m_kMainCamera is not { } camera) return;
        cameraTrans = camera.Transform;
        (cameraEuler, cameraPosition) = (cameraTrans.EulerAngles, cameraTrans.Position);
        (cameraForward, cameraUp, cameraRight) = (cameraTrans.Forward, cameraTrans.Up, cameraTrans.Right);
        float pitch = cameraEuler.X > 180 ? cameraEuler.X - 360 : cameraEuler.X;
        extraTilt = PitchFollowRate > 0 && pitch > PitchStartAngle ? -PitchFollowRate * (pitch - PitchStartAngle) : 0;
        var now = (cameraEuler.Y, cameraEuler.X, extraTilt);
        if (now == cached) return;
        cached = now;
        for (int i = 1; i < towardCaches.Length; i++) towardCaches[i] = Towards(DefaultTowardAngles[i]);
    }

    static TowardSimCache Towards(Vector2 angles) {
        var direction = Quaternion.About(Vector3.UnitY, angles.Y + cameraEuler.Y).Turn(Vector3.UnitZ);
        var up = Quaternion.About(cameraRight, angles.X + extraTilt + DefaultRotate).Turn(cameraUp);
        var side = Vector3.Cross(up, direction);
        side = side.Length() > 1e-5f ? Vector3.Normalize(side) : Vector3.Zero;
        return new() { up = up, rotation = Quaternion.Look(Vector3.Cross(side, up), up) };
    }

    static void SetTowardAngles() {
        for (int i = 1; i < DefaultTowardAngles.Length; i++) DefaultTowardAngles[i] = new(0, (i - 5) * 45);
        cached = (float.NaN, float.NaN, float.NaN);
    }

    // ---- graphs ----

    /// <summary>For the first figure.</summary>
    [MemberNotNull(nameof(GlobalPbNormal), nameof(GlobalPbSplit1), nameof(GlobalPbSplit2))]
    internal static void MakeGraphs() {
        GlobalPbNormal ??= new("Global PlayableGraph Normal");
        GlobalPbSplit1 ??= new("Global PlayableGraph Split1");
        GlobalPbSplit2 ??= new("Global PlayableGraph Split2");
    }

    static void TickAnimatorPlayable(float deltaTime) {
        MakeGraphs();
        isStepOut = !isStepOut;
        if (!isStepOut) {
            deltaTimeStep1 = deltaTime;
            GlobalPbSplit2.Evaluate(deltaTimeStep2 + deltaTime);
        } else {
            deltaTimeStep2 = deltaTime;
            GlobalPbSplit1.Evaluate(deltaTimeStep1 + deltaTime);
        }
        GlobalPbNormal.Evaluate(deltaTime);
    }

    static void EndGraphs() {
        GlobalPbNormal?.DestroyNow();
        GlobalPbSplit1?.DestroyNow();
        GlobalPbSplit2?.DestroyNow();
        (GlobalPbNormal, GlobalPbSplit1, GlobalPbSplit2) = (null, null, null);
    }
}
