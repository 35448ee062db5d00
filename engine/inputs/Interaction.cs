namespace Engine.Inputs;

/// <summary>How the keys of an action have to be pressed.</summary>
public enum Interaction {
    /// <summary>Performed at the press.</summary>
    None,
    /// <summary>Performed at the press, as without any.</summary>
    Press,
    /// <summary>At the release.</summary>
    Release,
    /// <summary>At both.</summary>
    PressAndRelease,
    /// <summary>At a release soon after the press; 0.2 seconds.</summary>
    Tap,
    /// <summary>At the second release, when no press and no pause takes longer; 0.3 seconds.</summary>
    DoubleTap,
    /// <summary>At a release late after the press; 0.5 seconds.</summary>
    SlowTap,
    /// <summary>As soon as the keys were held this long; 0.4 seconds.</summary>
    Hold
}

/// <summary>What an action tells; the seconds count from the press.</summary>
public readonly record struct ActionEvent(InputAction Action, Interaction Interaction, float Seconds) {
    /// <summary>The player has not let go: the action was switched off, the window lost the keyboard, or a pad is gone.</summary>
    public bool IsTakenAway { get; init; }
}
