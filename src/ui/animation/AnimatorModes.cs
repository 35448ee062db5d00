namespace UIAnimation;

/// <summary>How often an animation runs.</summary>
public enum ELoopMode {
    /// <summary>Once.</summary>
    ONCE,
    /// <summary>Again and again, with a pause between.</summary>
    LOOP,
    /// <summary>There and back, with a pause between.</summary>
    PINGPONG
}

/// <summary>What makes the share of the way out of the time.</summary>
public enum EInterpolateMode {
    /// <summary>One ease for all channels.</summary>
    Ease,
    /// <summary>An ease for each channel.</summary>
    IndependentEase,
    /// <summary>A curve for each channel.</summary>
    Curve,
    /// <summary>A curve for each channel.</summary>
    CoordinateCurve
}

/// <summary>What an animation is doing.</summary>
public enum EState {
    /// <summary>Nothing; it costs nothing either.</summary>
    STOP,
    /// <summary>It waits to begin.</summary>
    DELAY,
    /// <summary>It runs forwards.</summary>
    PLAY,
    /// <summary>It waits for its next run.</summary>
    INTERVAL,
    /// <summary>It runs back.</summary>
    PINGPONG
}
