namespace Engine.Motion;

/// <summary>A moment of a track. Own markers derive from it.</summary>
[Stored]
public abstract partial class TimelineMarker {
    /// <summary>Seconds.</summary>
    public double Time;
}

/// <summary>For components beside a director: hears of the markers that it passes.</summary>
public interface IMarkerReceiver {
    /// <summary>Called after everything else of the frame.</summary>
    void OnMarker(TimelineMarker marker);
}
