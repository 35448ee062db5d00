using Engine;

namespace ZkQS;

/// <summary>Where the quality system reads its tables.</summary>
public static class QS_LoadJson {
    const string Table = "gpuinfodata.json";

    /// <summary>Gives the text of a file of the content; start-up installs it.</summary>
    public static Func<string, string>? LoadStringFromFile;

    /// <summary>The table of graphics processors; none when it is missing or empty.</summary>
    public static string? ReadData() {
        if (LoadStringFromFile is not { } load) {
            QS_DevicesLevel.m_kLog?.LogError("LoadStringFromFile function is null", "");
            return null;
        }
        if (load(Table) is { Length: > 0 } text) return text;
        QS_DevicesLevel.m_kLog?.LogError("load gpuinfodata json data is empty", "");
        return null;
    }
}
