using Engine;

namespace Gate;

/// <summary>Whom the operator lets in no more, in a file with a name on each line; without one until the gate ends. For any thread.</summary>
sealed class BanList(string? file = null) {
    readonly Lock access = new();
    readonly HashSet<string> names = File.Exists(file) ? [.. File.ReadAllLines(file)] : [];
    bool isNoted = true;                                // as it is now

    public bool Has(string player) { lock (access) return names.Contains(player); }

    public string[] Names { get { lock (access) return [.. names]; } }

    /// <summary>False when it was so before, and noted. Throws what files throw; then it holds until the gate ends, or is said again.</summary>
    public bool Set(string player, bool isBanned) {
        lock (access) {
            if (isBanned ? names.Add(player) : names.Remove(player)) isNoted = false;
            if (isNoted) return false;
            if (file != null) {
                string made = file + ".new";
                File.WriteAllLines(made, names);
                WholeFile.Replace(made, file);
            }
            return isNoted = true;
        }
    }
}
