/*
 * Write turns addresses with ports into digests, puts these into a text of key=value lines and
 * signs it. It leaves two files in the folder: the list and its signature. The addresses
 * themselves stand in neither, only their digests. Everything that can be refused in the places is
 * refused before the first file is written.
 */
using System.Globalization;
using System.Text;
using Builder;
using Client.Net;
using TQ5.EdgeGuard;

namespace Delivery;

/// <summary>The signed list of game servers, as games check it before they connect to one.</summary>
static class ServerList {
    const string Time = "yyyy-MM-dd'T'HH:mm:ss'Z'";

    /// <summary>Gives the file that it has written. Its signature lies beside it.</summary>
    public static string Write(string folder, PatchKeys keys, uint number, IReadOnlyList<string> places, bool isStrict) {
        // Equal digests are kept once, and the order is by digest, so neither the order of the
        // places nor one given twice changes the edge lines. ToList runs the query here, so a bad
        // place throws now.
        var edges = places.Select(static place =>
            EdgeDigest.TrySplit(place, out string? address, out int port) && EdgeDigest.Of(address, port) is { } edge ? edge
            : throw new FormatException($"{place} is no address with a port, such as 10.1.2.3:7001")).Distinct().Order(StringComparer.Ordinal).ToList();
        // Counted after equal ones are gone: a place given twice takes up one.
        if (edges.Count is 0 or > EdgeSetVerifier.MaxEdges) throw new FormatException($"A list has 1 to {EdgeSetVerifier.MaxEdges} servers");
        // The clock is read once, so that expiry is one year after this very moment of publishing.
        var now = DateTime.UtcNow;
        var text = new StringBuilder().Append(EdgeSetVerifier.Domain).Append("region=na\nkey_id=").Append(Guard.NaKeyId);
        string published = now.ToString(Time, CultureInfo.InvariantCulture), expires = now.AddYears(1).ToString(Time, CultureInfo.InvariantCulture);
        text.Append(CultureInfo.InvariantCulture, $"\nversion={number}\npublished_utc={published}\nexpires_utc={expires}");
        text.Append("\nmode=").Append(isStrict ? "enforce" : "observe").Append('\n');
        foreach (string edge in edges) text.Append("edge=").Append(edge).Append('\n');
        byte[] list = Encoding.ASCII.GetBytes(text.ToString());
        string file = Path.Combine(Directory.CreateDirectory(folder).FullName, EdgeSetBootstrap.DocumentName);
        // What is signed is the domain and then the list, which itself begins with the domain. A
        // check must put the same bytes together.
        File.WriteAllBytes(Path.Combine(folder, EdgeSetBootstrap.SignatureName), keys.Sign([.. Encoding.ASCII.GetBytes(EdgeSetVerifier.Domain), .. list]));
        File.WriteAllBytes(file, list);
        return file;
    }
}
