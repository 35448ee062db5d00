using System.Diagnostics;
using Vexmoor.Base;

namespace Vexmoor.ZkAsset;

/// <summary>How long loads take, by kind and name, while AppConst.EnableProfile is on. Main thread.</summary>
public sealed class ResourceProfile : Singleton<ResourceProfile> {
    public record struct SampleInfo(string name, uint count, double time);

    readonly Dictionary<(string Kind, string Name), SampleInfo> infos = [];
    readonly Dictionary<(string Kind, string Name), Stack<long>> times = [];

    public void BeginSample(string kind, string name) {
        if (!AppConst.EnableProfile) return;
        if (!times.TryGetValue((kind, name), out var open)) times.Add((kind, name), open = []);
        open.Push(Stopwatch.GetTimestamp());
    }

    public void EndSample(string kind, string name) {
        if (!AppConst.EnableProfile || GetTime(kind, name) is not (>= 0 and var time)) return;
        var before = GetInfo(kind, name);
        infos[(kind, name)] = new(name, before.count + 1, before.time + time);
    }

    /// <summary>Ends the sample that was begun last; its milliseconds, or -1 when there is none.</summary>
    public double GetTime(string kind, string name) =>
        times.TryGetValue((kind, name), out var open) && open.TryPop(out long begun) ? Stopwatch.GetElapsedTime(begun).TotalMilliseconds : -1;

    /// <summary>All samples so far, with their milliseconds together.</summary>
    public SampleInfo GetInfo(string kind, string name) => infos.GetValueOrDefault((kind, name));

    public void Clear() {
        infos.Clear();
        times.Clear();
    }
}
