using Engine.Motion;
using Vexmoor.DOTSAnimation;

namespace Client.Stage;

/// <summary>What one layer of a figure shall play, and how.</summary>
public sealed class RD_AnimationPlayConfig {
    public string? m_kStateName;
    public int m_kLayer;
    /// <summary>Seconds from the beginning of the state to its end; -1 when nobody knows.</summary>
    public float m_fRealAnimLength;
    /// <summary>Played for ever when this one has ended.</summary>
    public string? m_kEndStateName;
    public float m_fSpeedMultiplier;
    public bool m_bPlayLoop;
    /// <summary>Seconds that it shall take; below 0 as many as it has.</summary>
    public float m_kDesireAnimeLength = -1;
    /// <summary>The moment, 0 to 1, at which it stands still; below 0 it moves.</summary>
    public float m_fLockTime = -1;
    public float m_fStartTime = -1;
    /// <summary>Seconds after which it takes as long as it has again.</summary>
    public float m_fScaleEndTime = -1;
    /// <summary>Speeds for times, as a text: "2|0,0.5,2|1,1.5,0.5".</summary>
    public string? m_sMultiStepSpeed = "";
    public bool m_bOpenMultiStepSpeed, m_bChangeMultiStepSpeed;
    public float m_fMultiStepSpeed = 1;
    public MultiStepSpeedData[]? m_kMultiStepSpeedDatas;
    public int m_iStepIndex;
    public bool m_bCurAnimPlayed;
    /// <summary>It plays a clip; otherwise a state of the animator's controller.</summary>
    public bool m_bUsePlayable;
    public RD_AnimationStateData? m_kStateData;
    public RD_AnimationStateAdditionalData? m_kStateAdditionalData;
    public ClipPlayer? m_kClipPlayable;
    /// <summary>Called once, when it first ends.</summary>
    public Action? m_kOnAnimFirstEnd;
    public DOTSAnimator? m_kDOTSAnimator;
    public string? m_kClipPath;

    /// <summary>Everything but the start and the text of speeds.</summary>
    public void CopyTo(RD_AnimationPlayConfig target) {
        target.m_kStateName = m_kStateName;
        target.m_kLayer = m_kLayer;
        target.m_fRealAnimLength = m_fRealAnimLength;
        target.m_kEndStateName = m_kEndStateName;
        target.m_fSpeedMultiplier = m_fSpeedMultiplier;
        target.m_bPlayLoop = m_bPlayLoop;
        target.m_kDesireAnimeLength = m_kDesireAnimeLength;
        target.m_fLockTime = m_fLockTime;
        target.m_fScaleEndTime = m_fScaleEndTime;
        target.m_bOpenMultiStepSpeed = m_bOpenMultiStepSpeed;
        target.m_bChangeMultiStepSpeed = m_bChangeMultiStepSpeed;
        target.m_fMultiStepSpeed = m_fMultiStepSpeed;
        target.m_kMultiStepSpeedDatas = m_kMultiStepSpeedDatas;
        target.m_iStepIndex = m_iStepIndex;
        target.m_bCurAnimPlayed = m_bCurAnimPlayed;
        target.m_bUsePlayable = m_bUsePlayable;
        target.m_kStateData = m_kStateData;
        target.m_kStateAdditionalData = m_kStateAdditionalData;
        target.m_kClipPlayable = m_kClipPlayable;
        target.m_kOnAnimFirstEnd = m_kOnAnimFirstEnd;
        target.m_kDOTSAnimator = m_kDOTSAnimator;
        target.m_kClipPath = m_kClipPath;
    }

    public void Reset() {
        (m_kStateName, m_kLayer, m_fRealAnimLength, m_kEndStateName, m_fSpeedMultiplier, m_bPlayLoop) = ("", 0, 0, null, 1, false);
        (m_kDesireAnimeLength, m_fLockTime, m_fStartTime, m_fScaleEndTime) = (-1, -1, -1, -1);
        ClearMultiStepSpeedData();
        (m_bCurAnimPlayed, m_bUsePlayable, m_kStateData, m_kStateAdditionalData) = (false, true, null, null);
        (m_kClipPlayable, m_kOnAnimFirstEnd, m_kDOTSAnimator, m_kClipPath) = (null, null, null, "");
    }

    public void ClearMultiStepSpeedData() =>
        (m_kMultiStepSpeedDatas, m_bOpenMultiStepSpeed, m_bChangeMultiStepSpeed, m_fMultiStepSpeed, m_iStepIndex) = (null, false, false, 1, 0);

    /// <summary>Takes the speeds of a text; without one, or with a wrong one, it has a single speed.</summary>
    internal void SetSpeeds(string? text) {
        ClearMultiStepSpeedData();
        m_sMultiStepSpeed = text;
        if (string.IsNullOrEmpty(text) || RD_Animation_Utils.ParseMultiStepSpeedString(text) is not { } steps) return;
        (m_kMultiStepSpeedDatas, m_bOpenMultiStepSpeed, m_bChangeMultiStepSpeed) = (steps, true, true);
    }
}
