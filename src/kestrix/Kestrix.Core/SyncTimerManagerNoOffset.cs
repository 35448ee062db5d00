namespace Kestrix.Core;

/// <summary>The half of the even ids; nothing adds to it.</summary>
sealed class SyncTimerManagerNoOffset() : SyncTimerManagerInternal(2) {
    public override ulong AddTimer(TimeSpan delay, TimerCallback callback) => throw new NotImplementedException();

    public override ulong AddRepeatTimer(TimeSpan delay, TimerCallback callback) => throw new NotImplementedException();
}
