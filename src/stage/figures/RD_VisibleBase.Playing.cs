using Engine;

namespace Client.Stage;

// What it shall play. A plain visual only remembers it: those with an animator play.
public partial class RD_VisibleBase {
    /// <summary>What most states end in.</summary>
    const string Idle = "Idle";
    const int MostTold = 8;                             // of those who begin again and again when they hear of an end

    bool m_bIsAnimDirty, m_bIsLoop, m_bForcePlay;
    int m_iAnimState, m_iAnimEndState;
    float m_fDesireAnimeLength, m_fLockTime, m_fScaleEndTime, m_fStartTime;
    Action? m_funcOnAnimFirstEnd;
    string m_sMultiStepSpeed = "";
    bool isReplaced;                                    // somebody hears just now that a newer play has taken the place of his
    Action? replacedToo;                                // who waits for what was asked for meanwhile

    /// <summary>
    /// Plays a state by its number, once everything is there. Of several requests in one frame the last counts.
    /// End state 0 is the idle one, a negative one is none.
    /// </summary>
    public virtual void PlayAnimationNew(
        int state, bool bForce, bool bLoop = false, float desireAnimeLength = -1, int endState = 0,
        float fLockTime = -1, float fScaleEndTime = -1, Action? onAnimFirstEnd = null, string sMultiStepSpeed = "", float fStartTime = -1) {
        if (IsReplaced(onAnimFirstEnd)) return;
        var replaced = TakeRequest();
        (m_iAnimState, m_bForcePlay, m_bIsLoop, m_fDesireAnimeLength, m_iAnimEndState) = (state, bForce, bLoop, desireAnimeLength, endState);
        (m_fLockTime, m_fScaleEndTime, m_funcOnAnimFirstEnd, m_sMultiStepSpeed, m_fStartTime) =
            (fLockTime, fScaleEndTime, onAnimFirstEnd, sMultiStepSpeed, fStartTime);
        m_bIsAnimDirty = true;
        TellReplaced(replaced);
    }

    /// <summary>Plays a state by its name, now.</summary>
    public virtual void PlayAnimationNew(
        string state, bool bForce, bool bLoop = false, float desireAnimeLength = -1, string? endState = Idle,
        float fLockTime = -1, float fScaleEndTime = -1, Action? onAnimFirstEnd = null, string sMultiStepSpeed = "", float fStartTime = -1) { }

    public virtual void PlayLayerAnimation(
        int state, int layer, bool bForce, bool bLoop = false, float desireAnimeLength = -1, int endState = 0,
        float fLockTime = -1, float fScaleEndTime = -1, Action? onAnimFirstEnd = null, string sMultiStepSpeed = "", float fStartTime = -1) =>
        PlayLayerAnimation(
            StateName(state), layer, bForce, bLoop, desireAnimeLength, EndStateName(endState),
            fLockTime, fScaleEndTime, onAnimFirstEnd, sMultiStepSpeed, fStartTime);

    public virtual void PlayLayerAnimation(
        string state, int layer, bool bForce, bool bLoop = false, float desireAnimeLength = -1, string? endState = Idle,
        float fLockTime = -1, float fScaleEndTime = -1, Action? onAnimFirstEnd = null, string sMultiStepSpeed = "", float fStartTime = -1) { }

    void PlayRequested() {
        if (!m_bIsAnimDirty || m_bLoading) return;
        var ended = TakeRequest();
        PlayAnimationNew(
            StateName(m_iAnimState), m_bForcePlay, m_bIsLoop, m_fDesireAnimeLength, EndStateName(m_iAnimEndState),
            m_fLockTime, m_fScaleEndTime, ended, m_sMultiStepSpeed, m_fStartTime);
    }

    /// <summary>Nothing is asked for any more. Gives whoever waits for the end of what was.</summary>
    protected Action? TakeRequest() {
        var waits = m_funcOnAnimFirstEnd;
        (m_bIsAnimDirty, m_funcOnAnimFirstEnd) = (false, null);
        return waits;
    }

    /// <summary>Tells who waits for the end of a play. If the next play is chosen by then, he can't put another one in its place.</summary>
    internal void TellEnd(Action? waits) { if (m_bIsAnimDirty) TellReplaced(waits); else waits.Tell(); }

    /// <summary>The same when a newer play begins: whatever he wants to see next is over, too, and he hears of that as well.</summary>
    protected void TellReplaced(Action? waits) {
        for (int i = 0; waits != null && i < MostTold; i++) {
            (isReplaced, replacedToo) = (true, null);
            waits.Tell();
            waits = replacedToo;
        }
        (isReplaced, replacedToo) = (false, null);
    }

    /// <summary>A newer play than this one begins already.</summary>
    protected bool IsReplaced(Action? onAnimFirstEnd) {
        if (isReplaced) replacedToo += onAnimFirstEnd;
        return isReplaced;
    }

    /// <summary>A state has ended: what shall follow it begins.</summary>
    public virtual void OnAnimEnd(RD_AnimationPlayConfig config) { }

    public virtual bool CanPreloadAnimation() => false;

    // ---- other clips for a state ----

    public virtual void OverrideAnimation(int state, int clipPath, int partType = 0) => OverrideAnimation(StateName(state), StateName(clipPath), partType);
    public virtual void OverrideAnimation_StrPath(int state, string clipPath, int partType = 0) => OverrideAnimation(StateName(state), clipPath, partType);
    public virtual void OverrideAnimation(string state, string clipPath, int partType = 0) { }
    public virtual void ResetOverrideAnimation(int state, int partType = 0) => ResetOverrideAnimation(StateName(state), partType);
    public virtual void ResetOverrideAnimation(string state, int partType = 0) { }

    // ---- questions, and parameters ----

    /// <summary>Seconds of a state.</summary>
    public virtual float GetAnimationLength(int state) => GetAnimationLength(StateName(state));
    public virtual float GetAnimationLength(string state) => 0;
    public virtual int GetFrameIndex() => 0;
    public virtual void ForcetReplayCurrentAnime() { }
    public virtual int GetLayerCount() => 0;
    public virtual void SetParameter_Bool(int kParameter, bool bValue) { }
    public virtual void SetParameter_Float(int kParameter, float fValue) { }
    public virtual float GetParameter_Float(int kParameter) => 0;

    // ---- names behind the numbers of scripts ----

    protected static string StateName(int index) => NameOf(RD_Utils.m_kStateIndexMappingName, index);

    static string? EndStateName(int index) => index == 0 ? Idle : index < 0 ? null : StateName(index);

    static string NameOf(List<string> names, int index) {
        RD_Utils.SetRDMappingName();
        return names[index];
    }
}
