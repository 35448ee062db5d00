using Kestrix.GameHost.AOI.Buffers;

namespace Kestrix.GameHost.AOI.Internal;

/// <summary>What the worlds of one thread use again and again. Each host has its thread, so nothing is locked.</summary>
static class InnerPool {
    const int Capacity = 10240;

    [ThreadStatic] static ObjectPool<LinkedListNode<AOINotification>>? notifications;
    [ThreadStatic] static ObjectPool<HashSet<AOIActor>>? actorIds;
    [ThreadStatic] static ObjectPool<Dictionary<AOIActor, ActorAOIReference>>? references;

    public static ObjectPool<LinkedListNode<AOINotification>> s_AOINotificationPool => notifications ??= new(Capacity);
    public static ObjectPool<HashSet<AOIActor>> s_ActorIdHashsetPool => actorIds ??= new(Capacity);
    public static ObjectPool<Dictionary<AOIActor, ActorAOIReference>> s_AOIReferenceDictPool => references ??= new(Capacity);
}
