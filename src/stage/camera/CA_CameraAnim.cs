using System.Numerics;
using Client.Base;
using Engine;
using Engine.Cameras;
using Engine.Motion;
using Engine.Scenes;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>
/// A virtual camera that an animation moves: it takes the picture from the Lua camera for a while, gives it back in time,
/// and lets its object go.
/// </summary>
public sealed partial class CA_CameraAnim : Component {
    // All that play at the same time leave the brain as the first of them found it.
    static readonly List<CA_CameraAnim> playing = [];
    static float m_fInBlendTimeOld;
    static BlendStyle m_eStyleOld;

    /// <summary>Those of its own object, unless others are named.</summary>
    [Stored] public VirtualCamera? m_kCamera;
    [Stored] public Animator? m_kAnimator;
    /// <summary>Where it begins.</summary>
    [Stored] public Vector3 m_vBornPos, m_vBornRot;
    [Stored] public float m_fPlaySpeed = 1;
    /// <summary>Seconds until it has the whole picture, and before its end when it begins to give it back.</summary>
    [Stored] public float m_fInBlendTime = 1, m_fOutBlendTime = 1;
    /// <summary>Seconds until it lets go; less than 0: when it is told to.</summary>
    [Stored] public float m_fTotalTime = 1;

    bool hasBegun;
    float m_fProgress;
    long m_iHanderId;
    Action? m_kCallback;
    CA_VirtualCameraNode? m_kVirtualCameraNode;
    CameraBrain? m_kRailcamBrain;

    /// <summary>Begins. The number is that of its pool, which gets it back at the end; then the callback comes, once.</summary>
    public void ActiveCamera(long iHanderId, float fTotalTime, Action? kCallBack) {
        FindParts();
        (m_iHanderId, m_fTotalTime, m_kCallback) = (iHanderId, fTotalTime, kCallBack);
        if (m_kCamera.Alive() && m_kAnimator.Alive()) {
            m_kAnimator.Enabled = false;                // it may still be at the end of the last time
            Init();
            PlayCameraAnim();
            return;
        }
        GS_Debug.LogError($"ActiveCamera is fail, vcamera is {!m_kCamera.Alive()} ,Animator is {!m_kAnimator.Alive()}  ,name :{SceneObject.Name}");
        Release();
    }

    /// <summary>Takes the picture.</summary>
    public void Init() {
        if (!m_kCamera.Alive() || !m_kAnimator.Alive()) return;
        (m_fProgress, hasBegun) = (0, true);
        SetCameraPos(m_vBornPos);
        SetCameraRot(m_vBornRot);
        m_kAnimator.Speed = m_fPlaySpeed;
        if (!m_kVirtualCameraNode.Alive() || LC_WorldManager.Instance.m_kCameraBrain is not { } brain) return;
        if (m_kVirtualCameraNode.ActiveLuaCamera is { } lua) m_kCamera.Priority = Math.Max(m_kCamera.Priority, lua.Priority + 1);
        if (playing.Count == 0) (m_fInBlendTimeOld, m_eStyleOld) = (brain.DefaultBlend.Seconds, brain.DefaultBlend.Style);
        if (!playing.Contains(this)) playing.Add(this);
        (m_kRailcamBrain, brain.DefaultBlend.Seconds, brain.DefaultBlend.Style) = (brain, m_fInBlendTime, BlendStyle.EaseInOut);
    }

    public void PlayCameraAnim() { if (m_kAnimator.Alive()) m_kAnimator.Enabled = true; }

    /// <summary>Gives everything back.</summary>
    public void Release() {
        LeaveBrain();
        var (handle, callback) = (m_iHanderId, m_kCallback);
        (m_iHanderId, m_kCallback, m_kRailcamBrain) = (0, null, null);
        if (hasBegun && m_kCamera.Alive()) m_kCamera.Priority = 0;
        hasBegun = false;
        callback.Tell();
        if (handle > 0) RD_RenderSetting.DeallocByID.Tell(1, handle, true);
    }

    void LeaveBrain() {
        if (!playing.Remove(this) || playing.Count > 0 || !m_kRailcamBrain.Alive()) return;
        m_kRailcamBrain.DefaultBlend.Seconds = m_fInBlendTimeOld;
        m_kRailcamBrain.DefaultBlend.Style = m_eStyleOld;
    }

    public void SetCameraPos(Vector3 vPos) { if (m_kCamera.Alive()) m_kCamera.Transform.Position = vPos; }

    public void SetCameraRot(Vector3 vRot) { if (m_kCamera.Alive()) m_kCamera.Transform.EulerAngles = vRot; }

    /// <summary>Looks at somebody, by the number of the unit.</summary>
    public void SetVirtualCameraLookAt(long uuid) { if (m_kCamera.Alive() && RD_Utils.GetUnitInfo(uuid).kTransform is { } unit) m_kCamera.LookAt = unit; }

    public void SetVirtualCameraFollow(long uuid) { if (m_kCamera.Alive() && RD_Utils.GetUnitInfo(uuid).kTransform is { } unit) m_kCamera.Follow = unit; }

    protected override void OnCreated() {
        FindParts();
        if (m_kAnimator.Alive()) m_kAnimator.Enabled = false;
        Init();
    }

    protected override void OnUpdate() {
        if (!hasBegun) return;
        if (!m_kCamera.Alive()) { Release(); return; }
        if (m_fTotalTime < 0) return;
        m_fProgress += Time.Delta;
        if (m_fOutBlendTime > 0 && m_fProgress >= m_fTotalTime - m_fOutBlendTime && m_kCamera.Priority > 0) m_kCamera.Priority = 0;
        if (m_fProgress >= m_fTotalTime) Release();
    }

    // Who cuts it short gives it back to its pool, where it would go on for ever.
    protected override void OnDisabled() => LeaveBrain();

    // One that lies in its pool was cut short long ago: nobody waits for it.
    protected override void OnDestroyed() { if (hasBegun && !UT_PooledSceneNode.IsIdle(Transform)) Release(); }

    void FindParts() {
        if (!m_kCamera.Alive()) m_kCamera = SceneObject.Get<VirtualCamera>();
        if (!m_kAnimator.Alive()) m_kAnimator = SceneObject.Get<Animator>();
        if (!m_kVirtualCameraNode.Alive()) m_kVirtualCameraNode = LC_WorldManager.Instance.m_kMainCamera?.SceneObject.Get<CA_MainCamera>()?.m_VirtualCameraNode;
    }
}
