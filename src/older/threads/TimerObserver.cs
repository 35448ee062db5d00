namespace Brenk.Common;

/// <summary>Tells its observers once a second, on a thread of its own, from its first use on.</summary>
public sealed class TimerObserver : Observable {
    static readonly TimerObserver instance = new();

    readonly Timer timer;

    TimerObserver() => timer = new(_ => Tick(), null, 0, 1000);

    public static TimerObserver GetInstance() => instance;

    /// <summary>For good.</summary>
    public void StopTimer() => timer.Dispose();

    internal void Tick() {
        changed = true;
        notifyObservers();
    }
}
