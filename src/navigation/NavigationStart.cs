using Client.Base;
using TqSceneSpace;

namespace Client.Navigation;

/// <summary>What the ways through the world do at the start, in each frame and at the end.</summary>
public static class NavigationStart {
    public static void Join(AreaSteps steps) => SpaceLog.SetLogger(new SpaceLogger());
}
