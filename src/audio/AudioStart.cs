using Client.Base;

namespace Client.Audio;

/// <summary>What the game's sound does at the start, in each frame and at the end.</summary>
public static class AudioStart {
    public static void Join(AreaSteps steps) { }
}
