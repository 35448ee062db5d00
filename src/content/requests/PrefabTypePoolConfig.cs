namespace Client.Content;

/// <summary>The limits of one kind. Times are in seconds.</summary>
public sealed class PrefabTypePoolConfig {
    public PrefabType PrefabType;
    public int MaxPoolSizePerAsset = 30, MaxTotalPoolSize = 200;
    public float MaxIdleTime = 10;
    public int MaxInstantiatePerFrame = 100, MaxDestroyPerFrame = 20;
    public bool EnableAutoClean = true;
    public float AutoCleanInterval = 5;
}
