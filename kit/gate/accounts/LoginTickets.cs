using System.Buffers.Text;
using System.Net;
using System.Security.Cryptography;
using System.Text;
using System.Text.Json;
using System.Text.Json.Nodes;
using Kestrix.Common;
using Kit;
using MessagePack;

namespace Gate;

/// <summary>
/// What shows that somebody is a player. It is signed, not remembered, so a gate that was killed knows everybody again when it is back. The key of an
/// account is part of the signature: what an earlier owner of the name has is worth nothing.
/// </summary>
static class LoginTickets {
    /// <summary>Stands in for a ticket of the platform's SDK at practice gates, where it is that of one player.</summary>
    public const string PracticeTicket = "practice-ticket";

    const string PracticePlayer = "ada", SecretSetting = "login_secret";
    const int LongestTicket = 2000;

    /// <summary>Whether what is signed here can't be made by anybody else.</summary>
    public static bool HasOwnSecret => ServerSettings.Get(SecretSetting) != null;

    // Whoever knows it can come in as anybody.
    static byte[] Secret => field ??= Encoding.UTF8.GetBytes(ServerSettings.Get(SecretSetting) ?? PracticeKey.LoginSecret);

    /// <summary>The login token of that player, as the login service hands it out.</summary>
    public static byte[] Issue(string user, string key = "") {
        long expired = DateTimeOffset.UtcNow.AddDays(1).ToUnixTimeSeconds();
        return MessagePackSerializer.Serialize(new MixedLoginToken { Username = user, Expired = expired, Sign = Sign(key, user, expired.ToString()) });
    }

    /// <summary>Whose token it is; none if it is nobody's, or too old.</summary>
    public static string? Check(ReadOnlyMemory<byte> token, Func<string, string> keyOf) {
        try {
            MixedLoginToken? login = MessagePackSerializer.Deserialize<MixedLoginToken?>(token);
            if (login?.Username is not { } user || login.Expired <= DateTimeOffset.UtcNow.ToUnixTimeSeconds()) return null;
            return login.Sign == Sign(keyOf(user), user, login.Expired.ToString()) ? user : null;
        } catch (MessagePackSerializationException) {
            return null;
        }
    }

    /// <summary>A ticket of the platform for any player: three parts, of which the second says whose it is.</summary>
    public static string TicketOf(string user, string key = "") {
        string whose = new JsonObject { ["account_id"] = IdOf(user, "account"), ["name"] = user }.ToJsonString();
        string claims = Base64Url.EncodeToString("{}"u8) + "." + Base64Url.EncodeToString(Encoding.UTF8.GetBytes(whose));
        return $"{claims}.{Sign(key, "ticket", claims)}";
    }

    /// <summary>Whose ticket it is; none if it is nobody's.</summary>
    public static string? CheckTicket(string? ticket, Func<string, string> keyOf) {
        if (ticket == PracticeTicket && !HasOwnSecret) return PracticePlayer;
        if (NameIn(ticket) is not { } name) return null;
        int end = ticket!.LastIndexOf('.');
        return ticket[(end + 1)..] == Sign(keyOf(name), "ticket", ticket[..end]) ? name : null;
    }

    /// <summary>Whose it says that it is, which anybody can write.</summary>
    public static string? NameIn(string? ticket) {
        if (ticket is null or { Length: > LongestTicket }) return null;       // before anybody looks for a name in it
        string[] parts = ticket.Split('.');
        try {
            return parts.Length != 3 ? null : JsonNode.Parse(Base64Url.DecodeFromChars(parts[1]))?["name"]?.ToString();
        } catch (Exception e) when (e is FormatException or JsonException or InvalidOperationException) {
            return null;
        }
    }

    /// <summary>Shows that the bearer may have that entity.</summary>
    public static byte[] Right(Mailbox mailbox) => Encoding.ASCII.GetBytes(Sign("", "mailbox", mailbox.IntoString()));

    /// <summary>Shows the services that the bearer plays the entity with that id.</summary>
    public static byte[] RightToCall(string? id) => Encoding.ASCII.GetBytes(Sign("", "caller", id ?? ""));

    static string Sign(string key, params string[] what) => Convert.ToHexStringLower(Hash(key == "" ? what : [.. what, key]));

    /// <summary>The networks that an address lies in, by names that say only who comes from the same place: some of them are kept.</summary>
    public static string[] HomeOf(IPAddress address) =>
        Array.ConvertAll(Networks.Of(address), static name => Convert.ToHexStringLower(Hash("home", name).AsSpan(0, 4)));

    /// <summary>Nobody can make it who doesn't know the secret of this gate.</summary>
    public static byte[] Hash(params string[] what) => HMACSHA256.HashData(Secret, Encoding.UTF8.GetBytes(string.Join('|', what)));

    /// <summary>The same id for the same player, always.</summary>
    public static string IdOf(string user, string kind) => Convert.ToHexStringLower(SHA256.HashData(Encoding.UTF8.GetBytes($"{kind}|{user}")).AsSpan(0, 12));
}
