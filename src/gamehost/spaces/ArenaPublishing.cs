using System.Buffers.Binary;
using Kestrix.Common;
using Kestrix.GameHost.AOI;

namespace Kestrix.GameHost;

/// <summary>
/// What an entity tells clients of itself: its own, those of others who see it, or all. Calls also take up to seven plain arguments.
/// A message isn't copied: under <see cref="AOINotifyPolicy.PULL"/> leave its array alone afterwards.
/// </summary>
public partial class ArenaEntity {
    const int TransformLength = 25;

    [ThreadStatic] static byte[]? s_posDirBuf;

    [PlainArguments]
    public void CallOwn<TArguments>(string methodName, TArguments arguments) where TArguments : struct, IRpcArguments =>
        _actor.Call(GameServer.AOINotifyPolicy, RpcCallType.CALL_OWN, methodName, arguments);

    [PlainArguments]
    public void CallOther<TArguments>(string methodName, TArguments arguments) where TArguments : struct, IRpcArguments =>
        _actor.Call(GameServer.AOINotifyPolicy, RpcCallType.CALL_OTHER, methodName, arguments);

    [PlainArguments]
    public void CallAll<TArguments>(string methodName, TArguments arguments) where TArguments : struct, IRpcArguments =>
        _actor.Call(GameServer.AOINotifyPolicy, RpcCallType.CALL_ALL, methodName, arguments);

    public void CallOwnRaw(byte[]? message, int length) => _actor.CallRaw(GameServer.AOINotifyPolicy, RpcCallType.CALL_OWN, message, length);
    public void CallOtherRaw(byte[]? message, int length) => _actor.CallRaw(GameServer.AOINotifyPolicy, RpcCallType.CALL_OTHER, message, length);
    public void CallAllRaw(byte[]? message, int length) => _actor.CallRaw(GameServer.AOINotifyPolicy, RpcCallType.CALL_ALL, message, length);

    // Messages of the framework.
    public void CallOwnSys(byte[]? message, int length) => _actor.CallSys(GameServer.AOINotifyPolicy, RpcCallType.CALL_OWN, message, length);
    public void CallOtherSys(byte[]? message, int length) => _actor.CallSys(GameServer.AOINotifyPolicy, RpcCallType.CALL_OTHER, message, length);
    public void CallAllSys(byte[]? message, int length) => _actor.CallSys(GameServer.AOINotifyPolicy, RpcCallType.CALL_ALL, message, length);

    /// <summary>
    /// Where it is and where it looks. A pushed message has been delivered when the call returns,
    /// so one array serves all but those who move because they hear of it.
    /// </summary>
    public void NotifyTransformToClient() {
        bool isPushed = GameServer.AOINotifyPolicy == AOINotifyPolicy.PUSH;
        byte[] message = isPushed && s_posDirBuf is { } free ? free : new byte[TransformLength];
        s_posDirBuf = null;
        message[0] = UpdateSysMessageId.POS_DIR;
        ReadOnlySpan<float> values = [Position.X, Position.Y, Position.Z, Pitch, Yaw, Roll];
        for (int i = 0; i < values.Length; i++) BinaryPrimitives.WriteSingleLittleEndian(message.AsSpan(1 + 4 * i), values[i]);
        CallAllSys(message, TransformLength);
        if (isPushed) s_posDirBuf = message;
    }
}
