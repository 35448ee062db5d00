using System.Globalization;
using Client.Content;
using Client.Scripts;
using Engine;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Chat;

/// <summary>
/// The scripts' way to the chat. They start it, set the callback that all results go to, log in, and send numbered requests; see <see cref="TIMMsgId"/>
/// and client_proto/TencentIM.proto. Without an "im_app_id" in the settings of the build there is no chat. Main thread.
/// </summary>
public sealed class NW_ChatNetworkManager : SingletonBehaviour<NW_ChatNetworkManager> {
    NetworkClient? chatClient;
    TencentImAdapter? adapter;
    Action? m_kRequestLuaCallback, m_kNotifyNewLuaCallback, m_kNotifySendMessageResultLuaCallback;
    bool m_bIsActive, m_bIsLogin;
    long m_lInitializedSdkAppId;
    LuaArrAccess? m_kluaArrAccess;

    /// <summary>The one that has been started; asking makes none.</summary>
    internal static NW_ChatNetworkManager? Running { get; private set; }

    public static string ConfiguredImAppId => LauncherConfig.IMAppId;

    /// <summary>There is a chat to log in to. A town that was away when the game began has one once its services answer.</summary>
    public static bool IsOffered => !string.IsNullOrWhiteSpace(ConfiguredImAppId);

    /// <summary>Makes the messaging service; tests have their own.</summary>
    internal static Func<IImService> MakeService { get; set; } = static () => new GateImService();

    // ---- start and end ----

    public new void Init() {
        if (!IsOffered) {
            GS_Debug.Log("[Chat:Disabled]");
            return;
        }
        GS_Debug.Log("[Chat:InitRequested] active={0}", m_bIsActive);
        if (m_bIsActive) return;
        if (!IsAppId(ConfiguredImAppId, out m_lInitializedSdkAppId)) {
            GS_Debug.LogError("[Chat:AppIdInvalid]");
            return;
        }
        try {
            adapter = new TencentImAdapter(m_lInitializedSdkAppId, MakeService(), SetLoginState);
        } catch (Exception e) {
            (chatClient, adapter, m_lInitializedSdkAppId) = (null, null, 0);
            GS_Debug.LogError("[Chat:SdkInitFailed] type={0}", e.GetType().Name);
            return;
        }
        if (!adapter.IsReady) {                         // it has said why
            (adapter, m_lInitializedSdkAppId) = (null, 0);
            return;
        }
        (chatClient, m_bIsActive, Running) = (new NetworkClient(adapter), true, this);
    }

    public void UnInit() {
        if (!m_bIsActive) return;
        m_kRequestLuaCallback = m_kNotifyNewLuaCallback = m_kNotifySendMessageResultLuaCallback = null;
        m_bIsActive = m_bIsLogin = false;               // the notice of the logout can't arrive any more
        if (Running == this) Running = null;
        chatClient!.Dispose();
        (chatClient, adapter) = (null, null);
    }

    protected override void OnDestroyed() {
        try { UnInit(); } finally { base.OnDestroyed(); }
    }

    /// <summary>The scripts that have started it are gone.</summary>
    internal bool IsLeft => Calls.HasEnded(m_kRequestLuaCallback);

    /// <summary>Every second frame: hands some of what has come to the scripts.</summary>
    public void UpdateLogic() {
        if (m_bIsActive) chatClient?.Poll();
    }

    // ---- whom it tells ----

    /// <summary>
    /// Gets all results. The array has the number of the message at 1, the length and the address of its body at 2 and 3, and an error code at 4.
    /// </summary>
    public void SetRequestCallback(Action? kLuaCallback, LuaArrAccess? luaArrAccess) => (m_kRequestLuaCallback, m_kluaArrAccess) = (kLuaCallback, luaArrAccess);

    /// <summary>Hears of a notification, see <see cref="TIMErrorCode"/>.</summary>
    public void SetNotifyNewCallback(uint msgId, Action? kLuaCallback, LuaArrAccess? luaArrAccess) {
        m_kNotifyNewLuaCallback = kLuaCallback;
        RegisterNotifyCallback(msgId, kLuaCallback, luaArrAccess);
    }

    /// <summary>Hears of a notification about what was sent.</summary>
    public void SetNotifySendMessageResultCallback(uint msgId, Action? kLuaCallback, LuaArrAccess? luaArrAccess) {
        m_kNotifySendMessageResultLuaCallback = kLuaCallback;
        RegisterNotifyCallback(msgId, kLuaCallback, luaArrAccess);
    }

    /// <summary>Hears of a notification, while the chat runs.</summary>
    public void RegisterNotifyCallback(uint msgId, Action? kLuaCallback, LuaArrAccess? luaArrAccess) =>
        chatClient?.RegisterNotifyEvent(msgId, kLuaCallback, luaArrAccess);

    /// <summary>The body of a result as a text, while its callback runs.</summary>
    public ReadOnlySpan<byte> ReadBytes(long address, int length) => adapter == null ? default : adapter.ReadBytes(address, length);

    /// <summary>Describes the bodies for the scripts' module "pb".</summary>
    public static ReadOnlySpan<byte> GetMessageDescription() {
        using var stored = typeof(NW_ChatNetworkManager).Assembly.GetManifestResourceStream("messages")!;
        byte[] description = new byte[stored.Length];
        stored.ReadExactly(description);
        return description;
    }

    // ---- the chat ----

    /// <summary>Logs in with an id and the signature that the game's server gives for it.</summary>
    public void Connect(string strAccount, string strToken) => chatClient?.Connect(strAccount, strToken);

    /// <summary>Sends a request, see <see cref="TIMMsgId"/>.</summary>
    public void Send(ushort uiMsgTypeID, byte[]? akBody) => chatClient?.Send(uiMsgTypeID, akBody, m_kRequestLuaCallback, m_kluaArrAccess);

    /// <summary>Logs out.</summary>
    public void Disconnect() => chatClient?.Disconnect();

    public bool GetLoginState() => m_bIsLogin;

    public void SetLoginState(bool bIsLogin) => m_bIsLogin = bIsLogin && m_bIsActive;

    /// <summary>Whether the game's server means the same chat.</summary>
    public bool ValidateServerSdkAppId(string serverSdkAppId) {
        if (!IsOffered) return false;
        string? fault = !IsAppId(serverSdkAppId, out long id) ? "invalid_server_app_id" : id != m_lInitializedSdkAppId ? "app_id_mismatch" : null;
        if (fault == null) GS_Debug.Log("[Chat:AppIdValidated]");
        else GS_Debug.LogError("[Chat:AppIdMismatch] reason={0}", fault);
        return fault == null;
    }

    public bool UsePublicImGroupIds() => LauncherConfig.UsePublicImGroupIds;

    static bool IsAppId(string? text, out long id) => long.TryParse(text, NumberStyles.Integer, CultureInfo.InvariantCulture, out id) && id > 0;
}
