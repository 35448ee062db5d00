namespace Engine;

/// <summary>What feeds the machine.</summary>
/// <param name="Level">0 to 1; -1 when there is no battery, or nobody knows.</param>
/// <param name="IsCharging">It is being filled, or is full and at the mains.</param>
public readonly record struct Battery(float Level, bool IsCharging);
