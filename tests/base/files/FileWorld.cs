/*
 * Starts a headless engine on a shipped and a persistent folder below a new temporary root and
 * notes what is logged, except for Info. Dispose stops listening first, then stops the engine, and
 * only then deletes the root with its contents.
 */
using Engine;

namespace Base.Tests;

/// <summary>A started engine with folders of its own, and the warnings and errors that were logged.</summary>
public sealed class FileWorld : IDisposable {
    readonly string root = Directory.CreateTempSubdirectory("files-").FullName.Replace('\\', '/');
    public readonly List<string> Complaints = [];

    public FileWorld() {
        Shipped = Directory.CreateDirectory(root + "/shipped").FullName.Replace('\\', '/');
        App.Start(new AppOptions { Mode = AppMode.Headless, ShippedFolder = Shipped, PersistentFolder = root + "/own" });
        // Listening begins after the start, so what App.Start logs is no complaint.
        Log.Written += Note;
    }

    public string Shipped { get; }
    public string Writable => Folders.Persistent;

    public string Write(string name, byte[] content) {
        string path = Writable + "/" + name;
        File.WriteAllBytes(path, content);
        return path;
    }

    /// <summary>The complaints since the last call.</summary>
    public string[] Take() {
        // Copied before the list is cleared, so the caller's array keeps its texts.
        string[] all = [.. Complaints];
        Complaints.Clear();
        return all;
    }

    void Note(string text, string stack, LogKind kind) {
        if (kind != LogKind.Info) Complaints.Add(text);
    }

    public void Dispose() {
        Log.Written -= Note;
        App.Stop();
        Directory.Delete(root, true);
    }
}
