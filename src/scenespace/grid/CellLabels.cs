namespace TqSceneSpace;

/// <summary>A number for each cell, row by row. Neighbours mostly share theirs, so only the cells are kept at which it changes.</summary>
internal sealed class CellLabels {
    private readonly int[] starts;                      // the first is 0
    private readonly ushort[] labels;

    public CellLabels(ReadOnlySpan<ushort> all) {
        List<int> starts = [0];
        for (int cell = 1; cell < all.Length; cell++) if (all[cell] != all[cell - 1]) starts.Add(cell);
        this.starts = [.. starts];
        labels = new ushort[starts.Count];
        for (int i = 0; i < labels.Length && all.Length > 0; i++) labels[i] = all[starts[i]];
    }

    public ushort this[int cell] {
        get {
            int at = Array.BinarySearch(starts, cell);
            return labels[at < 0 ? ~at - 1 : at];
        }
    }
}
