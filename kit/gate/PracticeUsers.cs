using System.Buffers.Text;
using System.Security.Cryptography;
using System.Text;
using System.Text.Json.Nodes;
using Kestrix.Common;
using MessagePack;

namespace Gate;

/// <summary>
/// The players of practice gates: whoever has a name, or the one ticket. What they get is signed, not remembered, so a gate that was
/// killed knows them again when it is back.
/// </summary>
static class PracticeUsers {
    /// <summary>Stands in for a ticket of the platform's SDK.</summary>
    public const string Ticket = "practice-ticket", TicketUser = "ada";

    const string SecretSetting = "login_secret";

    /// <summary>Whether what is signed here can't be made by anybody else.</summary>
    public static bool HasOwnSecret => ServerSettings.Get(SecretSetting) != null;

    // Whoever knows it can come in as anybody.
    static byte[] Secret => field ??= Encoding.UTF8.GetBytes(ServerSettings.Get(SecretSetting) ?? "everybody knows this secret");

    /// <summary>The login token of that player, as the login service hands it out.</summary>
    public static byte[] Issue(string user) {
        long expired = DateTimeOffset.UtcNow.AddDays(1).ToUnixTimeSeconds();
        return MessagePackSerializer.Serialize(new MixedLoginToken { Username = user, Expired = expired, Sign = Sign(user, expired.ToString()) });
    }

    /// <summary>Whose token it is; none if it is nobody's, or too old.</summary>
    public static string? Check(ReadOnlyMemory<byte> token) {
        try {
            MixedLoginToken? login = MessagePackSerializer.Deserialize<MixedLoginToken?>(token);
            return login?.Username != null && login.Sign == Sign(login.Username, login.Expired.ToString()) && login.Expired > DateTimeOffset.UtcNow.ToUnixTimeSeconds() ? login.Username : null;
        } catch (MessagePackSerializationException) {
            return null;
        }
    }

    /// <summary>A ticket of the platform for any player: three parts, of which the second says whose it is.</summary>
    public static string TicketOf(string user) {
        string claims = Base64Url.EncodeToString("{}"u8) + "." + Base64Url.EncodeToString(Encoding.UTF8.GetBytes(new JsonObject { ["account_id"] = IdOf(user, "account"), ["name"] = user }.ToJsonString()));
        return $"{claims}.{Sign("ticket", claims)}";
    }

    /// <summary>Whose ticket it is; none if it is nobody's.</summary>
    public static string? CheckTicket(string? ticket) {
        if (ticket == Ticket && !HasOwnSecret) return TicketUser;
        string[] parts = (ticket ?? "").Split('.');
        return parts.Length == 3 && parts[2] == Sign("ticket", $"{parts[0]}.{parts[1]}") ? JsonNode.Parse(Base64Url.DecodeFromChars(parts[1]))!["name"]!.ToString() : null;
    }

    /// <summary>Shows that the bearer may have that entity.</summary>
    public static byte[] Right(Mailbox mailbox) => Encoding.ASCII.GetBytes(Sign("mailbox", mailbox.IntoString()));

    /// <summary>Shows the services that the bearer plays the entity with that id.</summary>
    public static byte[] RightToCall(string? id) => Encoding.ASCII.GetBytes(Sign("caller", id ?? ""));

    static string Sign(params string[] what) => Convert.ToHexStringLower(HMACSHA256.HashData(Secret, Encoding.UTF8.GetBytes(string.Join('|', what))));

    /// <summary>The same id for the same player, always.</summary>
    public static string IdOf(string user, string kind) => Convert.ToHexStringLower(SHA256.HashData(Encoding.UTF8.GetBytes($"{kind}|{user}")).AsSpan(0, 12));
}
