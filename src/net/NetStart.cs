using Client.Base;

namespace Client.Net;

/// <summary>What the connection to the game's servers does at the start, in each frame and at the end.</summary>
public static class NetStart {
    public static void Join(AreaSteps steps) { }
}
