using Kestrix.Core;
using TimerCallback = Kestrix.Core.TimerCallback;

namespace Kestrix.GameHost;

/// <summary>Timers that end with their entity.</summary>
public partial class ServerEntity {
    HashSet<ulong>? _timers;

    public ulong AddTimer(TimeSpan timespan, TimerCallback cb) => Own(TimerManager.Instance.AddTimer(timespan, id => {
        if (_timers?.Remove(id) == true) cb(id);
    }));

    public ulong AddRepeatTimer(TimeSpan timespan, TimerCallback cb) => Own(TimerManager.Instance.AddRepeatTimer(timespan, cb));

    /// <summary>False for a timer that has fired, or isn't the entity's.</summary>
    public bool RemoveTimer(ulong timerId) => _timers?.Remove(timerId) == true && TimerManager.Instance.RemoveTimer(timerId);

    ulong Own(ulong timerId) {
        if (IsDestroyed()) TimerManager.Instance.RemoveTimer(timerId); // nobody would end it any more
        else (_timers ??= []).Add(timerId);
        return timerId;
    }

    void RemoveAllTimers() {
        foreach (ulong id in _timers ?? []) TimerManager.Instance.RemoveTimer(id);
        _timers = null;
    }
}
