/*
 * Samples the running program over windows of frames or seconds and keeps the maximum, minimum,
 * sum and count. QS_ProfilerRecord.Update calls Step on the recorders of started groups; when a
 * window is full, Step hands one value to RecordResult and begins the next. A stopped group keeps
 * its half-run window, which goes on after Start.
 */
namespace ZkQS;

/// <summary>What a recorder samples.</summary>
public enum ProfilerRecordType { Fps, PssMemory, Temperature }

/// <summary>What the length of a window is counted in.</summary>
public enum ProfilerIntervalUnit { Frame, Second }

/// <summary>The samples of a recorder so far.</summary>
public sealed class RecordResult {
    /// <summary>
    /// The extremes start at the far ends so that the first sample replaces both; until then
    /// GetMaxValue gives double.MinValue.
    /// </summary>
    public double maxValue = double.MinValue, minValue = double.MaxValue, totalValue;
    public long totalTimes;

    internal void Add(double sample) {
        (maxValue, minValue) = (Math.Max(maxValue, sample), Math.Min(minValue, sample));
        totalValue += sample;
        totalTimes++;
    }
}

/// <summary>Takes a sample at the end of each window.</summary>
public sealed class Recorder(ProfilerRecordType type, ProfilerIntervalUnit unit, double interval, int id) {
    public readonly ProfilerRecordType recordType = type;
    public readonly ProfilerIntervalUnit intervalUnit = unit;
    public readonly double interval = interval;
    public readonly int recorderID = id;

    public RecordResult result = new();

    double deltaInterval;                               // of the window that runs
    int frames;
    double seconds;

    public long GetTotalTimes() => result.totalTimes;
    public double GetTotalValue() => result.totalValue;
    public double GetMaxValue() => result.maxValue;
    public double GetMinValue() => result.minValue;

    /// <summary>
    /// Puts a new result in place, so a reference taken earlier keeps the old figures.
    /// </summary>
    public void Reset() => (deltaInterval, frames, seconds, result) = (0, 0, 0, new());

    internal void Step(double delta) {
        frames++;
        seconds += delta;
        deltaInterval += intervalUnit == ProfilerIntervalUnit.Frame ? 1 : delta;
        // What exceeds the interval is dropped, not carried over: with 1 second and steps of 0.4,
        // the window closes at 1.2 after 3 frames, and 3 / 1.2 = 2.5 per second. An interval of 0
        // or less gives a sample at each step.
        if (deltaInterval < interval) return;
        result.Add(recordType == ProfilerRecordType.Fps ? frames / seconds : -1);       // nothing here tells memory or temperature
        (deltaInterval, frames, seconds) = (0, 0, 0);
    }
}

/// <summary>Recorders that start and stop together.</summary>
public sealed class RecorderGroup {
    bool isStart = true;

    internal readonly Dictionary<int, Recorder> Recorders = [];

    /// <summary>
    /// An id already in use gets a fresh recorder, and the samples of the old one leave the group
    /// with it.
    /// </summary>
    public void AddRecorder(int id, ProfilerRecordType type, ProfilerIntervalUnit unit, float interval) => Recorders[id] = new(type, unit, interval, id);

    public Recorder? GetRecorder(int id) => Recorders.GetValueOrDefault(id);

    public void Start() => isStart = true;
    public void Stop() => isStart = false;
    public bool IsStart() => isStart;

    public void Reset() { foreach (var recorder in Recorders.Values) recorder.Reset(); }

    public void Clear() => Recorders.Clear();
}
