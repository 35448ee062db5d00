using Engine;

namespace Client.Hud;

/// <summary>One load of the HUD, and how many use it.</summary>
public sealed class UI_HUDResHandle : HUD_IResHandle {
    public EngineObject? m_kObject { get; set; }
    public string m_kDataLocation { get; set; } = "";
    public bool m_kIsLoaded { get; set; }
    /// <summary>The number of the load; 0 or less: there is nothing to give back.</summary>
    public long resId;
    public int m_iRefCount;
    public Action<EngineObject?>? LoadCallback;

    public void IncRefCount() => m_iRefCount++;
    public void DecRefCount() => m_iRefCount--;
}
