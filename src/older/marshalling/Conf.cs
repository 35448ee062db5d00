/*
 * Keeps one table of sections, keys and values for the whole process, filled from a text file.
 * GetInstance with a file name picks the file and calls reload, which hands the lines to Parse
 * when the write time differs from the remembered one. The other GetInstance, find and put work on
 * memory alone. One lock guards the shared state.
 */
using System.Text;

namespace Brenk.Common;

/// <summary>Settings of a file with sections. It is read again when it has changed and somebody asks for the instance. Any thread.</summary>
public sealed class Conf {
    static readonly Conf instance = new();
    static readonly Lock conflock = new();

    Dictionary<string, Dictionary<string, string>> confhash = [];
    string? conffile;
    DateTime mtime;
    string charset = "GBK";

    /// <summary>
    /// .NET knows GBK only through this provider; without it GetEncoding would throw in reload.
    /// </summary>
    static Conf() => Encoding.RegisterProvider(CodePagesEncodingProvider.Instance);

    Conf() { }

    public static Conf GetInstance() => instance;

    public static Conf GetInstance(string filename, string charset) {
        lock (conflock) {
            if (!string.IsNullOrEmpty(charset)) instance.charset = charset;
            if (File.Exists(filename)) {
                // Without the reset, another file with the same write time would not be read.
                if (instance.conffile != filename) (instance.conffile, instance.mtime) = (filename, default);
                instance.reload();
            }
            return instance;
        }
    }

    /// <summary>The empty text when it isn't there.</summary>
    public string find(string section, string key) { lock (conflock) return confhash.GetValueOrDefault(section)?.GetValueOrDefault(key) ?? ""; }

    /// <summary>In memory only.</summary>
    public void put(string section, string key, string value) {
        lock (conflock) {
            if (!confhash.TryGetValue(section, out var entries)) confhash[section] = entries = [];
            entries[key] = value;
        }
    }

    public void reload() {
        // GetInstance may hold the lock already; the same thread can enter it again.
        lock (conflock) {
            if (conffile == null) return;
            try {
                // The time is taken before reading and compared again afterwards, so a file
                // written meanwhile is read once more.
                for (var time = File.GetLastWriteTimeUtc(conffile); time != mtime; time = File.GetLastWriteTimeUtc(conffile)) {
                    mtime = time;
                    Parse(File.ReadAllLines(conffile, Encoding.GetEncoding(charset)));
                }
            } catch (Exception e) when (e is IOException or UnauthorizedAccessException or FormatException or ArgumentException) {
                Engine.Log.Error($"{conffile} can't be read: {e.Message}");
            }
        }
    }

    void Parse(string[] lines) {
        confhash = [];
        string? section = null;
        Dictionary<string, string> entries = [];
        for (int i = 0; i < lines.Length; i++) {
            string line = lines[i].Trim();
            if (line.Length == 0 || line[0] is '#' or ';') continue;
            if (line[0] == '[') {
                int end = line.IndexOf(']');
                if (end < 0) throw new FormatException($"line {i + 1} has no \"]\"");
                // A section is stored when the next one begins, the last one after the loop.
                if (section != null) {
                    confhash[section] = entries;
                    entries = [];
                }
                section = line[1..end].Trim();
                continue;
            }
            int middle = line.IndexOf('=');
            if (middle < 0) throw new FormatException($"line {i + 1} has no \"=\"");
            // The first "=" splits: "a = b=c" gives the key "a" and the value "b=c". A repeated
            // key keeps its last value.
            entries[line[..middle].Trim()] = line[(middle + 1)..].Trim();
        }
        if (section != null) confhash[section] = entries;
    }
}
