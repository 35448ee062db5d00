using System.Net;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Kit;

/// <summary>In which networks an address lies. One home, or one rented machine, can have 65,536 of what looks like one of the newer kind.</summary>
static class Networks {
    /// <summary>A region is a crowd of its own only when it has as much as so many households may have.</summary>
    public const int HouseholdsOfRegion = 16;

    // Bytes of an address in its newer form. The first is a region: a provider's customers, or those of one street.
    static readonly int[] older = [15, 16], newer = [4, 6, 7, 8];
    static readonly ConditionalWeakTable<IPAddress, string[]> known = [];              // asked for with each message

    /// <summary>From the widest to the narrowest: that of a region first, then the largest that a single household can have.</summary>
    public static string[] Of(IPAddress address) => known.GetValue(address, Find);

    static string[] Find(IPAddress address) {
        IPAddress full = address.MapToIPv6();
        byte[] bytes = full.GetAddressBytes();
        return Array.ConvertAll(full.IsIPv4MappedToIPv6 ? older : newer, size => Convert.ToHexString(bytes.AsSpan(0, size)));
    }

    /// <summary>
    /// The order in which all may have what there is only so much of, so that those at its end have to go without: whoever brings a network least comes first,
    /// counted with all of it that came before. Those of one network keep their order, and so do all for whom it is the same number of shares.
    /// </summary>
    public static IEnumerable<T> InTurns<T>(IEnumerable<T> all, Func<T, string[]> from, Func<T, double> size, double share = 1) {
        Dictionary<string, double> sums = [];
        return all.Select(one => {
            Add(sums, from(one), size(one));
            return (One: one, Most: Math.Floor(Most(sums, from(one)) / share));
        }).OrderBy(static one => one.Most).Select(static one => one.One);
    }

    /// <summary>The order for what goes on all the time: those first whose networks have had least of it lately, all who come from there together.</summary>
    public static IEnumerable<T> LeastFirst<T>(IReadOnlyCollection<T> all, Func<T, string[]> from, Func<T, double> had) {
        Dictionary<string, double> sums = [];
        foreach (T one in all) Add(sums, from(one), had(one));
        return all.OrderBy(one => Most(sums, from(one))).ThenBy(had);
    }

    static void Add(Dictionary<string, double> sums, string[] its, double size) {
        foreach (string one in its) CollectionsMarshal.GetValueRefOrAddDefault(sums, one, out _) += size;
    }

    static double Most(Dictionary<string, double> sums, string[] its) =>
        its.Select((one, i) => i == 0 && its.Length > 1 ? sums[one] / HouseholdsOfRegion : sums[one]).Max();
}
