using System.Text;
using System.Text.Json;

namespace Zk;

/// <summary>Reads what a login token says of itself. It is not checked here: the servers do that.</summary>
public static class LoginToken {
    /// <summary>The second of its three parts, as JSON. Throws a <see cref="FormatException"/> when it has another form.</summary>
    public static string DecodeJWTPayload(string token) {
        string[] parts = token.Split('.');
        return parts.Length == 3 ? Encoding.UTF8.GetString(CryptoUtil.Base64Decode(parts[1])) : throw new FormatException("JWT Format Exception");
    }

    /// <summary>Whose it is; none when it doesn't say.</summary>
    public static string? AccountOf(string? token) {
        if (string.IsNullOrEmpty(token)) return null;
        try { return SdkJson.ReadTexts(DecodeJWTPayload(token)).GetValueOrDefault("account_id") is { Length: > 0 } id ? id : null; }
        catch (Exception e) when (e is FormatException or JsonException) { return null; }
    }
}
