namespace Vexmoor.Base;

/// <summary>What the start-up sequence and the scripts ask of every plain manager.</summary>
public abstract class BaseSingleton {
    /// <summary>Prepares the manager; true on success.</summary>
    public abstract bool Init();

    /// <summary>Releases what <see cref="Init"/> set up.</summary>
    public abstract void Uninit();

    /// <summary>Init ran, and Uninit has not followed.</summary>
    public abstract bool IsInited { get; }

    /// <summary>The player logged out.</summary>
    public abstract void OnLogout(bool clearAccountData = true);
}
