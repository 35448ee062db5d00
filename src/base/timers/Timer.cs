using Client.Base;
using Engine;

namespace Vexmoor.Base;

/// <summary>One delayed or repeated callback. It is cleared once it has completed or was removed, and never carries another one.</summary>
public partial class Timer : IPool, IDisposable, IRenewed {
    double remaining;                                   // in floats, an hour at 144 frames a second would be 21 s late

    public Action? Callback { get; set; }
    /// <summary>Seconds between two firings.</summary>
    public float Delay { get; set; }
    /// <summary>How often it fires; -1 for ever.</summary>
    public int RepeatCount { get; set; }
    /// <summary>Goes on while game time is slowed or stopped.</summary>
    public bool UseRealTime { get; set; }
    public int ExecutedCount { get; set; }
    public float RemainingTime { get => (float)remaining; set => remaining = value; }
    public bool IsCompleted { get; set; }
    public bool IsCancelled { get; set; }
    public int TimerId { get; set; }

    public void Initialize(Action? callback, float delay, int repeatCount, bool useRealTime, int timerId) {
        Callback = callback;
        Delay = delay;
        RepeatCount = repeatCount;
        UseRealTime = useRealTime;
        TimerId = timerId;
        ExecutedCount = 0;
        RemainingTime = delay;
        IsCompleted = false;
        IsCancelled = false;
    }

    /// <summary>Advances the timer, which fires at most once; false when it is done.</summary>
    public bool Update(float deltaTime) {
        if (IsCancelled || IsCompleted || Calls.HasEnded(Callback)) return false;
        remaining -= deltaTime;
        if (remaining > 0) return true;

        try {
            Callback?.Invoke();
        } catch (Exception e) {
            GS_Debug.LogError($"[Timer] Error executing timer {TimerId}: {e.Message}\n{e.StackTrace}");
        }
        ExecutedCount++;
        if (RepeatCount != -1 && ExecutedCount >= RepeatCount) {
            IsCompleted = true;
            return false;
        }
        RemainingTime = Delay;
        return true;
    }

    public void Cancel() => IsCancelled = true;

    public partial void Renew();
    public void Reset() => Renew();
    public virtual void Revive() { }
    public virtual void Dispose() => Renew();

    public override string ToString() =>
        $"Timer[{TimerId}]: Delay={Delay}s, Repeat={RepeatCount}, Executed={ExecutedCount}, Remaining={RemainingTime:F2}s";
}
