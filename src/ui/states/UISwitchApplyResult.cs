namespace Client.UI;

/// <summary>What became of a wish for a state.</summary>
public enum UISwitchApplyStatus {
    /// <summary>Nobody has looked.</summary>
    Unverified,
    /// <summary>The state was applied.</summary>
    Applied,
    /// <summary>It was there already.</summary>
    Unchanged,
    /// <summary>There is no such state for this unit.</summary>
    NotApplicable,
    /// <summary>See <see cref="UISwitchFailureCode"/>.</summary>
    Failed,
    /// <summary>Another state is being applied at this moment.</summary>
    Deferred,
    /// <summary>A later wish came first.</summary>
    Superseded
}

/// <summary>Why a state wasn't applied.</summary>
public enum UISwitchFailureCode {
    /// <summary>It was.</summary>
    None,
    /// <summary>There is no state of this number.</summary>
    InvalidState,
    /// <summary>There is nothing to switch.</summary>
    MissingTarget,
    /// <summary>The stored states can't be read.</summary>
    InitializationFailed,
    /// <summary>Code threw.</summary>
    UnexpectedException,
    /// <summary>It was asked for inside of another change.</summary>
    ReentrantConflict,
    /// <summary>What has to happen before didn't.</summary>
    PreparationFailed
}

/// <summary>What became of a wish for a state, for one unit or for several together.</summary>
public readonly record struct UISwitchApplyResult(UISwitchApplyStatus Status, int TargetIndex, UISwitchFailureCode Failure) {
    /// <summary>The unit is as it should be.</summary>
    public bool Succeeded => Status is UISwitchApplyStatus.Applied or UISwitchApplyStatus.Unchanged or UISwitchApplyStatus.NotApplicable;

    /// <summary>A failure.</summary>
    public static UISwitchApplyResult Failed(int index, UISwitchFailureCode code) => new(UISwitchApplyStatus.Failed, index, code);

    /// <summary>The one of two results that says more: failures first, then what was put off, then what was applied.</summary>
    public UISwitchApplyResult Combine(UISwitchApplyResult other) {
        foreach (var status in (ReadOnlySpan<UISwitchApplyStatus>)[UISwitchApplyStatus.Failed, UISwitchApplyStatus.Deferred, UISwitchApplyStatus.Applied]) {
            if (Status == status) return this;
            if (other.Status == status) return other;
        }
        return Status == UISwitchApplyStatus.Unverified ? other : this;
    }
}
