using Engine;
using Engine.Motion;

namespace Client.Stage;

/// <summary>A moment at which something is heard.</summary>
[Stored]
public sealed partial class TL_SignalWwise : TimelineMarker {
    /// <summary>An event of the sound banks.</summary>
    public string m_kWwiseEvent = "";
}
