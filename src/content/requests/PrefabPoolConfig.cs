/*
 * Holds the pool limits for each kind of template, which PrefabPoolManager looks up when it makes,
 * keeps and cleans up copies. CreateDefault fills the table, and GetTypeConfig falls back to one
 * shared default.
 */
namespace Client.Content;

public sealed class PrefabPoolConfig {
    public readonly Dictionary<PrefabType, PrefabTypePoolConfig> TypeConfigs = [];

    /// <summary>For every kind without limits of its own.</summary>
    public readonly PrefabTypePoolConfig DefaultConfig = new();

    public void SetTypeConfig(PrefabType type, PrefabTypePoolConfig config) {
        // Writes the kind into the caller's own object, which is then stored as it is: one object
        // set for two kinds would name only the later.
        config.PrefabType = type;
        TypeConfigs[type] = config;
    }

    public PrefabTypePoolConfig GetTypeConfig(PrefabType type) => TypeConfigs.GetValueOrDefault(type) ?? DefaultConfig;

    /// <summary>
    /// PT_DEFAULT gets no entry, so it falls back to 30 idle copies per asset, 200 in total and 10
    /// seconds.
    /// </summary>
    public static PrefabPoolConfig CreateDefault() {
        var config = new PrefabPoolConfig();
        config.SetTypeConfig(PrefabType.PT_LOGIC, new() { MaxPoolSizePerAsset = 30, MaxTotalPoolSize = 300, MaxIdleTime = 60 });
        config.SetTypeConfig(PrefabType.PT_UI, new() { MaxPoolSizePerAsset = 20, MaxTotalPoolSize = 200, MaxIdleTime = 120, MaxInstantiatePerFrame = 200 });
        config.SetTypeConfig(PrefabType.PT_MODEL, new() { MaxPoolSizePerAsset = 50, MaxTotalPoolSize = 500, MaxIdleTime = 30 });
        config.SetTypeConfig(PrefabType.PT_GFX, new() { MaxPoolSizePerAsset = 100, MaxTotalPoolSize = 1000, MaxIdleTime = 20 });
        config.SetTypeConfig(PrefabType.PT_PROJECTILE, new() { MaxPoolSizePerAsset = 200, MaxTotalPoolSize = 2000, MaxIdleTime = 10 });
        config.SetTypeConfig(PrefabType.PT_CUTSCENE, new() { MaxPoolSizePerAsset = 10, MaxTotalPoolSize = 50, MaxIdleTime = 300 });
        return config;
    }
}
