namespace Client.Tools;

/// <summary>What an analysis looks at.</summary>
public enum EAnalyzeType { ALLFUNC, DEFINEFUNC, PROFILESAMPLE, CONFIGFUNC }

/// <summary>What begins and ends.</summary>
public enum EBeginEndType { LOG = 1, ANALYZE = 2 }

/// <summary>An analysis leaves it out.</summary>
[AttributeUsage(AttributeTargets.All)]
public sealed class HideAnalysisAttribute : Attribute;

/// <summary>For tests.</summary>
[AttributeUsage(AttributeTargets.All)]
public sealed class TestInjectAttribute : Attribute;

/// <summary>Measured by its own name.</summary>
[AttributeUsage(AttributeTargets.All)]
public sealed class ProfilerSampleAttribute : Attribute;

/// <summary>Its cost is summed up.</summary>
[AttributeUsage(AttributeTargets.All)]
public sealed class FunctionAnalysisAttribute : Attribute;

/// <summary>Measured by another name.</summary>
[AttributeUsage(AttributeTargets.All)]
public sealed class ProfilerSampleWithDefineNameAttribute(string beginFuncName) : Attribute { public string Param1 => beginFuncName; }

/// <summary>How the files of a test are called.</summary>
public static class ConstString {
    public const string MonitorBegin = "开始监控", Monitoring = "监控中", MonitorStop = "停止监控", BinaryExt = ".data", TextExt = ".txt";
    public const string LogPrefix = "log_", DevicePrefix = "device_", TestPrefix = "test_", MonitorPrefix = "monitor_", FuncAnalysisPrefix = "funcAnalysis_",
        FuncCodeAnalysisPrefix = "funcCodeAnalysis_", CPUTemperaturePrefix = "cpuTemperature_", PowerConsumePrefix = "powerConsume_";
}
