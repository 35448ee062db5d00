namespace Client.Hud;

/// <summary>An object that readies and clears itself when it leaves a pool and comes back.</summary>
public interface IActionObjectPool {
    /// <summary>It leaves the pool.</summary>
    void Get();

    /// <summary>It goes back.</summary>
    void Release();

    /// <summary>It ends.</summary>
    void Destory();
}
