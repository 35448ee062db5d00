namespace Engine;

public static partial class WholeFile {
    const int LongestTurn = 5000;                       // milliseconds: a slow disk takes its time for each of them

    /// <summary>
    /// While it is held, no other program changes the file: for one in which several keep something, and each reads it and writes it anew. Throws what files
    /// throw when the others take too long, or the folder can't be written.
    /// </summary>
    public static IDisposable Hold(string path) {
        for (long start = Environment.TickCount64; ; Thread.Sleep(5))
            try { return new FileStream(path + ".lock", FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None); }
            catch (IOException e) when (e is not DirectoryNotFoundException && Environment.TickCount64 - start < LongestTurn) { }
    }
}
