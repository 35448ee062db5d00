using Engine;
using Engine.Motion;

namespace Client.Stage;

/// <summary>Sounds that scripts play.</summary>
[Stored]
public sealed class TL_TrackPlayAudio : TimelineTrack;
