using Client.Scripts;
using Engine;
using Kestrix.Core;
using TQ5.ClientTiming;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Net;

// Messages of the game: out at once, in through the queues of MessageDispatch.
public sealed unsafe partial class NW_VUVNetworkManager {
    static readonly byte[] zeroBytes = [];

    readonly MessageDispatch messages = new();
    readonly Dictionary<uint, double> m_kMessageTimeOut = new(8);           // when each kind was sent last

    // ---- out

    /// <summary>Sends the first so many bytes, or all for a length of 0. The callback gets the bytes back in any case.</summary>
    public void SendMessage(uint uiMsgTypeID, byte[]? akBody, int length = 0, Action<byte[]>? clearCall = null) {
        akBody ??= zeroBytes;
        try {
            if (EngineClient is { } client) {
                RecordCurReqTime(uiMsgTypeID);
                client.SendMsg(uiMsgTypeID, HeartbeatTiming.Prepare(this, uiMsgTypeID, length < 1 ? akBody : akBody.AsMemory(0, length)));
                if (GS_Debug.m_bShowLog) GS_Debug.Log("VexmoorClient SendMessageId: {0}", uiMsgTypeID);
            } else Engine.Log.Error($"SendMessage Failed, Network EngineClient has not created:{uiMsgTypeID}");
        } catch (Exception e) { GS_Debug.LogError((object)e.Message); } finally { clearCall.Tell(akBody); }
    }

    /// <summary>Sends bytes that lie in native memory, such as those of a message that is being read.</summary>
    public void SendMessageUnSafe(uint uiMsgTypeID, long address, int length) {
        if (length < 1) {
            SendMessage(uiMsgTypeID, zeroBytes);
            return;
        }
        byte[] buffer = MemoryBufferFactory.Instance.GetBufferSize(length, MemoryTag.Network);
        new ReadOnlySpan<byte>((void*)address, length).CopyTo(buffer);
        SendMessage(uiMsgTypeID, buffer, length, clearBufferData);
    }

    static readonly Action<byte[]> clearBufferData = static buffer => MemoryBufferFactory.Instance.Recycle(buffer, MemoryTag.Network);

    /// <summary>Sends a heartbeat. Its answer says how long the way is, see <see cref="GetPing"/>.</summary>
    public void Ping() => SendMessage((uint)EnprotoType.Ping, zeroBytes);

    /// <summary>The round trip of that kind of message begins now.</summary>
    public void RecordCurReqTime(uint uMessageId) => m_kMessageTimeOut[uMessageId] = Now;

    // ---- in

    /// <summary>As if the server had sent that message.</summary>
    public void OnMsgReceived(uint msgId, byte[]? oProtocolContext) => OnMsgReceived(msgId, oProtocolContext.AsMemory());

    internal void OnMsgReceived(uint msgId, ReadOnlyMemory<byte> payload) {
        try {
            double now = Now;
            if (m_kMessageTimeOut.Remove(msgId, out double sent)) m_iDownRtt = (float)((now - sent) * 1000);
            if (msgId is (uint)EnprotoType.Ping or (uint)EnprotoType.MulitMessage) {
                double wait = RecoveryDispatchTiming.TryGetQueueWait(out double waited) ? waited : double.NaN;
                if (HeartbeatTiming.Receive(this, msgId, payload, wait, out float milliseconds)) m_iHeartTime = milliseconds;
            }
            messages.Add(msgId, payload.Span, now);
        } catch (Exception e) { GS_Debug.LogError("OnRecivePublish Exception:{0}", e); }
    }

    /// <summary>
    /// Messages arrive in groups from now on: the array gets how many there are at 1, then kind, length and address of each from 2, 6, 10… on,
    /// and the callback runs. The addresses hold until it is over, see <see cref="ReadBytes"/>.
    /// </summary>
    public void SetSessionRequestCallbackArray(Action? kLuaCallback, int iMessageCount, LuaArrAccess luaArrAccess, LuaArrAccess? prioritySetting = null) {
        messages.Open(kLuaCallback, iMessageCount, luaArrAccess);
        if (prioritySetting != null) messages.SetPriorities(prioritySetting);
    }

    /// <summary>Makes the groups larger, never smaller.</summary>
    public void ChangeMessageCallBackCount(int iCount) => messages.m_iOneCallArrayCount = Math.Max(iCount, messages.m_iOneCallArrayCount);

    /// <summary>
    /// Which kinds of messages may be dropped when they come late. The array has the index of its last pair, then pairs of kind and <see
    /// cref="PrioritySetting"/>.
    /// </summary>
    public void SetPrioritySetting(LuaArrAccess prioritySetting) => messages.SetPriorities(prioritySetting);

    /// <summary>Size of a group, most messages a frame, seconds after which the two droppable kinds are old, seconds a frame has for messages.</summary>
    public void SetQSSetting(LuaArrAccess prioritySetting) => messages.Configure(prioritySetting);

    /// <summary>Queues a message again. Its address must hold until then.</summary>
    public void PlayRecords(ref MessageInfoCache kNowMessage) {
        kNowMessage.m_fReciveTime = Now;
        messages.Repeat(kNowMessage);
    }

    /// <summary>The bytes of a message, an answer or a push as a text, while its callback runs.</summary>
    public ReadOnlySpan<byte> ReadBytes(long address, int length) {
        if (length == 0) return default;
        if (length < 0 || !messages.Holds(address, length) && !IsLent(address, length))
            throw new ArgumentException($"no message lies at {address} with {length} bytes");
        return new((void*)address, length);
    }
}
