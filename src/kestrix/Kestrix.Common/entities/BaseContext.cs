using Kestrix.Common.Network;

namespace Kestrix.Common.Internal;

/// <summary>All that belongs to the entities of one client or server.</summary>
public class BaseContext {
    public BaseContext(IHeartbeatSender? heartbeatSender) {
        EntityFactory = new EntityFactory(this);
        EntityManager = new EntityManager();
        ChannelManager = new ChannelManager(heartbeatSender);
    }

    public EntityFactory EntityFactory { get; }

    public EntityManager EntityManager { get; }

    public ChannelManager ChannelManager { get; }
}
