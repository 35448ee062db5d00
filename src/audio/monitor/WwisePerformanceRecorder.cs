/*
 * Samples the performance monitor at a set interval while recording is on, and keeps the rows in
 * one list in memory, oldest first. OnUpdate drives it through RecordCurrentData, which drops the
 * oldest row once the limit is passed. ExportToCSV, GetRecords and GetStatistics read that same
 * list, so they see only what is still kept. Starting and stopping leave the list alone;
 * ClearRecords empties it.
 */
using System.Globalization;
using Client.Content;
using Engine;
using Engine.Scenes;

namespace WwisePerformance;

/// <summary>Keeps the last looks at the sound engine, and writes them to a table.</summary>
public sealed partial class WwisePerformanceRecorder : Component {
    /// <summary>Begins by itself.</summary>
    [Stored] public bool bEnableRecording;
    /// <summary>Seconds.</summary>
    [Stored] public float fRecordInterval = 1;
    [Stored] public int iMaxRecordCount = 1000;
    [Stored] public string kExportFilePrefix = "wwise_performance";
    [Stored] public bool bAutoExportOnQuit;

    readonly List<WwisePerformanceData> m_tRecordList = [];
    float m_fRecordTimer;

    public bool IsRecording { get; private set; }
    public int RecordCount => m_tRecordList.Count;

    protected override void OnStart() { if (bEnableRecording) StartRecording(); }

    protected override void OnUpdate() {
        // Time adds up only while recording, because the first test ends the condition early; a
        // part left by StopRecording counts on after the next start.
        if (!IsRecording || (m_fRecordTimer += Time.Delta) < fRecordInterval) return;
        RecordCurrentData();
        // Set to zero, so the excess is dropped: frames of 0.4 s and an interval of 1 give a row
        // every 1.2 s.
        m_fRecordTimer = 0;
    }

    protected override void OnQuit() { if (bAutoExportOnQuit && RecordCount > 0) ExportToCSV(); }

    public void StartRecording() {
        if (IsRecording) return;
        IsRecording = true;
        Log.Info("[WwisePerformanceRecorder] 性能记录已启动");
    }

    public void StopRecording() {
        if (!IsRecording) return;
        IsRecording = false;
        Log.Info($"[WwisePerformanceRecorder] 性能记录已停止，共记录 {RecordCount} 条数据");
    }

    /// <summary>Keeps the monitor's last look, if it is looking.</summary>
    public void RecordCurrentData() {
        // A missing or stopped monitor adds no row, but OnUpdate still waits a whole interval
        // before it asks again.
        if (WwisePerformanceMonitor.Instance is not { IsMonitoring: true } monitor) return;
        m_tRecordList.Add(monitor.GetCurrentData());
        if (RecordCount > iMaxRecordCount) m_tRecordList.RemoveAt(0);
    }

    public void ClearRecords() {
        m_tRecordList.Clear();
        Log.Info("[WwisePerformanceRecorder] 记录已清空");
    }

    public List<WwisePerformanceData> GetRecords() => [.. m_tRecordList];

    /// <summary>Gives the file that was written, or none.</summary>
    public string? ExportToCSV(string? kCustomPath = null) {
        if (RecordCount == 0) {
            Log.Warning("[WwisePerformanceRecorder] 没有性能数据可导出");
            return null;
        }
        string file = $"{kExportFilePrefix}_{DateTime.Now.ToString("yyyyMMdd_HHmmss", CultureInfo.InvariantCulture)}.csv";
        string path = !string.IsNullOrEmpty(kCustomPath) ? kCustomPath : Path.Combine(RuntimeConst.PersistentDataPath, file);
        // Select is lazy, so ToCSV runs inside this try as well; failures other than the four
        // kinds caught below reach the caller.
        try { File.WriteAllLines(path, m_tRecordList.Select(static r => r.ToCSV()).Prepend(WwisePerformanceData.GetCSVHeader())); }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException or ArgumentException or NotSupportedException) {
            Log.Error($"[WwisePerformanceRecorder] 导出 CSV 失败: {e.Message}");
            return null;
        }
        Log.Info($"[WwisePerformanceRecorder] 性能数据已导出到: {path}");
        return path;
    }

    public WwisePerformanceStatistics GetStatistics() {
        // Average, Max and Min throw on an empty list, so no rows give all zeros.
        if (RecordCount == 0) return default;
        uint count = (uint)RecordCount;
        // Voices and events are divided as whole numbers and lose the fraction: 3, 4 and 4 voices
        // average 11 / 3 = 3.
        return new() {
            iSampleCount = RecordCount,
            fAvgCPU = m_tRecordList.Average(static r => r.fTotalCPU),
            fMaxCPU = m_tRecordList.Max(static r => r.fTotalCPU),
            fMinCPU = m_tRecordList.Min(static r => r.fTotalCPU),
            fAvgPluginCPU = m_tRecordList.Average(static r => r.fPluginCPU),
            uiAvgVoices = (uint)(m_tRecordList.Sum(static r => r.uiTotalVoices) / count),
            uiMaxVoices = m_tRecordList.Max(static r => r.uiTotalVoices),
            uiMinVoices = m_tRecordList.Min(static r => r.uiTotalVoices),
            uiAvgEvents = (uint)(m_tRecordList.Sum(static r => r.uiActiveEvents) / count)
        };
    }
}
