using Engine;

namespace Client.Content;

/// <summary>
/// Several windows of the game share a patch folder. They start one after the other, and only who is alone changes anything in there: a game goes on with the
/// files that it has checked at its start. Whatever a program holds here it gives back when it ends, whatever way that is.
/// </summary>
static class PatchTurn {
    // How systems say that another program holds a file: Linux, macOS, Windows.
    const int HeldOnLinux = 11, HeldOnMac = 35, HeldOnWindows = unchecked((int)0x80070020);

    // A game that has ended in this process may still hold them: the next one begins with giving them back.
    static FileStream? start, play;

    static string StartFile => RuntimeConst.PatchPath + ".lock";
    static string PlayFile => RuntimeConst.PatchPath + ".play";

    /// <summary>A start begins, and whatever this program has played is over. False while another one starts.</summary>
    public static bool TryTake() {
        if (!TryOpen(StartFile, isShared: false, out var turn)) return false;
        Release(ref play);
        start = turn;
        return true;
    }

    /// <summary>The start is over: others may begin theirs, and leave the files as they are.</summary>
    public static void Play() {
        FileStream? file = null;
        Release(ref play);                              // of a start that went wrong after this
        for (int i = 0; i < 100 && !TryOpen(PlayFile, isShared: true, out file); i++) Thread.Sleep(1);         // somebody is just looking whether it is free
        play = file;
        Release(ref start);
    }

    /// <summary>The start was broken off.</summary>
    public static void GiveBack() => Release(ref start);

    /// <summary>Nobody plays with the files of the patch folder, nor is anybody else about to.</summary>
    public static bool IsAlone => (start != null || IsFree(StartFile)) && IsFree(PlayFile);

    static bool IsFree(string path) {
        bool isFree = TryOpen(path, isShared: false, out var file);
        file?.Dispose();
        return isFree;
    }

    static void Release(ref FileStream? held) {
        held?.Dispose();
        held = null;
    }

    // False when others hold it.
    static bool TryOpen(string path, bool isShared, out FileStream? file) {
        file = null;
        try {
            file = new(path, FileMode.OpenOrCreate, isShared ? FileAccess.Read : FileAccess.ReadWrite, isShared ? FileShare.Read : FileShare.None);
        } catch (IOException e) when (e.HResult is HeldOnLinux or HeldOnMac or HeldOnWindows) { return false; }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            AssetLogger.ReleaseLogWarning($"Other windows of this game may update it at the same time: {e.Message}");
        }
        return true;
    }
}
