using Engine;
using Engine.Graphics;
using Vexmoor;
using Vexmoor.Base;

namespace ZkQS;

/// <summary>Figures of the running program, for tools and scripts.</summary>
public class QS_ProfilerRecord : Singleton<QS_ProfilerRecord> {
    public delegate double DoubleProfilerDelegate();

    public delegate int UnitProfilerDelegate(int type);

    readonly Dictionary<string, RecorderGroup> recordersMap = [];
    float deltaTime;
    int _fpsCount;

    /// <summary>Kilobytes that the scripts use; start-up installs it.</summary>
    public DoubleProfilerDelegate? LuaMemory;

    /// <summary>Units of a type that are in use, and that are kept; start-up installs them.</summary>
    public UnitProfilerDelegate? UnitNowUseCount, UnitPoolCount;

    /// <summary>Frames of the last second.</summary>
    public int fps;

    public void Update() {
        _fpsCount++;
        deltaTime += Time.RealDelta;
        if (deltaTime > 1) (fps, _fpsCount, deltaTime) = (_fpsCount, 0, 0);
        foreach (var group in recordersMap.Values) if (group.IsStart()) foreach (var recorder in group.Recorders.Values) recorder.Step(Time.RealDelta);
    }

    // ---- figures of the last frame ----

    public long SetPassCalls() => Gpu.LastFrame.MaterialChanges;
    public long DrawCalls() => Gpu.LastFrame.Draws;
    public long Batches() => Gpu.LastFrame.Draws;
    public long Triangles() => Gpu.LastFrame.Triangles;
    public long Vertices() => Gpu.LastFrame.Vertices;
    public long RenderTextureUsedCount() => Gpu.LastFrame.Targets;
    public long RenderTextureUsedMemory() => Gpu.LastFrame.TargetBytes;
    public long TextureUsedCount() => Gpu.LastFrame.Textures;
    public long TextureTotalCount() => Gpu.LastFrame.Textures;
    public long TextureUsedMemory() => Gpu.LastFrame.TextureBytes;
    public long TextureTotalMemory() => Gpu.LastFrame.TextureBytes;

    /// <summary>Bytes of the program's objects, and of what lies on the graphics card.</summary>
    public long TotalUsedMemory() => GC.GetTotalMemory(false) + OnCard;

    public long TotalReservedMemory() => GC.GetGCMemoryInfo().TotalCommittedBytes + OnCard;

    /// <summary>Bytes that the system gives this program.</summary>
    public long SystemUsedMemory() => Environment.WorkingSet;

    public int FPS() => fps;
    public double GetLuaMemory() => LuaMemory.Ask(one => one(), 0);
    public int GetUnitNowUseCount(int type) => UnitNowUseCount.Ask(one => one(type), 0);
    public int GetUnitPoolCount(int type) => UnitPoolCount.Ask(one => one(type), 0);

    /// <summary>-1: nothing here tells it.</summary>
    public double Temperature() => -1;
    public double PssMemory() => -1;

    static long OnCard => Gpu.LastFrame.TextureBytes + Gpu.LastFrame.TargetBytes + Gpu.LastFrame.BufferBytes;

    // ---- records over a time, by title ----

    /// <summary>Takes the place of another group with the same title, whose recorders go. The same one begins anew.</summary>
    public void StartRecord(string title, RecorderGroup group) {
        if (recordersMap.GetValueOrDefault(title) == group) { RestartRecord(title); return; }
        ClearRecord(title);
        foreach (var recorder in group.Recorders.Values)
            if (recorder.interval <= 0)
                GS_Debug.LogError($"{title}{recorder.recordType}recordInterval Cant lease than 0");
        group.Start();
        recordersMap.Add(title, group);
    }

    public void StopRecord(string title) => recordersMap.GetValueOrDefault(title)?.Stop();

    /// <summary>From the beginning.</summary>
    public void RestartRecord(string title) {
        if (!recordersMap.TryGetValue(title, out var group)) return;
        group.Reset();
        group.Start();
    }

    public void ClearRecord(string title) { if (recordersMap.Remove(title, out var group)) group.Clear(); }

    public void ClearAllRecords() {
        foreach (var group in recordersMap.Values) group.Clear();
        recordersMap.Clear();
    }

    public bool TryGetRecorder(string title, int id, out Recorder? recorder) => (recorder = recordersMap.GetValueOrDefault(title)?.GetRecorder(id)) != null;

    /// <summary>False also before the first sample.</summary>
    public bool TryGetRecorderAvg(string title, int id, out double value) {
        bool found = TryGetRecorder(title, id, out var recorder) && recorder!.GetTotalTimes() > 0;
        value = found ? recorder!.GetTotalValue() / recorder.GetTotalTimes() : -1;
        return found;
    }

    public bool TryGetRecorderMax(string title, int id, out double value) {
        bool found = TryGetRecorder(title, id, out var recorder);
        value = found ? recorder!.GetMaxValue() : -1;
        return found;
    }

    public bool TryGetRecorderMin(string title, int id, out double value) {
        bool found = TryGetRecorder(title, id, out var recorder);
        value = found ? recorder!.GetMinValue() : -1;
        return found;
    }

    public void Clear() { }
    public void InitAndroidRecord() { }
    public void DestroyAndroidRecord() { }
}
