namespace Client.Content;

/// <summary>Programs that share a patch folder bring it up to date one after the other.</summary>
static class PatchTurn {
    // How systems say that another program holds a file: Linux, macOS, Windows.
    const int HeldOnLinux = 11, HeldOnMac = 35, HeldOnWindows = unchecked((int)0x80070020);

    /// <summary>False while another program has its turn. It is over when the file is closed, or the program ends, whatever way that is.</summary>
    public static bool TryTake(out FileStream? turn) {
        turn = null;
        try { turn = new(RuntimeConst.PatchPath + ".lock", FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None); }
        catch (IOException e) when (e.HResult is HeldOnLinux or HeldOnMac or HeldOnWindows) { return false; }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            AssetLogger.ReleaseLogWarning($"Other windows of this game may update it at the same time: {e.Message}");
        }
        return true;
    }
}
