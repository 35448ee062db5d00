namespace Vexmoor.ZkAsset;

/// <summary>Loads what the manager's records are about. Main thread.</summary>
public interface IAssetLoader : IDisposable {
    void LoadInfo(IRefInfo info);

    /// <summary>It has become urgent.</summary>
    void AdaptInfo(IRefInfo info);

    /// <summary>Loads at once, until the weight of what was loaded is above this; answers that weight.</summary>
    int LoadSynNum(int num);

    /// <summary>Of all that waits.</summary>
    int GetWeight();

    /// <summary>Starts up to so many; answers how many.</summary>
    int LoadAsyncNum(int num);

    /// <summary>Nobody has the record any more.</summary>
    void DelInfo(IRefInfo info);
}
