/*
 * Loads one shipped text file and reports either its text or an error code. All checks and the
 * read happen in a single step, without a pause between.
 */
using System.Collections;

namespace Client.Content;

/// <summary>Reads a text file that came with the program.</summary>
public static class RecoveryBootstrapReader {
    /// <summary>Calls one of the two back, once. A path that leaves the folder is refused.</summary>
    public static IEnumerator ReadText(
        string streamingAssetsRoot, string logicalPath, Action<string> completed, Action<string> failed, string? platformOverride = null) {
        // Being an iterator, it runs nothing until the first MoveNext, so even these exceptions
        // come then and not at the call.
        ArgumentNullException.ThrowIfNull(completed);
        ArgumentNullException.ThrowIfNull(failed);
        string text = "", fault = "";
        try {
            // The closing separator keeps a neighbour out: "/app/data/" is no prefix of
            // "/app/database/x".
            string root = Path.GetFullPath(streamingAssetsRoot).TrimEnd('/', '\\') + Path.DirectorySeparatorChar;
            string file = Path.GetFullPath(Path.Combine(root, RecoveryPathRules.NormalizeRelativeFile(logicalPath)));
            if (!file.StartsWith(root, StringComparison.OrdinalIgnoreCase)) fault = "recovery_bootstrap_path_outside_root";
            else if (!File.Exists(file)) fault = "recovery_bootstrap_missing";
            else text = File.ReadAllText(file);
        } catch (RecoveryPolicyException e) {
            fault = e.Code;
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            fault = "recovery_bootstrap_read_failed";
        }
        // Called outside the try, so an IOException thrown by a callback isn't taken for a failed
        // read.
        if (fault.Length == 0) completed(text); else failed(fault);
        yield break;
    }
}
