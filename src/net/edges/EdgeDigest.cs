using System.Globalization;
using System.Net;
using System.Net.Sockets;
using System.Security.Cryptography;
using System.Text;

namespace TQ5.EdgeGuard;

/// <summary>Endpoints stand in lists as short digests, so that a list names no address.</summary>
public static class EdgeDigest {
    public const int HexLength = 20;
    const int LongestIp = 45, LongestEndpoint = 64;

    /// <summary>Of an address and its port; none when there is no such endpoint.</summary>
    public static string? Of(string? ip, int port) {
        if (port is < 1 or > 65535 || CanonicalIp(ip) is not { } canonical) return null;
        Span<byte> hash = stackalloc byte[SHA256.HashSizeInBytes];
        SHA256.HashData(Encoding.ASCII.GetBytes(string.Create(CultureInfo.InvariantCulture, $"{canonical}|{port}")), hash);
        return Convert.ToHexStringLower(hash[..(HexLength / 2)]);
    }

    /// <summary>The one form of an address that counts; none for short forms, zones and whatever is no address.</summary>
    public static string? CanonicalIp(string? ip) {
        if (string.IsNullOrEmpty(ip) || ip.Length > LongestIp || ip.Contains('%') || !IPAddress.TryParse(ip, out var address)) return null;
        if (address.AddressFamily == AddressFamily.InterNetwork) return address.ToString() == ip ? ip : null;
        return (address.IsIPv4MappedToIPv6 ? address.MapToIPv4() : address).ToString().ToLowerInvariant();
    }

    /// <summary>Takes "10.1.2.3:7001" or "[2001:db8::1]:7001" apart.</summary>
    public static bool TrySplit(string? endpoint, out string? ip, out int port) {
        (ip, port) = (null, 0);
        if (string.IsNullOrEmpty(endpoint) || endpoint.Length > LongestEndpoint) return false;
        int colon;
        string address;
        if (endpoint[0] == '[') {
            int end = endpoint.IndexOf(']');
            colon = end + 1;
            if (end < 2 || colon >= endpoint.Length || endpoint[colon] != ':') return false;
            address = endpoint[1..end];
        } else {
            colon = endpoint.IndexOf(':');
            if (colon < 1 || endpoint.LastIndexOf(':') != colon) return false;
            address = endpoint[..colon];
        }
        var digits = endpoint.AsSpan(colon + 1);
        if (digits.Length is < 1 or > 5 || digits[0] == '0' || digits.ContainsAnyExceptInRange('0', '9')) return false;
        int number = int.Parse(digits, CultureInfo.InvariantCulture);
        if (number > 65535 || CanonicalIp(address) == null) return false;
        (ip, port) = (address, number);
        return true;
    }

    internal static bool IsDigest(string? text) => text?.Length == HexLength && !text.AsSpan().ContainsAnyExcept("0123456789abcdef");
}
