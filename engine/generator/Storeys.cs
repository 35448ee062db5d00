namespace Engine.Generator;

/// <summary>The rooms of a project, lowest first, from a text like kit/storeys.txt: a room uses what lies below it.</summary>
sealed class Storeys {
    readonly List<(string Folder, int Height)> rooms = [];
    readonly string root;

    /// <summary>The list lies in a folder of the root, from which all paths in it count.</summary>
    public Storeys(string path, string text) {
        var folder = Slashed(Path.GetFullPath(path)).Split('/');      // projects name it by way of their own folder
        root = string.Join("/", folder.Take(folder.Length - 2)) + "/";
        int height = 0;
        foreach (string line in text.Split('\n').Select(static l => l.Split('#')[0].Trim())) {
            if (line.Length == 0 || line[0] == '+') continue;               // a move that is still to be made
            foreach (string side in line.Substring(line.IndexOf(':') + 1).Split('|')) {
                height++;
                foreach (string room in side.Split([' ', '\t'], StringSplitOptions.RemoveEmptyEntries)) rooms.Add((room, height));
            }
        }
        rooms.Sort(static (a, b) => b.Folder.Length - a.Folder.Length);     // the closest one counts
    }

    /// <summary>Where a file lies; height 0 when no storey has it.</summary>
    public (string Folder, int Height) RoomOf(string file) {
        file = Slashed(file);
        if (!file.StartsWith(root, StringComparison.Ordinal)) return default;
        return rooms.Find(r => string.CompareOrdinal(file, root.Length, r.Folder, 0, r.Folder.Length) == 0
            && (file.Length == root.Length + r.Folder.Length || file[root.Length + r.Folder.Length] == '/'));
    }

    static string Slashed(string path) => path.Replace('\\', '/');
}
