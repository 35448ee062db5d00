using Kestrix.GameHost.AOI.Buffers;

namespace Kestrix.GameHost.AOI.Internal;

/// <summary>What the worlds of one thread use again and again. Each host has its thread, so nothing is locked.</summary>
static class InnerPool {
    const int Capacity = 10240;

    [ThreadStatic] static ObjectPool<LinkedListNode<AOINotification>>? s_notifications;
    [ThreadStatic] static ObjectPool<HashSet<AOIActor>>? s_actorIds;
    [ThreadStatic] static ObjectPool<Dictionary<AOIActor, ActorAOIReference>>? s_references;

    public static ObjectPool<LinkedListNode<AOINotification>> s_AOINotificationPool => s_notifications ??= new(Capacity);
    public static ObjectPool<HashSet<AOIActor>> s_ActorIdHashsetPool => s_actorIds ??= new(Capacity);
    public static ObjectPool<Dictionary<AOIActor, ActorAOIReference>> s_AOIReferenceDictPool => s_references ??= new(Capacity);
}
