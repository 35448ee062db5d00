/*
 * Finds a role's controller, clips and clip lengths, and plays one state on the body and its parts
 * together. PlayAnimationNew hands a state to the parts first and to the body last. For clip
 * playback, Tick_Process calls _playPlayable while the primary layer isn't played, and that starts
 * body and parts in one frame. While m_kCachedMount is set, the lookups of paths and lengths leave
 * out the fashion and shared base maps.
 */
using Engine;

namespace Client.Stage;

// Where its clips come from, and how the parts that can move by themselves keep in step.
public sealed partial class RD_Visible_UniversalAnimator {
    // What riders do in place of what their mounts can't.
    static readonly Dictionary<string, string> _mkMountAnimMap = new() { ["Running0"] = "Walking" };

    string m_kHumanRawControllerPath = "";              // its own, while it rides

    // ---- what it can do ----

    public override void LoadController(string? path = null) {
        // A path that is empty or isn't taken leads to the base's controller, and the remembered
        // path stays as it was.
        if (string.IsNullOrEmpty(path) || !TakeController(path, false)) base.LoadController();
        else m_kHumanRawControllerPath = path;
        if (m_bUseClipPlayable || m_kControllerData == null) return;
        m_bUseClipPlayable = true;
        FigureLog.Error($"{Name}: 角色不能使用状态机，@美术");
        _preloadClips();
    }

    /// <summary>
    /// While TakeOffAll unloads the parts isLeaving is true, and a role that is going loads no
    /// controller.
    /// </summary>
    void TakeOwnController() { if (!isLeaving) LoadController(m_kHumanRawControllerPath); }

    // On some mounts one sits otherwise.
    void TakeRideController(string mount) {
        string? path = null;
        // A mount in mountReuseMap borrows another's entry: with A mapped to B, the path is looked
        // up under B. Any other mount is looked up under its own name.
        if (m_kData is { sharedData: { } shared }) shared.rideControllerPathsMap.TryGetValue(shared.mountReuseMap.GetValueOrDefault(mount, mount), out path);
        if (path == null) {
            TakeOwnController();
            return;
        }
        // LoadController overwrites the remembered path with the one it takes. If the old one
        // weren't put back, TakeOwnController would load the riding controller again.
        string own = m_kHumanRawControllerPath;
        LoadController(path);
        m_kHumanRawControllerPath = own;
    }

    protected override void _preloadClips() {
        if (m_bUseDOTS) return;
        base._preloadClips();
        if (!m_kData.Alive()) return;
        foreach (string clip in m_kData.fashionOverrideClipsPathMap.Values) RD_AnimationClipPool.Instance.Preload(clip, false, null, out bool _);
    }

    // Its own clothes before what everybody does; on a mount only what riders do.
    protected override string? _getClipPath(string state) =>
        m_kOverrideClipsPath.TryGetValue(state, out string? path) ? path
        : m_kCachedMount != null ? DataOf(state)?.m_kClipPath
        : m_kData?.fashionOverrideClipsPathMap.GetValueOrDefault(state)
            ?? DataOf(state)?.m_kClipPath
            ?? m_kData?.sharedData?.baseClipsPathMap.GetValueOrDefault(state)
            ?? m_kJobControllerData?.GetValueOrDefault(state)?.m_kClipPath;

    public override float GetAnimationLength(string state) {
        if (m_kOverrideAnimationLength.TryGetValue(state, out float length)) return length;
        if (m_kCachedMount == null && m_kData?.fashionOverrideClipsLengthMap.TryGetValue(state, out length) == true) return length;
        if (DataOf(state) is { } data) return data.m_kClipLength;
        // A failed TryGetValue leaves 0 in length, so -1 is returned explicitly where no length is
        // known.
        return m_kCachedMount == null && m_kData?.sharedData?.baseClipsLengthMap.TryGetValue(state, out length) == true ? length : -1;
    }

    public override bool HasAnimationData(string? state = null) {
        if (base.HasAnimationData(state)) return true;
        if (m_kData is not { sharedData: { } shared }) return false;
        return (state == null ? shared.baseClipsPathMap.Count > 0 : shared.baseClipsPathMap.ContainsKey(state)) || HasJobAnimationData(state);
    }

    // ---- playing ----

    public override void PlayAnimationNew(
        string state, bool bForce, bool bLoop = false, float desireAnimeLength = -1, string? endState = "Idle",
        float fLockTime = -1, float fScaleEndTime = -1, Action? onAnimFirstEnd = null, string sMultiStepSpeed = "", float fStartTime = -1) {
        if (IsReplaced(onAnimFirstEnd)) return;
        // The replacement goes to everybody, so that rider and mount stay in step: if the mount
        // has no data for Running0, then mount, parts and body all get Walking. A state without an
        // entry stays as it is.
        if (m_kCachedMount is { } mount && !mount.HasAnimationData(state)) state = _getReplaceAnim(state);
        foreach (var part in m_kPartVisibleList) {
            // The mount is told even without data for the state; other parts that lack it are
            // passed over.
            if (part != m_kCachedMount && !part.HasAnimationData(state)) continue;
            // Parts get null as callback, so only the body's call below carries it and the end
            // isn't told once for each part.
            part.PlayAnimationNew(state, bForce, bLoop, desireAnimeLength, endState, fLockTime, fScaleEndTime, null, sMultiStepSpeed, fStartTime);
        }
        base.PlayAnimationNew(state, bForce, bLoop, desireAnimeLength, endState, fLockTime, fScaleEndTime, onAnimFirstEnd, sMultiStepSpeed, fStartTime);
    }

    static string _getReplaceAnim(string state) => _mkMountAnimMap.GetValueOrDefault(state, state);

    // All begin in one frame, or nobody does.
    protected override void _playPlayable() {
        if (m_bHasParent || m_kPrimaryLayer.m_kConfig.m_kStateName is not { Length: > 0 } state || !IsReady(state)) return;
        // One part that moves in this state but isn't ready holds back all of them, until a later
        // tick tries again. Parts that don't move in it aren't waited for.
        foreach (var part in m_kPartVisibleList) if (part.Moves(state) && !part.IsReady(state)) return;
        ShowAndPlay(state);
        foreach (var part in m_kPartVisibleList) if (part.Moves(state)) part.ShowAndPlay(state);
    }

    public override void SetParameter_Bool(int kParameter, bool bValue) {
        base.SetParameter_Bool(kParameter, bValue);
        foreach (var part in m_kPartVisibleList) part.SetParameter_Bool(kParameter, bValue);
    }

    public override void SetParameter_Float(int kParameter, float fValue) {
        base.SetParameter_Float(kParameter, fValue);
        foreach (var part in m_kPartVisibleList) part.SetParameter_Float(kParameter, fValue);
    }

    /// <summary>0 is the body; any other part type is a part that moves by itself.</summary>
    public override void OverrideAnimation(string state, string clipPath, int partType = 0) {
        // A part that isn't worn gives null here, and the override is not kept for one that comes
        // later.
        if (partType == 0) base.OverrideAnimation(state, clipPath);
        else GetPartVisible((RoleModelPartType)partType)?.OverrideAnimation(state, clipPath);
    }

    public override void ResetOverrideAnimation(string state, int partType = 0) {
        if (partType == 0) base.ResetOverrideAnimation(state);
        else GetPartVisible((RoleModelPartType)partType)?.ResetOverrideAnimation(state);
    }

    public override void OnPreviewModelUpdate() {
        base.OnPreviewModelUpdate();
        foreach (var part in m_kPartVisibleList) part.m_bPreviewMode = m_bPreviewMode;
        foreach (var (gfx, _) in OwnGfxs.Values) gfx.SetCasterTag(GfxCasterTag.Self);
    }
}
