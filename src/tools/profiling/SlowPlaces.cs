/*
 * Adds up frame times by square of the ground and exports the sums as a CSV table through
 * CSVHelper. Add is called once per frame, Clear starts a new flight, and Save only reads the
 * sums, so adding can go on after it. Height plays no part.
 */
using System.Data;
using System.Globalization;
using System.Numerics;
using Engine;

namespace Client.Tools;

/// <summary>Remembers how long the frames took at each place of a flight, and writes the slowest places down.</summary>
sealed class SlowPlaces {
    const float Side = 20;

    readonly Dictionary<(int X, int Z), (int Frames, float Seconds, float Worst)> places = [];

    public void Clear() => places.Clear();

    public void Add(Vector3 position, float seconds) {
        // Floor rounds down where a bare cast would round towards zero. X = -5 gives square -1;
        // with a cast it would share square 0 with X = 5.
        var place = ((int)MathF.Floor(position.X / Side), (int)MathF.Floor(position.Z / Side));
        // A new place gives zeros, so the first frame needs no special case.
        var sum = places.GetValueOrDefault(place);
        places[place] = (sum.Frames + 1, sum.Seconds + seconds, Math.Max(sum.Worst, seconds));
    }

    /// <summary>A table for spreadsheets, the slowest place first; gives its path. None for a flight without a frame.</summary>
    public string? Save(string name) {
        if (places.Count == 0) return null;
        var table = new DataTable();
        foreach (string column in (string[])["x", "z", "frames", "mean ms", "worst ms"]) table.Columns.Add(column, typeof(string));
        // Sorted by mean, not by worst frame. Frames is at least 1 for a stored place, so the
        // division holds.
        var slowest = places.OrderByDescending(static place => place.Value.Seconds / place.Value.Frames).ToList();
        // Half a square is added to give the centre: square -1 becomes -10.
        foreach (var ((x, z), sum) in slowest) table.Rows.Add(
            Text((x + 0.5f) * Side), Text((z + 0.5f) * Side), Text(sum.Frames), Text(sum.Seconds / sum.Frames * 1000), Text(sum.Worst * 1000));
        string path = Path.Combine(Folders.Persistent, "SceneProfiler", $"{name}_{DateTime.Now.ToString("yyyyMMdd_HHmmss", CultureInfo.InvariantCulture)}.csv");
        CSVHelper.SaveCSV(table, path);
        var (first, cost) = slowest[0];
        string place = string.Create(CultureInfo.InvariantCulture, $"({(first.X + 0.5f) * Side}, {(first.Z + 0.5f) * Side})");
        string took = string.Create(CultureInfo.InvariantCulture, $"{cost.Seconds / cost.Frames * 1000:F1} ms a frame");
        Log.Info($"{name} was slowest round {place}: {took}. All places: {path}");
        return path;
    }

    static string Text(float number) => number.ToString("0.##", CultureInfo.InvariantCulture);
}
