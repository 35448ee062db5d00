using Engine;
using Engine.Motion;

namespace Client.Stage;

/// <summary>Words that scripts show.</summary>
[Stored]
public sealed class TL_TrackWordShow : TimelineTrack;
