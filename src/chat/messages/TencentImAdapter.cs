/*
 * Carries requests and results between the scripts and the service. The constructor starts the
 * service, registers callbacks and fills m_kHandlers; IsReady turns true after that. Send runs the
 * handler of a number, callbacks of the service fill the queues, and Poll empties them towards the
 * scripts. Deliver tells the scripts the address of a body, and ReadBytes lets them read there
 * while their callback runs. Dispose takes the callbacks back, clears the queues and stops the
 * service.
 */
using System.Collections.Concurrent;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Client.Scripts;
using Engine;
using Google.Protobuf;
using Vexmoor;

namespace Client.Chat;

/// <summary>
/// The chat for scripts: turns their numbered requests into calls of a messaging service, and what comes from there into results. Those wait in
/// queues, from which <see cref="Poll"/> takes a few at a time: much talk costs several frames a little, not one of them much. Main thread.
/// </summary>
public sealed unsafe partial class TencentImAdapter : INetworkLibrary {
    const string m_kLogTag = "Chat:TencentImAdapter";
    const int m_iMaxReconnectCount = 3, m_iMaxChatQueueSize = 150, MostAtOnce = 5;

    readonly IImService service;
    readonly Action<bool> setLoginState;
    readonly ConcurrentQueue<ClientContext> m_kClientContextQueue = [];
    readonly ConcurrentQueue<ImMessage> m_kChatMessageQueue = [];
    readonly ConcurrentQueue<uint> m_kNotifyQueue = [];
    readonly Dictionary<uint, Action<byte[]?>> m_kHandlers = [];
    readonly Dictionary<uint, Action?> m_kTencentNotifyCallback = [];
    Action? m_kRequestLuaCallback;
    LuaArrAccess? m_kLuaArrAccess;
    bool m_bCallbackRegistered;
    (long Address, int Length) reading;                 // what scripts may read now

    internal TencentImAdapter(long sdkAppId, IImService service, Action<bool> setLoginState) {
        (this.service, this.setLoginState) = (service, setLoginState);
        PairedCallTracker.CaptureMainThread();
        Log.Info("[Chat:SdkInitStarting]");
        var result = service.Init(sdkAppId, Folders.Persistent + "/TIM-Config", Folders.Persistent + "/TIM-Log");
        // The constructor ends here without throwing: IsReady stays false, no callback is
        // registered and there are no handlers.
        if (result != TIMResult.TIM_SUCC) {
            GS_Debug.LogError("[Chat:SdkInitFailed] res={0}", result);
            GS_Debug.LogError("{0} TencentImAdapter Init fail, errorcode: {1}", m_kLogTag, result);
            return;
        }
        Log.Info("[Chat:SdkInitSucceeded]");
        GS_Debug.AddGreenLog(m_kLogTag + " TencentImAdapter Init Success");
        try {
            Listen();
            AddHandlers();
            OpenFolders();
        } catch {
            Dispose();                                  // nobody else can: the caller never gets it
            throw;
        }
        IsReady = true;
    }

    /// <summary>Whether the service runs; else whoever made this drops it.</summary>
    public bool IsReady { get; }

    void Listen() {
        service.RecvNewMsg = OnRecvNewMsg;
        PairedCallTracker.Enter("TIM.RecvNewMsgCallback", true);
        service.KickedOffline = () => LoseLogin("[Chat:KickedOffline]");
        service.UserSigExpired = () => LoseLogin("[Chat:UserSigExpired]");
        service.NetworkStatus = static status => Log.Info($"[Chat:NetworkStatus] status={status}");
        VoiceCallAdapter.Instance.AddRecordFileCompleteCallback(OnRecordComplete);
        PairedCallTracker.Enter("PTT.RecordCallback", true);
        VoiceCallAdapter.Instance.AddPlayFileCompleteCallback(OnPlayComplete);
        PairedCallTracker.Enter("PTT.PlayCallback", true);
        // Tells Dispose that there are callbacks to take back. It clears this again, so they are
        // taken back once and the counts of PairedCallTracker stay in pairs.
        m_bCallbackRegistered = true;
    }

    void LoseLogin(string why) {
        Log.Error(why);
        // The count is read once, before the loop: each code is taken from the front and put back
        // at the end, so the rest keep their order and the loop ends. With 9, 4100, 9 waiting,
        // 4100 is left.
        for (int left = m_kNotifyQueue.Count; left > 0 && m_kNotifyQueue.TryDequeue(out uint code); left--)
            if (code != (uint)TIMErrorCode.LoginSucc) m_kNotifyQueue.Enqueue(code);        // it is no longer true
        setLoginState(false);
    }

    /// <summary>Nothing is heard of the service afterwards. It doesn't log out first.</summary>
    public void Dispose() {
        if (m_bCallbackRegistered) {
            VoiceCallAdapter.Instance.RemoveRecordFileCompleteCallback(OnRecordComplete);
            PairedCallTracker.Leave("PTT.RecordCallback");
            VoiceCallAdapter.Instance.RemovePlayFileCompleteCallback(OnPlayComplete);
            PairedCallTracker.Leave("PTT.PlayCallback");
            service.RecvNewMsg = null;
            PairedCallTracker.Leave("TIM.RecvNewMsgCallback");
            (service.KickedOffline, service.UserSigExpired, service.NetworkStatus) = (null, null, null);
            m_bCallbackRegistered = false;
        }
        m_kHandlers.Clear();
        m_kTencentNotifyCallback.Clear();
        m_kClientContextQueue.Clear();
        m_kChatMessageQueue.Clear();
        m_kNotifyQueue.Clear();
        m_kHistoryBatchQueue.Clear();
        m_kCurrentHistoryBatch = null;
        GS_Debug.LogFormat(LogKind.Info, true, "TencentIMSDK: 开始删除");
        service.Uninit();
        if (PairedCallTracker.GetCount("TIM.Login") > 0) PairedCallTracker.Leave("TIM.Login");       // whoever is in is logged out by that
    }

    // ---- requests ----

    public void Send(uint dwMsgID, byte[]? oBody, Action? kLuaCallback, LuaArrAccess? luaArrAccess) {
        // A number without a handler does nothing but change the callback and the array. A handler
        // that throws is logged, and the two are still replaced. Results wait for Poll, so even
        // one that is queued while the handler runs goes to the new callback.
        if (m_kHandlers.TryGetValue(dwMsgID, out var handler))
            try { handler(oBody); } catch (Exception e) { GS_Debug.LogError("{0} request {1} can't be done: {2}", m_kLogTag, dwMsgID, e.Message); }
        (m_kRequestLuaCallback, m_kLuaArrAccess) = (kLuaCallback, luaArrAccess);
    }

    /// <summary>
    /// Poll looks these up by the codes in m_kNotifyQueue, so the number here is one of
    /// TIMErrorCode, not of TIMMsgId. A later registration for the same code replaces the earlier
    /// one.
    /// </summary>
    public void RegisterNotifyEvent(uint dwMsgID, Action? kLuaCallback, LuaArrAccess? luaArrAccess) => m_kTencentNotifyCallback[dwMsgID] = kLuaCallback;

    /// <summary>
    /// A message whose fields all have their default values is written as no bytes at all. It is
    /// then queued like a missing body, with a length of 0.
    /// </summary>
    void Result(TIMMsgId id, int errorCode, IMessage? body = null) =>
        m_kClientContextQueue.Enqueue(new((uint)id, errorCode, body?.ToByteArray() is { Length: > 0 } bytes ? new(bytes) : default));

    void Notify(TIMErrorCode code) => m_kNotifyQueue.Enqueue((uint)code);

    // ---- results ----

    /// <summary>At most five of each kind; the others come the next time.</summary>
    public void Poll() {
        // Receive queues its notifications as results, and this loop is over by then: a new text
        // taken out in one poll reaches the scripts in the next. The same holds for what
        // AssembleHistory finishes.
        for (int i = 0; i < MostAtOnce && m_kClientContextQueue.TryDequeue(out var result); i++) Deliver(result);
        for (int i = 0; i < MostAtOnce && m_kChatMessageQueue.TryDequeue(out var message); i++) Receive(message);
        for (int i = 0; i < MostAtOnce && m_kNotifyQueue.TryDequeue(out uint code); i++) {
            // The login state is set before the scripts are told, so their callback finds the new
            // one. Other codes, such as 4100, leave it as it is.
            if ((TIMErrorCode)code is TIMErrorCode.LoginFailed or TIMErrorCode.LogoutSucc) setLoginState(false);
            else if (code == (uint)TIMErrorCode.LoginSucc) setLoginState(true);
            m_kTencentNotifyCallback.GetValueOrDefault(code).Tell();
        }
        AssembleHistory();
    }

    // The body stays where it is until the callback is over.
    void Deliver(ClientContext result) {
        // The result is out of the queue already: without a callback it is dropped, not kept for a
        // later one.
        if (m_kRequestLuaCallback == null) return;
        fixed (byte* body = result.Body.AsSpan()) {
            // An empty body has address 0 and length 0, as fixed gives null for an empty span.
            reading = ((long)body, result.Body.Count);
            if (m_kLuaArrAccess is { } array) {
                array.SetDouble(1, result.MsgID);
                array.SetInt(2, result.Body.Count);
                // A double holds whole numbers exactly up to 2^53, which is the limit for an
                // address passed this way.
                array.SetDouble(3, (long)body);
                array.SetInt(4, result.errorCode);
            }
            m_kRequestLuaCallback.Tell();
            reading = default;
        }
    }

    internal ReadOnlySpan<byte> ReadBytes(long address, int length) {
        // Nothing is read for a length of 0, so the address doesn't matter; results without a body
        // come with address 0.
        if (length == 0) return default;
        // Subtracts rather than adds, so a huge length can't overflow. With 10 bytes at 1000, 6
        // bytes at 1004 pass, as 4 <= 4, and 7 don't, as 4 > 3. Outside a callback reading is (0,
        // 0), and a length above 0 is refused.
        bool isThere = length > 0 && address >= reading.Address && address - reading.Address <= reading.Length - length;
        if (!isThere) throw new ArgumentException($"no message lies at {address} with {length} bytes");
        // The span points into the body that Deliver holds fast, so whoever wants the bytes after
        // the callback must copy them.
        return MemoryMarshal.CreateReadOnlySpan(ref Unsafe.AsRef<byte>((void*)address), length);
    }
}
