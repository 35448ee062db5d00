using Engine;
using Engine.Motion;

namespace Client.Stage;

/// <summary>A moment that cutscenes mark for their authors; nobody hears of it.</summary>
[Stored]
public sealed partial class TL_SignalParticle : TimelineMarker {
    public bool m_bEnable;
}
