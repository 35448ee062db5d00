using Engine.Assets;

namespace Engine.Motion;

/// <summary>A scene that plays by itself: tracks with clips and markers. A <see cref="TimelineDirector"/> plays it.</summary>
public sealed partial class Timeline : Asset {
    /// <summary>They take their steps in this order.</summary>
    [Stored] public List<TimelineTrack> Tracks { get; set; } = [];

    /// <summary>Seconds up to the end of the last clip or marker.</summary>
    public double Duration {
        get {
            double end = 0;
            foreach (var track in Tracks) {
                foreach (var clip in track.Clips) end = Math.Max(end, clip.Start + clip.Duration);
                foreach (var marker in track.Markers) end = Math.Max(end, marker.Time);
            }
            return end;
        }
    }
}
