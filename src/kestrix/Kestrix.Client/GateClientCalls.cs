/*
 * Turns the client's requests into calls on the gate's stub. The connect requests share SendToken
 * when the login token proves the player, or Request when a mailbox and auth do. Entity calls go a
 * different way: the arguments are written to the global MessagePack writer, copied with id and
 * name into one rented array, and sent with the message by Send, which gives both away.
 */
using System.Buffers.Binary;
using System.Text;
using Kestrix.Common;
using Kestrix.Core;
using Kestrix.Logging;
using Kestrix.Protocol;
using MessagePack;
using static Kestrix.Client.GateClient;
using Void = Kestrix.Protocol.Void;

namespace Kestrix.Client;

/// <summary>
/// What the client says to its game gate. An entity message takes one rented array, which its fields point into; message and array go
/// back once the frame is written.
/// </summary>
public sealed partial class GateClientHandler {
    /// <summary>
    /// Names the method to CallRpcMethod by index, because Send calls the channel directly to hand
    /// over the rented array too. It must match the place of the entity message in the gate's
    /// service.
    /// </summary>
    const ushort EntityMessageIndex = 4;

    public void RequestEncryptToken() => _stub.requestEncryptToken(new Void());

    public void SendConnectServer() {
        // Without a token nothing is sent and no answer will come, so the failure is reported here
        // as if the gate had refused.
        if (!SendToken(ConnectServerReq.ReqType.NewConnection)) _gateClient.HandleConnectResponse(ConnectResult.FAIL);
    }

    /// <summary>
    /// The result is ignored: without a token only the warning is logged, and the connection stays
    /// as it is.
    /// </summary>
    public void SendSwitchToAccount() => SendToken(ConnectServerReq.ReqType.SwitchToAccount);

    bool SendToken(ConnectServerReq.ReqType type) {
        if (_gameClient.Token is not { } token) {
            Log.Warn("no login token found");
            return false;
        }
        _stub.connectServer(new ConnectServerReq { Type = type, Token = ByteString.CopyFrom(token) });
        return true;
    }

    public void SendReconnectServer(ReconnectInfo info) => _stub.connectServer(Request(ConnectServerReq.ReqType.ReConnection, info.Mailbox, info.Auth));

    public void SendBindSoul(BindInfo info) => _stub.connectServer(Request(ConnectServerReq.ReqType.BindSoul, info.BinaryMailbox, info.Auth));

    public void SendBindAccount(BindInfo info) => _stub.connectServer(Request(ConnectServerReq.ReqType.BindAccount, info.BinaryMailbox, info.Auth));

    /// <summary>
    /// The only connect request that carries the two flags. They must be set before the request
    /// goes to the stub.
    /// </summary>
    public void SendBindAvatar(BindInfo info) {
        ConnectServerReq request = Request(ConnectServerReq.ReqType.BindAvatar, info.BinaryMailbox, info.Auth);
        (request.IsCross, request.IsActive) = (info.IsCross, info.IsActive);
        _stub.connectServer(request);
    }

    static ConnectServerReq Request(ConnectServerReq.ReqType type, byte[]? mailbox, byte[]? auth) =>
        new() { Type = type, EntityInfo = ByteString.CopyFrom(mailbox), Auth = ByteString.CopyFrom(auth) };

    public void SendChannelMessage(ChannelMessage message) => _stub.channelMessage(message);

    /// <summary>Calls a method of a server entity; without an id, of the player's own. Method names are plain ASCII.</summary>
    public void CallRpc<TArguments>(string? entityId, string name, TArguments arguments) where TArguments : struct, IRpcArguments {
        PreCallRpc(name);
        // The writer is shared, so nothing may build it again between here and the copy in
        // PostCallRpc, or the arguments would be overwritten.
        MessagePackWriter writer = GlobalMessagePackWriter.BuildGlobalMessagePackWriter();
        arguments.Write(ref writer);
        PostCallRpc(entityId, name, ref writer);
    }

    static void PreCallRpc(string name) => FrameworkProfiler.Tell(name, static (profiler, name) => profiler.BeforeCallRpc(name));

    void PostCallRpc(string? entityId, string name, ref MessagePackWriter writer) {
        ReadOnlySpan<byte> parameters = GlobalMessagePackWriter.GetGlobalMessagePackWriterSpan(ref writer);
        // Checked before renting, so a bad name costs no array. The check also makes name.Length
        // the exact number of bytes, on which the layout relies.
        if (!Ascii.IsValid(name)) throw new ArgumentException("name encoding failed");
        byte[] id = entityId == null ? [] : IdManager.StrToBin(entityId);
        // The layout is arguments, id, name. With 10 bytes of arguments, an id of 12 and the name
        // "Jump", 26 bytes are rented: the id starts at 10 and the name at 22. The array may be
        // longer than asked, so each slice carries its own length.
        byte[] bytes = IOManager.ArrayPool.Rent(parameters.Length + id.Length + name.Length);
        parameters.CopyTo(bytes);
        EntityMessage message = EntityMessage.PoolNew();
        id.CopyTo(bytes, parameters.Length);
        Encoding.ASCII.GetBytes(name, bytes.AsSpan(parameters.Length + id.Length));
        message.AttachSlices(
            entityId == null ? default : new(bytes, parameters.Length, id.Length), new(bytes, parameters.Length + id.Length, name.Length),
            new(bytes, 0, parameters.Length));
        Send(message, bytes);
        FrameworkProfiler.Tell(name, static (profiler, name) => profiler.AfterCallRpc(name));
    }

    /// <summary>Sends a typed game message to the player's server entity.</summary>
    public void CallRpcMessage(uint messageTypeId, ReadOnlySpan<byte> payload) {
        byte[] bytes = IOManager.ArrayPool.Rent(sizeof(uint) + payload.Length);
        // The type id leads the payload as four little-endian bytes: 258 becomes 02 01 00 00. A
        // payload of 6 bytes makes a slice of 10, and the message has neither id nor method name.
        BinaryPrimitives.WriteUInt32LittleEndian(bytes, messageTypeId);
        payload.CopyTo(bytes.AsSpan(sizeof(uint)));
        EntityMessage message = EntityMessage.PoolNew();
        message.AttachSlices(default, default, new(bytes, 0, sizeof(uint) + payload.Length));
        Send(message, bytes);
    }

    /// <summary>
    /// Message and array belong to the channel from here on; a caller must not touch or return
    /// either one afterwards.
    /// </summary>
    void Send(EntityMessage message, byte[] bytes) => _stub.GetChannel()!.CallRpcMethod(EntityMessageIndex, message, bytes);
}
