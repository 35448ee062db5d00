using System.Net;

namespace Kit;

/// <summary>In which networks an address lies. One home, or one rented machine, can have 65,536 of what looks like one of the newer kind.</summary>
static class Networks {
    // Bytes of an address in its newer form. The first is a region: a provider's customers, or those of one street.
    static readonly int[] older = [15, 16], newer = [4, 6, 7, 8];

    /// <summary>From the widest to the narrowest: that of a region first, then the largest that a single household can have.</summary>
    public static string[] Of(IPAddress address) {
        IPAddress full = address.MapToIPv6();
        byte[] bytes = full.GetAddressBytes();
        return Array.ConvertAll(full.IsIPv4MappedToIPv6 ? older : newer, size => Convert.ToHexString(bytes.AsSpan(0, size)));
    }
}
