using Engine;

namespace Client.UI;

/// <summary>For what the interface is laid out.</summary>
public enum GameOperatingMode {
    /// <summary>Thumbs on glass.</summary>
    MobileMode = 1,
    /// <summary>Mouse and keys.</summary>
    PCMode
}

/// <summary>Something that looks otherwise on phones. It registers with <see cref="UIModeSwitchManager"/> while it is enabled.</summary>
public interface IUIModeSwitchable {
    /// <summary>Takes the look of a mode.</summary>
    void ApplyMode(GameOperatingMode mode);

    /// <summary>What changes with the mode, for tools that can take a step back.</summary>
    EngineObject[] GetUndoTargets();
}

/// <summary>A unit that says what became of it.</summary>
public interface IUIModeSwitchApplyResult {
    /// <summary>Takes the look of a mode.</summary>
    UISwitchApplyResult ApplyModeWithResult(GameOperatingMode mode);
}
