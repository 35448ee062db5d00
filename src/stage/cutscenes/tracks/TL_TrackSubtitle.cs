using Engine;
using Engine.Motion;

namespace Client.Stage;

/// <summary>Notes of the author; nothing plays them.</summary>
[Stored]
public sealed class TL_TrackSubtitle : TimelineTrack;
