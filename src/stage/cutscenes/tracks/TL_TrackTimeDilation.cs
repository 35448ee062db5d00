using Engine;
using Engine.Motion;

namespace Client.Stage;

/// <summary>Slow motion, and the opposite.</summary>
[Stored]
public sealed class TL_TrackTimeDilation : TimelineTrack;
