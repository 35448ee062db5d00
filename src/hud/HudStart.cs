using Client.Base;

namespace Client.Hud;

/// <summary>What the plates, numbers and maps do at the start, in each frame and at the end.</summary>
public static class HudStart {
    public static void Join(AreaSteps steps) { }
}
