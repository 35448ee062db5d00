using MessagePack;

namespace Kestrix.Common {
    /// <summary>One request or reply that travels over an entity channel.</summary>
    [MessagePackObject]
    public sealed class ChannelDataPack {
        public enum DataType : byte {
            Request,
            Response,
        }

        [Key(0)] public long RequestId;
        [Key(1)] public string? MethodName;
        [Key(2)] public byte[]? Parameters;
        [Key(3)] public byte Type;
    }

    [MessagePackEnum]
    public enum ChannelAttachResponseStatus {
        SUCCESS,
        TIMEOUT,
        ENTITY_NOT_FOUND,
        VERSION_MISMATCH,
        NETWORK_ERROR,
    }
}

namespace Kestrix.Common.Network {
    /// <summary>The far end of a channel between servers.</summary>
    [MessagePackObject]
    public sealed class ChannelAddr {
        [Key(0)] public string? PeerEntityName;
        [Key(1)] public Mailbox? Peer;
        [Key(2)] public string? AvatarId;

        public ChannelAddr() { }

        public ChannelAddr(string? peerEntityName, Mailbox peer) => (PeerEntityName, Peer) = (peerEntityName, peer);

        public ChannelAddr(string? peerEntityName, string avatarId) => (PeerEntityName, AvatarId) = (peerEntityName, avatarId);

        [IgnoreMember] public string? Id => Peer is null ? AvatarId : Peer.Id;

        public string Str() => $"PeerEntityName: {PeerEntityName} Peer: {Peer?.Id} AvatarId: {AvatarId}";
    }

    /// <summary>What a reliable queue puts on the wire: data with its number, or the number up to which all has arrived.</summary>
    [MessagePackObject]
    public sealed class ReliableDataPack {
        public const byte DATA = 0;
        public const byte ACK = 1;

        [Key(0)] public byte[]? Payload;
        [Key(1)] public ushort Una;
        [Key(2)] public ushort Sn;
        [Key(3)] public byte ReliableType;
    }
}
