using Kestrix.Common;
using MessagePack;

namespace Kestrix.GameHost;

/// <summary>Where a client finds its soul, and through which gates.</summary>
[MessagePackObject(keyAsPropertyName: true)]
public sealed class SoulInfo {
    public Mailbox? Mailbox;
    public string? Auth;
    public List<SoulGateInfo>? Gates;

    public SoulInfo AddGate(string ip, int port) {
        (Gates ?? throw new InvalidOperationException("the list of gates must be there first")).Add(new SoulGateInfo { PublicIp = ip, PublicPort = port });
        return this;
    }
}

/// <summary>A figure that enters another server as a soul.</summary>
[MessagePackObject]
public sealed class SoulAvatarInfo {
    [Key(0)] public string? Username;
    [Key(1)] public int Uid;
    [Key(2)] public Mailbox? Mailbox;
    [Key(3)] public byte[]? Userdata;
    [Key(4)] public string? SoulTerm;
    [Key(5)] public byte[]? Properties;
    [Key(6)] public byte[]? InternalData;
    [Key(7)] public uint LatestPropertyId;
}
