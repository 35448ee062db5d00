using Engine;
using Engine.Motion;

namespace Client.Stage;

/// <summary>Words by their numbers, one after the other; scripts show them.</summary>
[Stored]
public sealed partial class TL_ClipWordShow : TimelineClip {
    public List<int> m_kWordShowList = [];
    /// <summary>Seconds from one to the next.</summary>
    public float m_fDuration;

    protected override TimelineBehaviour CreateBehaviour(TimelineDirector director) => new TL_BehaviourWordShow(this);

    sealed class TL_BehaviourWordShow(TL_ClipWordShow clip) : TL_ListBehaviour<int>(clip.m_kWordShowList, clip.m_fDuration, "ShowWord", true, 0.0001f);
}
