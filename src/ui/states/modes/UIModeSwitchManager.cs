using Engine;

namespace Client.UI;

/// <summary>Tells everything that looks otherwise on phones in which mode the game is played. What comes later takes the mode of that time.</summary>
public static class UIModeSwitchManager {
    static readonly List<IUIModeSwitchable> s_Registered = [];
    static readonly HashSet<IUIModeSwitchable> s_RegisterApplying = [];
    static GameOperatingMode s_eCurrentMode = GameOperatingMode.MobileMode;
    static bool s_bModeExplicit, s_bApplying;

    /// <summary>Hears of a change before the units do.</summary>
    public static Action<IUIModeSwitchable[]>? BeforeSetModeApply { get; set; }

    /// <summary>What became of the last change.</summary>
    public static UISwitchApplyResult LastApplyResult { get; set; }

    /// <summary>The mode that was set last.</summary>
    public static GameOperatingMode CurrentMode => s_eCurrentMode;

    /// <summary>Somebody has set the mode.</summary>
    public static bool IsModeExplicit => s_bModeExplicit;

    /// <summary>The mode that was set last.</summary>
    public static GameOperatingMode GetCurrentMode() => s_eCurrentMode;

    /// <summary>Puts the whole interface into a mode.</summary>
    public static void SetMode(GameOperatingMode mode) => SetModeWithResult(mode);

    /// <summary>Puts the whole interface into a mode, and says what became of it.</summary>
    public static UISwitchApplyResult SetModeWithResult(GameOperatingMode mode) => LastApplyResult = Set(mode);

    /// <summary>Called by a unit that is enabled: it takes the present mode at once.</summary>
    public static void Register(IUIModeSwitchable? unit) {
        if (IsNullOrDestroyed(unit)) return;
        if (!s_Registered.Contains(unit!)) s_Registered.Add(unit!);
        if (!s_RegisterApplying.Add(unit!)) return;     // it does so at this moment
        try { ApplyMode(unit!, s_eCurrentMode); }
        finally { s_RegisterApplying.Remove(unit!); }
    }

    /// <summary>Called by a unit that is disabled.</summary>
    public static void Unregister(IUIModeSwitchable? unit) {
        if (unit == null) return;
        s_Registered.Remove(unit);
        s_RegisterApplying.Remove(unit);
    }

    /// <summary>Puts one unit into a mode.</summary>
    public static UISwitchApplyResult ApplyMode(IUIModeSwitchable unit, GameOperatingMode mode) {
        try {
            if (unit is IUIModeSwitchApplyResult telling) return telling.ApplyModeWithResult(mode);
            unit.ApplyMode(mode);
            return default;
        } catch (Exception e) {
            Log.Warning("[UIModeSwitchManager] apply failed: " + e.Message, unit as EngineObject);
            return UISwitchApplyResult.Failed(0, UISwitchFailureCode.UnexpectedException);
        }
    }

    /// <summary>There is no unit any more.</summary>
    public static bool IsNullOrDestroyed(IUIModeSwitchable? unit) => unit == null || unit is EngineObject o && !o.Alive();

    /// <summary>As at the very beginning.</summary>
    public static void ResetForEditor() {
        s_Registered.Clear();
        s_RegisterApplying.Clear();
        (s_bModeExplicit, s_bApplying, s_eCurrentMode) = (false, false, GameOperatingMode.MobileMode);
    }

    static UISwitchApplyResult Set(GameOperatingMode mode) {
        if (mode is not (GameOperatingMode.MobileMode or GameOperatingMode.PCMode))
            return new(UISwitchApplyStatus.NotApplicable, 0, UISwitchFailureCode.InvalidState);
        (s_eCurrentMode, s_bModeExplicit) = (mode, true);
        if (s_bApplying) return new(UISwitchApplyStatus.Deferred, 0, UISwitchFailureCode.ReentrantConflict);
        s_bApplying = true;
        try { return ApplyToAll(mode); }
        finally { s_bApplying = false; }
    }

    static UISwitchApplyResult ApplyToAll(GameOperatingMode mode) {
        IUIModeSwitchable[] units = [.. s_Registered];
        try { BeforeSetModeApply?.Invoke(units); } catch (Exception e) { Log.Warning("[UIModeSwitchManager] BeforeSetModeApply: " + e.Message); }
        UISwitchApplyResult result = default;
        foreach (var unit in units)
            if (IsNullOrDestroyed(unit)) s_Registered.Remove(unit);
            else result = result.Combine(ApplyMode(unit, mode));
        return result;
    }
}
