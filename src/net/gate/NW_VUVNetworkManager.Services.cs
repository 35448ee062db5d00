using Client.Base;
using Engine;
using Kestrix.Common;
using Kestrix.Common.Micro;
using MessagePack;
using Vexmoor;

namespace Client.Net;

// Calls of the game's services, and what these push to the player.
public sealed unsafe partial class NW_VUVNetworkManager {
    /// <summary>The push that brings messages of the game.</summary>
    const string COMMON_MICRO_SERVICE_NAME = "PushMessageToClient";

    static readonly MessagePackSerializerOptions pushOptions = MessagePackSerializerOptions.Standard.WithResolver(CustomResolver.Instance);

    readonly Dictionary<int, Action<RpcStatus, long, long>> _pendingCallbacks = [];
    Pool<CallbackWithId> _wrapperPool => field ??= new(() => new(this));
    RouteOptions? m_kRouteOptions;
    Action<string, long, long>? m_kMicroServerRequestCallback;
    int _nextCallId;
    (long Address, long Length) lent;                   // the answer or push that a script reads now

    /// <summary>Gets every push that brings no game messages: its name, where its parameters lie, and their length.</summary>
    public void SetSessionMicroRequestCallBack(Action<string, long, long>? kMicroLuaCallBack) => m_kMicroServerRequestCallback = kMicroLuaCallBack;

    // ---- calls

    /// <summary>Calls a service. The hint says whom the call is about, so that all such calls find the same server.</summary>
    public void SendMicroMessage(string strServiceName, string strMethodName, byte[]? request, Action<RpcStatus, byte[]?>? callBack, string? hint = null) {
        try { CallService(strServiceName, strMethodName, request ?? zeroBytes, callBack, hint); } catch (Exception e) {
            GS_Debug.LogError((object)e.Message);
            callBack.Answer(RpcStatus.NO_CONNECTION, null);
        }
    }

    /// <summary>Calls a service with a request in native memory; the script reads the answer where it lies.</summary>
    public void SendMicroMessageUnSafe(
        string strServiceName, string strMethodName, long address, int length, Action<RpcStatus, long, long>? luaCallBackUnsafe, string? hint = null) {
        // The client takes a request as a whole array, so none out of a pool would fit.
        byte[] request = length < 1 ? zeroBytes : new ReadOnlySpan<byte>((void*)address, length).ToArray();
        var answer = _wrapperPool.Take();
        answer.CallId = ++_nextCallId;
        if (luaCallBackUnsafe != null) _pendingCallbacks[answer.CallId] = luaCallBackUnsafe;
        try {
            if (!CallService(strServiceName, strMethodName, request, answer.Callback, hint)) answer.Forget();
        } catch (Exception e) {
            GS_Debug.LogError((object)e.Message);
            answer.Callback.Answer(RpcStatus.NO_CONNECTION, null);
        }
    }

    bool CallService(string service, string method, byte[] request, Action<RpcStatus, byte[]?>? callBack, string? hint) {
        if (EngineClient is not { } client) {
            Engine.Log.Error("SendMicroMessage Failed, Network EngineClient has not created");
            return false;
        }
        if (!string.IsNullOrEmpty(hint)) m_kRouteOptions!.Hint = hint;
        client.CallService(service, method, request, callBack, null, string.IsNullOrEmpty(hint) ? null : m_kRouteOptions);
        return true;
    }

    /// <summary>Brings one answer at a time to the script that waits for it, and then serves the next call.</summary>
    sealed class CallbackWithId {
        readonly NW_VUVNetworkManager manager;

        public int CallId;
        public readonly Action<RpcStatus, byte[]?> Callback;

        public CallbackWithId(NW_VUVNetworkManager manager) => (this.manager, Callback) = (manager, OnResponse);

        void OnResponse(RpcStatus status, byte[]? answer) {
            if (CallId == 0) return;
            manager._pendingCallbacks.Remove(CallId, out var script);
            Forget();
            if (script == null) return;
            fixed (byte* first = answer) {
                var before = manager.Lend(first, answer?.Length ?? 0);
                try { script(status, manager.lent.Address, manager.lent.Length); } finally { manager.lent = before; }
            }
        }

        public void Forget() {
            manager._pendingCallbacks.Remove(CallId);
            CallId = 0;
            manager._wrapperPool.GiveBack(this);
        }
    }

    // ---- pushes

    void OnMicroServiceMsgReceived(OnPushContext ctx, string method, ReadOnlyMemory<byte> parameters) {
        if (method != COMMON_MICRO_SERVICE_NAME) {
            if (m_kMicroServerRequestCallback is not { } script) return;
            fixed (byte* first = parameters.Span) {
                var before = Lend(first, parameters.Length);
                try { script(method, lent.Address, lent.Length); } finally { lent = before; }
            }
            return;
        }
        foreach (var message in MessagePackSerializer.Deserialize<PushMessageToClientNotify[]?>(parameters, pushOptions) ?? [])
            OnMsgReceived((uint)message.MsgId, message.MsgData);
    }

    // ---- reading in place

    /// <summary>Lets a script read there, and says where it could until now.</summary>
    (long, long) Lend(byte* first, int length) {
        var before = lent;
        lent = ((long)first, length);
        return before;
    }

    bool IsLent(long address, int length) => address >= lent.Address && address - lent.Address <= lent.Length - length;
}
