using Engine;

namespace Client.Hud;

/// <summary>Brings what the HUD shows.</summary>
public interface HUD_IResLoader {
    /// <summary>Begins a load; the callback gets the object. Each load ends with one <see cref="UnLoad"/> of its handle.</summary>
    HUD_IResHandle Load(string dataLocation, Action<EngineObject?>? callback);

    /// <summary>Gives a load back, also one that is still on its way.</summary>
    void UnLoad(HUD_IResHandle handle);
}

/// <summary>One load of the HUD.</summary>
public interface HUD_IResHandle {
    bool m_kIsLoaded { get; }
    string m_kDataLocation { get; }
    /// <summary>None until it has come.</summary>
    EngineObject? m_kObject { get; }
}
