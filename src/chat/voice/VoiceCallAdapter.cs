using Client.Scripts;
using Engine;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Chat;

/// <summary>
/// Voice chat: rooms in which players talk, and short recordings for the chat. What happens in rooms is told to the functions of the scripts'
/// table "VoiceCall_Util". The game has no voice service, so nobody can join a room and recording answers <see cref="ReturnCode.NotInit"/>.
/// </summary>
public sealed partial class VoiceCallAdapter : Singleton<VoiceCallAdapter> {
    /// <summary>What recordings answer besides the codes of the service.</summary>
    public enum ReturnCode { Success = 0, NotInit = 1, ExecuteFailed = 3 }

    readonly Dictionary<string, ITMGContext> m_kChannelMap = [];
    readonly Dictionary<string, bool> m_kJoinedChannelMap = [];
    readonly Dictionary<string, ChannelEventHandlers> m_kChannelHandlers = [];
    ITMGContext? voiceApi;
    string? m_sUserId;
    LuaTable? m_voiceUtilTable;
    bool m_bLeavingAllChannel;

    // ---- life ----

    /// <summary>Starts nothing: there is no voice service.</summary>
    public bool Init(string userId) => false;

    /// <summary>Uses a service that runs already.</summary>
    internal void Use(ITMGContext context, string userId) {
        (voiceApi, m_sUserId) = (context, userId);
        PairedCallTracker.Enter("GME.Init", true);
    }

    public bool UnInit() {
        if (m_sUserId == null) return true;
        foreach (var (id, handlers) in m_kChannelHandlers) {
            handlers.Unsubscribe();
            PairedCallTracker.Leave("GME.ChannelEvent:" + id);
        }
        m_kChannelHandlers.Clear();
        foreach (var (id, channel) in m_kChannelMap) {
            if (PairedCallTracker.GetCount("GME.Room:" + id) > 0)
                GS_Debug.LogFormat(LogKind.Warning, true, "[PairedCallTracker] 在房状态下销毁子实例(P1-4 存量现象): channel={0}", id);
            voiceApi!.DestroySubInstance(channel);
        }
        m_kChannelMap.Clear();
        m_kJoinedChannelMap.Clear();
        m_bLeavingAllChannel = false;
        if (voiceApi!.Uninit() is var code and not QAVError.OK) GS_Debug.LogError($"Voice SDK Error:voiceApi.Uninit failed: {code}");
        PairedCallTracker.Leave("GME.Init");
        (voiceApi, m_sUserId) = (null, null);
        return true;
    }

    public void OnUpdateLogic() { }

    // ---- rooms ----

    /// <summary>Enters a room. "OnJoinChannel" tells how it went.</summary>
    public bool JoinChannel(string channelId, ITMGRoomType roomType, string sign) {
        if (m_sUserId == null) return false;
        if (GetChannel(channelId) is not { } channel) {
            channel = voiceApi!.CreateSubInstance();
            if (channel == null || channel.Init("", m_sUserId) != QAVError.OK) return false;
            m_kChannelMap.Add(channelId, channel);
        }
        if (channel.IsRoomEntered()) {
            OnJoined(channelId, m_sUserId, QAVError.OK, "OK.");
            return true;
        }
        Subscribe(channelId, channel);
        if (channel.EnterRoom(channelId, roomType, sign) != QAVError.OK) return false;
        PairedCallTracker.Enter("GME.Room:" + channelId, true);
        return true;
    }

    void Subscribe(string channelId, ITMGContext channel) {
        if (m_kChannelHandlers.TryGetValue(channelId, out var before)) {
            before.Unsubscribe();
            PairedCallTracker.Leave("GME.ChannelEvent:" + channelId);
        }
        var handlers = m_kChannelHandlers[channelId] = new ChannelEventHandlers(this, channel, channelId, m_sUserId!);
        handlers.Subscribe();
        PairedCallTracker.Enter("GME.ChannelEvent:" + channelId, true);
    }

    /// <summary>Leaves a room. "OnLeaveChannel" tells when it is done.</summary>
    public bool LeaveChannel(string channelId) => GetChannel(channelId)?.ExitRoom() == QAVError.OK;

    /// <summary>Leaves all; "OnLeaveChannelAll" comes after the last one.</summary>
    public bool LeaveChannelAll() {
        m_bLeavingAllChannel = true;
        return All(static (self, id, _) => self.LeaveChannel(id));
    }

    public bool IsInChannel(string channelId) => m_kJoinedChannelMap.GetValueOrDefault(channelId);

    public bool IsInAnyChannel() => m_kChannelMap.Keys.Any(IsInChannel);

    public ITMGContext? GetChannel(string channelId) => m_kChannelMap.GetValueOrDefault(channelId);

    /// <summary>From now on the player is heard in this room only.</summary>
    public bool SpeakToChannelID(string channelID) => All((_, id, channel) => channel.GetAudioCtrl().EnableMic(id == channelID) == QAVError.OK);

    // All are tried, also after one that fails.
    bool All(Func<VoiceCallAdapter, string, ITMGContext, bool> act) {
        bool isOk = true;
        foreach (var (id, channel) in m_kChannelMap.ToArray()) isOk &= act(this, id, channel);
        return isOk;
    }

    // ---- what happens there ----

    internal void OnJoined(string channelId, string userId, int code, string error) {
        // Only those that were entered count when all are left.
        if (m_kChannelMap[channelId].IsRoomEntered()) m_kJoinedChannelMap[channelId] = true; else m_kJoinedChannelMap.Remove(channelId);
        Tell("OnJoinChannel", channelId, userId, code, error);
    }

    internal void OnLeft(string channelId) {
        PairedCallTracker.Leave("GME.Room:" + channelId);
        m_kJoinedChannelMap.Remove(channelId);
        Tell("OnLeaveChannel", channelId);
        if (!m_bLeavingAllChannel || m_kJoinedChannelMap.Count > 0) return;
        m_bLeavingAllChannel = false;
        Tell("OnLeaveChannelAll");
    }

    internal void OnMembers(string channelId, string userId, int eventId, int count, string[] members) {
        (string? function, bool flag) = eventId switch {
            1 or 2 => ("OnMemberChange", eventId == 1),
            3 or 4 => ("OnMemberMicMute", eventId == 4),
            5 or 6 => ("OnMemberVad", eventId == 5),
            _ => (null, false)
        };
        if (function != null) Tell(function, channelId, userId, flag, count, members);
    }

    internal void Tell(string function, params object?[] arguments) {
        if (m_voiceUtilTable is not { Env.IsClosed: false })
            m_voiceUtilTable = LA_LuaManager.Instance.GetLuaGlobalEnv()?.Global.Get<LuaTable>("VoiceCall_Util");
        LA_LuaManager.Instance.CallLuaFunction(m_voiceUtilTable, function, arguments);
    }
}
