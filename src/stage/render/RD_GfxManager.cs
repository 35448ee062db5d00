using Engine;

namespace Client.Stage;

/// <summary>Effects by their numbers. It loads none yet: whoever makes an effect gives it in here.</summary>
public static class RD_GfxManager {
    static readonly List<RD_Gfx> effects = [];

    /// <summary>The number that an effect is known by from now on.</summary>
    public static int Register(RD_Gfx gfx) {
        effects.Add(gfx);
        return gfx.gfxHandleId = effects.Count - 1;
    }

    /// <summary>An effect by its number; none when it is gone, or never was.</summary>
    public static RD_Gfx? FindGfxRegisterData(int id) => (uint)id < (uint)effects.Count && effects[id].Alive() ? effects[id] : null;
}
