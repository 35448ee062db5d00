namespace Kit;

/// <summary>Folders with keys, or with what players do: version control leaves them out wherever they are made.</summary>
static class Ignored {
    /// <summary>Makes the folder. One that is there already belongs to somebody, and stays as it is.</summary>
    public static void Make(string folder) {
        if (Directory.Exists(folder)) return;
        Directory.CreateDirectory(folder);
        File.WriteAllText(Path.Combine(folder, ".gitignore"), "*\n");
    }
}
