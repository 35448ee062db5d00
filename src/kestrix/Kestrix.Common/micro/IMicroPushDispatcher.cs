namespace Kestrix.Common.Micro;

/// <summary>Takes each target entity's push in place of the entity's own push method.</summary>
public delegate void OnMicroServiceMsgPush(BaseEntity entity, OnPushContext ctx, string method, ReadOnlyMemory<byte> parameters);

/// <summary>Delivers the pushes of micro services to the entities that they are meant for.</summary>
public interface IMicroPushDispatcher {
    void OnMicroServicePush(IEnumerable<string> epIds, OnPushContext ctx, string method, ReadOnlyMemory<byte> parameters);
    void SetOnPushCallback(OnMicroServiceMsgPush? callback);
}
