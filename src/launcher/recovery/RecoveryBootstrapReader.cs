using System.Collections;
using Engine;

/// <summary>Reads a text file that came with the program.</summary>
public static class RecoveryBootstrapReader {
    /// <summary>Calls one of the two back, once. A path that leaves the folder is refused.</summary>
    public static IEnumerator ReadText(string streamingAssetsRoot, string logicalPath, Action<string> completed, Action<string> failed, string? platformOverride = null) {
        string root = Path.GetFullPath(streamingAssetsRoot), file = Path.GetFullPath(Path.Combine(root, logicalPath));
        string text = "", fault = "";
        if (!file.StartsWith(root + Path.DirectorySeparatorChar, StringComparison.Ordinal)) fault = "recovery_bootstrap_path_outside_root";
        else if (!File.Exists(file)) fault = "recovery_bootstrap_missing";
        else try { text = File.ReadAllText(file); } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { fault = "recovery_bootstrap_read_failed"; }
        if (fault.Length == 0) completed(text); else failed(fault);
        yield break;
    }
}

/// <summary>Finds the content that the client runs on.</summary>
public static class RecoveryAndroidRuntimeBootstrap {
    /// <summary>Calls one of the two back, once.</summary>
    public static IEnumerator Initialize(Action<RecoveryContentRoot> completed, Action<string> failed) {
        string digest = "";
        yield return RecoveryBootstrapReader.ReadText(Folders.Shipped, "Recovery/rodavadezov-tree.sha256", text => digest = text.Trim(), static _ => { });
        RecoveryContentRoot root;
        try {
            root = RecoveryContentRoot.Open(digest);
            RecoveryLuaRuntimeContext.Initialize(root.PhysicalRoot);
        } catch (RecoveryPolicyException e) {
            failed(e.Code);
            yield break;
        }
        completed(root);
    }
}
