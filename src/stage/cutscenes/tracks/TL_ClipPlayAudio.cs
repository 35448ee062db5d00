using Engine;
using Engine.Motion;

namespace Client.Stage;

/// <summary>Sounds by their paths, one after the other; scripts play them.</summary>
[Stored]
public sealed partial class TL_ClipPlayAudio : TimelineClip {
    public List<string> m_kAudioPathList = [];
    /// <summary>Seconds from one to the next, and before the first.</summary>
    public float m_fDuration;

    protected override TimelineBehaviour CreateBehaviour(TimelineDirector director) => new TL_BehaviourPlayAudio(this);

    sealed class TL_BehaviourPlayAudio(TL_ClipPlayAudio clip) : TL_ListBehaviour<string>(clip.m_kAudioPathList, clip.m_fDuration, "PlayAudio", false, 0);
}
