using Engine;
using Engine.Motion;

namespace Client.Stage;

/// <summary>Notes of the author about effects; nothing plays them.</summary>
[Stored]
public sealed class TL_TrackParticle : TimelineTrack;
