using System.Numerics;

namespace Client.Stage;

/// <summary>Decides which effects are hidden when there are too many.</summary>
public interface IRD_GfxLodCondition {
    void Init(RD_GfxLodManager manager);
    void OnUpdate();
    void Uninit();
    /// <summary>Particles; below 0: what the machine can do.</summary>
    int manualBudget { set; }
    void RegisterGfx(RD_Gfx gfx);
    void UnregisterGfx(RD_Gfx gfx);
    void RestoreAllEffects();
    void SetReferencePosition(Vector3 position);
    void ClearReferencePosition();
}
