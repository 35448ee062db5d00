namespace Kestrix.Core.IO;

public interface IScheduledTask {
    PreciseTimeSpan Deadline { get; }

    bool Cancel();
}

/// <summary>Work with a time; the earlier compares as less.</summary>
public interface IScheduledRunnable : IRunnable, IScheduledTask, IComparable<IScheduledRunnable>;
