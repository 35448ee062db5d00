using Engine;
using Engine.Motion;

namespace Client.Stage;

/// <summary>Plays films on the mesh that is the track's object. The cutscene waits for each until it is seen; without a film it just goes on.</summary>
[Stored]
public sealed class TL_TrackVideo : TimelineTrack {
    protected override TimelineBehaviour CreateMixer(TimelineDirector director, int clipCount) => new TL_MixerVideo();
}
