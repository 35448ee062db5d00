using Engine;
using Engine.Motion;

namespace Client.Stage;

/// <summary>A moment that scripts hear of.</summary>
[Stored]
public sealed partial class TL_SignalCommon : TimelineMarker {
    public string m_kSignalTag = "";
}
