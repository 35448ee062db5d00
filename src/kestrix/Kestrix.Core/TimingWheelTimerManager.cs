namespace Kestrix.Core;

/// <summary>Timers on a wheel of 1024 slots of 10 ms: adding and removing cost the same however many there are.</summary>
public sealed class TimingWheelTimerManager() : SplitTimerManager(new TimingWheelCore(1), new TimingWheelCore(2));
