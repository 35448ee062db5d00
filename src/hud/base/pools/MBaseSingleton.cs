namespace Client.Hud;

/// <summary>What is asked of every manager of the HUD.</summary>
public abstract class MBaseSingleton {
    /// <summary>Prepares the manager; true on success.</summary>
    public abstract bool Init();

    /// <summary>Releases what <see cref="Init"/> set up.</summary>
    public abstract void Uninit();

    /// <summary>Init ran, and Uninit has not followed.</summary>
    public abstract bool IsInited { get; }

    /// <summary>The player logged out.</summary>
    public abstract void OnLogout(bool clearAccountData);
}
