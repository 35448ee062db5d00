using Engine;

namespace Client.Content;

/// <summary>One number from 1 on for each file name, so that lists of files hold numbers instead of texts. Any thread.</summary>
public static class FileNameCache {
    const int DefaultCapacity = 200_000;

    static readonly Lock s_lock = new();
    static Dictionary<int, string> s_IndexToFileName = [];
    static Dictionary<string, int> s_FileNameToIndex = [];
    static int s_NextIndex = 1;
    static volatile bool s_IsInitialized;
    [ThreadStatic] static string? t_lastFileName;
    [ThreadStatic] static int t_lastFileNameIndex;

    /// <summary>Only the first call counts.</summary>
    public static void Initialize(int capacity) {
        lock (s_lock) {
            if (s_IsInitialized) return;
            (s_IndexToFileName, s_FileNameToIndex) = (new(capacity), new(capacity, StringComparer.Ordinal));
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
        lock (s_lock) return s_IndexToFileName.GetValueOrDefault(index);
    }

    static int IndexOf(string? fileName, bool register) {
        if (string.IsNullOrEmpty(fileName)) return 0;
        if (fileName == t_lastFileName) return t_lastFileNameIndex;
        EnsureInitialized();
        int index;
        lock (s_lock) {
            if (!s_FileNameToIndex.TryGetValue(fileName, out index)) {
                if (!register) return 0;
                index = s_NextIndex++;
                s_FileNameToIndex.Add(fileName, index);
                s_IndexToFileName.Add(index, fileName);
            }
        }
        (t_lastFileName, t_lastFileNameIndex) = (fileName, index);
        return index;
    }
}
