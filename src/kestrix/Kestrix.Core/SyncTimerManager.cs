namespace Kestrix.Core;

/// <summary>Timers in groups of one exact deadline, the earliest group first.</summary>
public sealed class SyncTimerManager() : SplitTimerManager(new SyncTimerManagerInternal(), new SyncTimerManagerNoOffset());
