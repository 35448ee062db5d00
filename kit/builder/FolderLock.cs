namespace Builder;

/// <summary>Lets one process after the other write into a folder. It is over when it is disposed, or its process ends.</summary>
static class FolderLock {
    public static FileStream WaitFor(string folder) {
        Directory.CreateDirectory(folder);
        for (;;)
            try { return new(Path.Combine(folder, "lock"), FileMode.Create, FileAccess.Write, FileShare.None); }
            catch (IOException) when (Directory.Exists(folder)) { Thread.Sleep(100); }
    }
}
