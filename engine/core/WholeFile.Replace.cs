namespace Engine;

// Also compiled into the servers, which go without the engine.
static partial class WholeFile {
    const int Patience = 1000;                          // milliseconds

    /// <summary>
    /// Moves a file to where another one may lie, in one step. On Windows that fails while anybody reads the old one, a virus scanner for example: then it
    /// tries again for a second, and at last moves the old one aside. Throws what files throw; the old one is then still there.
    /// </summary>
    public static void Replace(string made, string path) {
        for (long start = Environment.TickCount64; ; Thread.Sleep(50)) {
            try {
                File.Move(made, path, overwrite: true);
                return;
            } catch (Exception e) when (OperatingSystem.IsWindows()
                && e is (IOException or UnauthorizedAccessException) and not DirectoryNotFoundException && File.Exists(made)) {
                if (Environment.TickCount64 - start < Patience) continue;
                if (!File.Exists(path) || !TryMoveAside(path, out string aside)) throw;
                try { File.Move(made, path); } catch {
                    File.Move(aside, path);
                    throw;
                }
                return;
            }
        }
    }

    /// <summary>Where a file lies that may be a link: a link that is replaced leads nowhere any more.</summary>
    public static string PlaceOf(string path) =>
        new FileInfo(path) is { LinkTarget: not null } link ? link.ResolveLinkTarget(returnFinalTarget: true)!.FullName : path;

    /// <summary>Writes a file, and moves it there in the same way. When that fails nothing of it stays: a full disk needs the room.</summary>
    public static void Make(string made, string path, Action<FileStream> write) {
        FileStream file = File.Create(made);
        try {
            using (file) {
                write(file);
                file.Flush(flushToDisk: true);          // else a machine that ends may keep the new name with nothing behind it
            }
            Replace(made, path);
        } catch {
            File.Delete(made);
            throw;
        }
    }

    /// <summary>A folder of the same disk; without one nothing is moved aside.</summary>
    internal static string Aside { get; set; } = "";

    // Not beside the others: folders of patches hold nothing that isn't signed. Whoever reads it goes on with it there.
    static bool TryMoveAside(string path, out string aside) {
        aside = "";
        if (Aside.Length == 0) return false;
        try {
            aside = Path.Combine(Directory.CreateDirectory(Aside).FullName, Guid.NewGuid().ToString("N"));
            File.Move(path, aside);
            return true;
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { return false; }
    }

    /// <summary>Deletes what <see cref="Replace"/> has moved aside, but for what somebody still reads.</summary>
    internal static void DropReplaced() {
        if (!Directory.Exists(Aside)) return;
        foreach (string old in Directory.GetFiles(Aside))
            try { File.Delete(old); } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { }        // a later start finds it again
    }
}
