using Client.Content;
using Engine;

namespace Client.Stage;

/// <summary>Who caused an effect.</summary>
public enum GfxCasterTag { Scene, Self, Ally, EnemyPlayer, Mob, Boss }

/// <summary>Effects by their numbers. It loads none yet: whoever makes an effect gives it in here.</summary>
public sealed class RD_GfxManager {
    static readonly List<RD_Gfx> effects = [];

    public static RD_GfxManager Instance { get; } = new();

    public GfxLevel m_eGfxLevel = GfxLevel.High;

    /// <summary>The number that an effect is known by from now on.</summary>
    public static int Register(RD_Gfx gfx) {
        effects.Add(gfx);
        return gfx.gfxHandleId = effects.Count - 1;
    }

    /// <summary>An effect by its number; none when it is gone, or never was.</summary>
    public static RD_Gfx? FindGfxRegisterData(int id) => (uint)id < (uint)effects.Count && effects[id].Alive() ? effects[id] : null;

    public RD_Gfx? FindGfxRegisterEntity(long iGfxID) => FindGfxRegisterData((int)iGfxID);

    public int RegisterGfx(RD_Gfx kGfx, bool bAutoDestroy, float fLifeTime, float fPlaySpeed) => kGfx.gfxHandleId;

    public void UnRegisterGfx(long iGfxID, bool mayDelay = true) { if (FindGfxRegisterEntity(iGfxID) is { } gfx) gfx.SceneObject.Active = false; }

    public void ReStart(long iGfxID) { }
}
