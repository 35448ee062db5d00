using Engine.Effects;

namespace Client.Stage;

/// <summary>What an effect costs, and how much it matters.</summary>
public static class RD_GfxLodCalculator {
    const string Copy = "(Clone)";
    const int WithoutParticles = 5;
    internal const int MostScore = 12;

    /// <summary>The name of its template.</summary>
    public static string GetPrefabKey(RD_Gfx gfx) {
        string name = gfx.SceneObject.Name;
        int copy = name.IndexOf(Copy, StringComparison.Ordinal);
        return copy > 0 ? name[..copy].TrimEnd() : name;
    }

    /// <summary>Once for each object.</summary>
    public static void InitLodData(RD_Gfx gfx, RD_GfxLodOverrideTable? overrideTable) {
        if (gfx.gfxLodInitialized) return;
        if (overrideTable?.Get(GetPrefabKey(gfx)) is { } entry) {
            gfx.gfxImportance = entry.importance;
            gfx.gfxEffectType = entry.effectType;
            gfx.gfxPriorityBonus = entry.priorityBonus;
        } else gfx.gfxImportance = GfxImportance.NeverDowngrade;
        gfx.gfxParticleSystems = [.. gfx.SceneObject.GetAllBelow<ParticleEmitter>()];
        gfx.gfxParticleSystemMaxCounts = Array.ConvertAll(gfx.gfxParticleSystems, static system => system.MaxParticles);
        gfx.isLoop = Array.Exists(gfx.gfxParticleSystems, static system => system.Loops);
        int sum = gfx.gfxParticleSystemMaxCounts.Sum();
        gfx.gfxCachedParticleCount = sum < 1 ? WithoutParticles : sum;
        gfx.gfxLodInitialized = true;
    }

    /// <summary>Whatever may be left out counts the same: nothing reads the other two scores of the settings.</summary>
    public static int ComputeScore(RD_Gfx gfx, GfxSceneType sceneType, RD_GfxLodConfig config) =>
        gfx.gfxImportance == GfxImportance.NeverDowngrade ? MostScore : config.scoreLow;
}
