namespace Client.Stage;

/// <summary>One thing in a pool of animation data, and who uses it.</summary>
public class RD_AnimationDataBasePoolWrapData<T> where T : class {
    public T? m_kData;
    public int m_iRefCount;
    /// <summary>Seconds since the start, when the last user had gone.</summary>
    public float m_fNullRefTime;
    public bool m_bIsRole;
}

/// <summary>A clip, which its loader knows by a number.</summary>
public sealed class RD_AnimationClipWrap : RD_AnimationDataBasePoolWrapData<Engine.Motion.MotionClip> {
    public long m_iHandlerID = -1;
}

public sealed class RD_AnimationControllerDataWrap : RD_AnimationDataBasePoolWrapData<RD_AnimationControllerData>;

public sealed class RD_AnimationStateAdditionalDataWrap : RD_AnimationDataBasePoolWrapData<RD_AnimationStateAdditionalDataMap>;
