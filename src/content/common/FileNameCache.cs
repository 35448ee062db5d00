using Engine;

namespace Client.Content;

/// <summary>One number from 1 on for each file name, so that lists of files hold numbers instead of texts. Any thread.</summary>
public static class FileNameCache {
    const int DefaultCapacity = 1_000;                  // grows with the names: most runs meet a few thousand

    static readonly Lock access = new();
    static List<string> s_IndexToFileName = [""];       // 0 is no name
    static Dictionary<string, int> s_FileNameToIndex = [];
    static volatile bool s_IsInitialized;
    [ThreadStatic] static string? t_lastFileName;
    [ThreadStatic] static int t_lastFileNameIndex;

    /// <summary>Only the first call counts.</summary>
    public static void Initialize(int capacity) {
        lock (access) {
            if (s_IsInitialized) return;
            (s_IndexToFileName, s_FileNameToIndex) = (new(capacity + 1) { "" }, new(capacity, StringComparer.Ordinal));
            s_IsInitialized = true;
        }
        Log.Info($"[FileNameCache] Initialized with capacity: {capacity}");
    }

    public static void EnsureInitialized() { if (!s_IsInitialized) Initialize(DefaultCapacity); }

    /// <summary>0 for no name.</summary>
    public static int GetOrRegisterIndex(string? fileName) => IndexOf(fileName, register: true);

    /// <summary>0 for a name that nobody registered.</summary>
    public static int TryGetIndex(string? fileName) => IndexOf(fileName, register: false);

    public static string? GetFileName(int index) {
        if (index < 1) return null;
        EnsureInitialized();
        lock (access) return index < s_IndexToFileName.Count ? s_IndexToFileName[index] : null;
    }

    static int IndexOf(string? fileName, bool register) {
        if (string.IsNullOrEmpty(fileName)) return 0;
        if (fileName == t_lastFileName) return t_lastFileNameIndex;
        EnsureInitialized();
        int index;
        lock (access) {
            if (!s_FileNameToIndex.TryGetValue(fileName, out index)) {
                if (!register) return 0;
                index = s_IndexToFileName.Count;
                s_FileNameToIndex.Add(fileName, index);
                s_IndexToFileName.Add(fileName);
            }
        }
        (t_lastFileName, t_lastFileNameIndex) = (fileName, index);
        return index;
    }
}
