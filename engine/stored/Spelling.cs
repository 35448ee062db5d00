namespace Engine;

/// <summary>Finds what somebody meant who wrote a name wrong.</summary>
static class Spelling {
    /// <summary>The rest of a message about an unknown name: the nearest known one, or nothing when none is near.</summary>
    public static string Hint(string wrong, IEnumerable<string> known) {
        string? nearest = null;
        int least = Math.Max(1, wrong.Length / 3) + 1;
        foreach (string name in known) {
            if (Math.Abs(name.Length - wrong.Length) >= least) continue;
            int steps = Steps(wrong, name);
            if (steps < least) (nearest, least) = (name, steps);
        }
        return nearest == null ? "" : $": write \"{nearest}\"";
    }

    // Letters to put in, take out, exchange or swap with the next one. Upper and lower case are the same.
    static int Steps(string from, string to) {
        var rows = new int[from.Length + 1, to.Length + 1];
        for (int i = 0; i <= from.Length; i++) rows[i, 0] = i;
        for (int j = 0; j <= to.Length; j++) rows[0, j] = j;
        for (int i = 1; i <= from.Length; i++)
            for (int j = 1; j <= to.Length; j++) {
                bool Same(int a, int b) => char.ToUpperInvariant(from[a]) == char.ToUpperInvariant(to[b]);
                int steps = Math.Min(Math.Min(rows[i - 1, j], rows[i, j - 1]) + 1, rows[i - 1, j - 1] + (Same(i - 1, j - 1) ? 0 : 1));
                if (i > 1 && j > 1 && Same(i - 1, j - 2) && Same(i - 2, j - 1)) steps = Math.Min(steps, rows[i - 2, j - 2] + 1);
                rows[i, j] = steps;
            }
        return rows[from.Length, to.Length];
    }
}
