namespace Kestrix.GameHost;

/// <summary>Words for a game's own entities; the host itself doesn't say them.</summary>
public partial class ServerEntity {
    /// <summary>How the making of a soul went.</summary>
    public enum SoulCreateResult {
        Success,
        DbFailure,
        DbManagerNoAvailable,
        EntityNotFound,
        EntityTypeNotMatch,
    }

    /// <summary>How far a channel of the game's own is.</summary>
    public enum ChannelBuildState {
        Init,
        Ready,
        Attaching,
        Detached,
    }
}
