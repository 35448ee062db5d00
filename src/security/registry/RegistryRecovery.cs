namespace Tq5.Security;

/// <summary>Puts the record of patched files back when the program ended between deleting the old one and naming the new one.</summary>
public static class RegistryRecovery {
    /// <summary>True when it came to that, whether or not the record could be saved.</summary>
    public static bool RestoreInterruptedReplace(
        string patchedData, Func<string, bool> exists, Func<string, byte[]> read, Action<string, string> move, Action<string> log) {
        string written = patchedData + ".tmp";
        if (exists(patchedData) || !exists(written)) return false;
        log($"registry file missing but {written} exists: interrupted replace");
        try {
            if (PatchRegistryFile.TryParse(read(written), out var names, out string error)) {
                move(written, patchedData);
                log($"registry file restored from its temp file ({names.Count} entries)");
            } else log("registry temp file not restored: " + error);
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { log("registry restore failed"); }
        return true;
    }
}
