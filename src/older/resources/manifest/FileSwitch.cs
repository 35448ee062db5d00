using Engine;

namespace Vexmoor.ZkAsset;

/// <summary>Files of the bundle folder that only fit together take their places together. When the program ends in between, its next start goes on.</summary>
public static class FileSwitch {
    static string Coming => Path.Combine(AppConst.ABPath, ".coming");
    static string Whole => Path.Combine(AppConst.ABPath, ".whole");

    /// <summary>Throws when the disk can't take them. What was there before then stays, or the next call of <see cref="Finish"/> goes on.</summary>
    public static void Replace(IReadOnlyCollection<(string File, string Name)> files) {
        Finish();
        if (Directory.Exists(Coming)) Directory.Delete(Coming, true);
        Directory.CreateDirectory(Coming);
        foreach (var (file, name) in files) {
            string copy = FileNames.Below(Coming, name);
            Directory.CreateDirectory(Path.GetDirectoryName(copy)!);
            File.Copy(file, copy, true);
        }
        Directory.Move(Coming, Whole);                  // from here on there is no way back
        Finish();
    }

    /// <summary>Puts those into their places that an earlier run has left on the way.</summary>
    public static void Finish() {
        if (!Directory.Exists(Whole)) return;
        foreach (string copy in Directory.GetFiles(Whole, "*", SearchOption.AllDirectories).Order(StringComparer.Ordinal)) {
            string place = Path.Combine(AppConst.ABPath, Path.GetRelativePath(Whole, copy));
            Directory.CreateDirectory(Path.GetDirectoryName(place)!);
            WholeFile.Replace(copy, place);
        }
        Directory.Delete(Whole, true);
    }

    /// <summary>The same at a start. True when there is nothing left.</summary>
    public static bool TryFinish() {
        try {
            Finish();
            return true;
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            Log.Error($"The files of the newer version can't be put into their places: {e.Message}");
            return false;
        }
    }
}
