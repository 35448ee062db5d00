using System.Globalization;
using MessagePack;

namespace Kestrix.Common;

/// <summary>Where an entity lives: the server process that hosts it, and its id there.</summary>
[MessagePackObject]
public sealed class Mailbox : IEquatable<Mailbox> {
    [Key(0)] public string? Id;
    [Key(1)] public string? ServerName;
    [Key(2)] public int ClusterId;
    [Key(3)] public bool IsProxy;

    public Mailbox() { }

    public Mailbox(string? id, string? serverName, int clusterId, bool isProxy) {
        Id = id;
        ServerName = serverName;
        ClusterId = clusterId;
        IsProxy = isProxy;
    }

    /// <summary>Reads what <see cref="IntoString"/> wrote; none when the text has another number of pieces.</summary>
    public static Mailbox? CreateFromString(string text) {
        string[] pieces = text.Split('|');
        if (pieces.Length != 4) return null;
        return new Mailbox(pieces[0], pieces[1], int.Parse(pieces[2], CultureInfo.InvariantCulture), int.Parse(pieces[3], CultureInfo.InvariantCulture) == 1);
    }

    /// <summary>Short text form. Neither id nor server name may hold a vertical bar.</summary>
    public string IntoString() => $"{Id}|{ServerName}|{ClusterId}|{(IsProxy ? 1 : 0)}";

    public static bool operator ==(Mailbox? left, Mailbox? right) => left is null ? right is null : left.Equals(right);
    public static bool operator !=(Mailbox? left, Mailbox? right) => !(left == right);

    public bool Equals(Mailbox? other) => ReferenceEquals(this, other)
        || other is not null && IsProxy == other.IsProxy && ClusterId == other.ClusterId && ServerName == other.ServerName && Id == other.Id;

    public override bool Equals(object? obj) => Equals(obj as Mailbox);
    public override int GetHashCode() => HashCode.Combine(Id, ServerName, ClusterId, IsProxy);
    public override string ToString() => $"MailBox [Id: {Id} ClusterId: {ClusterId} ServerName: {ServerName} IsProxy: {IsProxy}]";
}
