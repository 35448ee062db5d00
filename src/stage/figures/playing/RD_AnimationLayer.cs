using Engine.Scenes;

namespace Client.Stage;

/// <summary>One layer of a figure: what it shall play, and what plays it.</summary>
public sealed class RD_AnimationLayer {
    public readonly RD_AnimationPlayConfig m_kConfig = new();
    public RD_AnimationState? m_kState;
    bool m_bHasStateName;

    public float speed => m_kState?.speed ?? 1;
    public float phase => m_kState?.phase ?? 0;
    public bool IsPlaying => m_bHasStateName && m_kState!.IsPlaying;

    /// <summary>Its request has been played, not just entered.</summary>
    public bool IsPlayed() => m_kConfig.m_bCurAnimPlayed;

    /// <summary>Each time that the figure comes from its pool. The way of playing stays as it was the first time.</summary>
    public void Init(Transform modelTransform, bool useDOTS) {
        m_kState ??= useDOTS ? new RD_DOTSAnimationState() : new RD_AnimationState();
        m_kState.Init(modelTransform);
        m_bHasStateName = false;
    }

    public void Play() {
        if (string.IsNullOrEmpty(m_kConfig.m_kStateName)) return;
        m_kState!.Stop();
        m_kState.Play(m_kConfig);
        m_kConfig.m_bCurAnimPlayed = m_bHasStateName = true;
    }

    public void Tick(float deltaTime) { if (m_bHasStateName) m_kState!.Tick(deltaTime); }

    public void SetSpeedMultiplier(float m) {
        if (!m_kConfig.m_bCurAnimPlayed && float.IsFinite(m)) m_kConfig.m_fSpeedMultiplier = m;       // its clip is still on the way
        m_kState?.SetSpeedMultiplier(m);
    }

    public void Stop() {
        var waits = TakeFirstEnd();
        m_kConfig.Reset();
        m_kState?.Stop();
        m_kState?.TellEnd(waits);
    }

    public void Release() {
        Stop();
        m_kState?.Release();
    }

    public void ClearMultiStepSpeedData() => m_kConfig.ClearMultiStepSpeedData();

    /// <summary>Its state has another clip now: that goes on where the play is.</summary>
    internal void GoOn() => m_kState?.GoOn(m_kConfig);

    /// <summary>Whoever waits for the end of the present play, to be told by the caller.</summary>
    internal Action? TakeFirstEnd() {
        var waits = m_kState?.TakeFirstEnd();
        if (!m_kConfig.m_bCurAnimPlayed) waits += m_kConfig.m_kOnAnimFirstEnd;       // its clip is still on the way
        m_kConfig.m_kOnAnimFirstEnd = null;
        return waits;
    }
}
