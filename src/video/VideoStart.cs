using Client.Base;

namespace Client.Video;

/// <summary>What the films do at the start, in each frame and at the end.</summary>
public static class VideoStart {
    public static void Join(AreaSteps steps) { }
}
