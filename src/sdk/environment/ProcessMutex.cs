namespace Zk;

/// <summary>A file that one process at a time can hold. Whoever comes second goes on without it.</summary>
public sealed class ProcessMutex : IDisposable {
    readonly FileStream? _fileStream;

    /// <summary>Takes the file if it is free; it never waits.</summary>
    public ProcessMutex(string path, string mutextName, int timeoutMs) {
        try {
            Directory.CreateDirectory(path);
            _fileStream = new(Path.Combine(path, mutextName + ".lock"),
                FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None, 1, FileOptions.DeleteOnClose);
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            Log.I($"create mutex failed :  {e.Message},multiple processes mode");
        }
    }

    public bool IsAcquired => _fileStream != null;

    public void Dispose() => _fileStream?.Dispose();
}
