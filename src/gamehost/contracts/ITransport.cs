using Kestrix.Common;

namespace Kestrix.GameHost;

/// <summary>Entities that the servers of a cluster find by name.</summary>
public interface ITransport {
    /// <summary>Answers whether the entity got the name.</summary>
    void RegisterGlobalEntity(string name, ServerEntity entity, Action<bool, string>? callback, TimeSpan? timeout, bool crossCluster);

    /// <summary>None for a name that nobody has.</summary>
    Mailbox? GetGlobalMailbox(string name);
}
