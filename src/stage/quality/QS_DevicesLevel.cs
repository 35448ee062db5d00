using System.Text.Json;
using Engine;
using Engine.Graphics;

namespace ZkQS;

/// <summary>How much this machine can do: graded once by the name of its graphics processor, unless somebody chooses.</summary>
public sealed class QS_DevicesLevel {
    public delegate void QualityChangeHandler(int lv);

    static QS_DevicesLevel? instance;

    /// <summary>Changes the level that the graphics processor was given.</summary>
    public static Func<int, int>? GetGpuLevelPostProcess;
    public static DevicesLevelLogger? m_kLog;

    /// <summary>The quality has another level from now on.</summary>
    public event QualityChangeHandler? QualityChange;

    public int minQualityLevel, maxQualityLevel = (int)QualityGradeType.VeryHigh;

    /// <summary>The grade in force, and the one that the machine itself deserves.</summary>
    public QualityGradeType _hardwareGradeType = QualityGradeType.None, _hardwareGradeAdeviceType = QualityGradeType.None;

    public bool isMemorySizeVeryLow;
    public string gpuName, gpuID = "";
    public int systemMemorySize;

    internal QS_DevicesLevel() {
        (gpuName, systemMemorySize) = (App.Device.GraphicsName, App.Device.MemoryMegabytes);
        m_kLog ??= new PlainLog();
        isMemorySizeVeryLow = systemMemorySize <= 2099;
        if (gpuName.Length == 0) return;
        int level = GetGpuLevel();
        SetAdeviceHardwareLevel(GetGpuLevelPostProcess.Ask(level, level));
    }

    /// <summary>The first call grades the machine.</summary>
    public static QS_DevicesLevel GetInstance() => instance ??= new();

    /// <summary>The same, without grading: none before the first call.</summary>
    internal static QS_DevicesLevel? Graded => instance;

    public QualityGradeType GetQualityLevel() => _hardwareGradeType;

    public QualityGradeType GetAdviceQualityLevel() => _hardwareGradeAdeviceType;

    public bool IsMemoryVeryLow() => isMemorySizeVeryLow;

    /// <summary>Sets the grade in force.</summary>
    public void SetHardwareLevel(int level) {
        level = ClampLevel(level);
        if (_hardwareGradeType == (QualityGradeType)level) return;
        _hardwareGradeType = (QualityGradeType)level;
        OnQualityChange(level);
    }

    /// <summary>Notes what the machine deserves. The first such advice also sets the grade in force.</summary>
    public void SetAdeviceHardwareLevel(int level) {
        level = ClampLevel(level);
        if (_hardwareGradeAdeviceType == (QualityGradeType)level) return;
        _hardwareGradeAdeviceType = (QualityGradeType)level;
        if (_hardwareGradeType == QualityGradeType.None) SetHardwareLevel(level);
    }

    public int ClampLevel(int level) => Math.Clamp(level, minQualityLevel, maxQualityLevel);

    public void OnQualityChange(int lv) => QualityChange.Each(one => one(lv));

    /// <summary>Compute programs, and a machine that is good enough for what they are used for.</summary>
    public bool IsSupportComputeShader() =>
        Gpu.IsPresent && _hardwareGradeAdeviceType >= QualityGradeType.High && Gpu.Limit(GpuLimit.GroupThreads) >= 1024
        && Gpu.Limit(GpuLimit.VertexBuffers) >= 1 && Gpu.Limit(GpuLimit.ComputeBuffers) >= 8 && Gpu.Supports(TextureFormat.Rgba32Float);

    /// <summary>Forgets everybody who listens.</summary>
    public void UnInit() => (QualityChange, m_kLog) = (null, null);

    /// <summary>0 to 4 by the table: the first family in the name, then the number of the model.</summary>
    int GetGpuLevel() {
        const int unknown = 1;
        if (Table() is not { } list) {
            m_kLog?.LogWarning(" GPUList Data is missing ");
            return unknown;
        }
        foreach (var family in list.GPUInfo) {
            int at = gpuName.IndexOf(family.Name, StringComparison.OrdinalIgnoreCase);
            if (at < 0) continue;
            gpuID = string.Concat((at + family.Name.Length < gpuName.Length ? gpuName[(at + family.Name.Length)..] : "0").Where(char.IsAsciiDigit));
            int model = int.TryParse(gpuID, out int number) ? number : 0;
            return Reaches(family.maxBound) ? 4 : Reaches(family.highBound) ? 3 : Reaches(family.midBound) ? 2 : Reaches(family.lowBound) ? 1 : 0;

            bool Reaches(int bound) => bound == -1 || bound != 0 && model >= bound;
        }
        m_kLog?.LogWarning($"No family of graphics processors is known for \"{gpuName}\": grade {unknown}");
        return unknown;
    }

    static GPUList? Table() {
        if (QS_LoadJson.ReadData() is not { } text) return null;
        try { return Json.Read<GPUList>(text); }
        catch (JsonException e) {
            m_kLog?.LogError($"try parse {text} gpu info json error: ", e.Message);
            return null;
        }
    }

    sealed class PlainLog : DevicesLevelLogger {
        public void LogError(string message, string e) => Log.Error(message + e);
        public void LogWarning(string message) => Log.Warning(message);
    }
}
