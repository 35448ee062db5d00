/*
 * Ties one room's events to the adapter, adding the room's id and the user's id, which most of
 * these events do not carry. The adapter makes one for a room before entering it and calls
 * Subscribe; it calls Unsubscribe before putting another in its place or destroying the room.
 */
namespace Client.Chat;

/// <summary>Brings what happens in one room to the adapter.</summary>
sealed class ChannelEventHandlers(VoiceCallAdapter m_kOwner, ITMGContext m_kChannel, string m_sChannelId, string m_sUserId) {
    public void Subscribe() {
        m_kChannel.OnEnterRoomCompleteEvent += OnEnter;
        m_kChannel.OnExitRoomCompleteEvent += OnExit;
        m_kChannel.OnEndpointsUpdateInfoEvent += OnMembers;
        m_kChannel.OnNetworkQualityStatisticsEvent += OnQuality;
    }

    /// <summary>
    /// Must run on the instance that subscribed, because a handler is removed by its target and
    /// method.
    /// </summary>
    public void Unsubscribe() {
        m_kChannel.OnEnterRoomCompleteEvent -= OnEnter;
        m_kChannel.OnExitRoomCompleteEvent -= OnExit;
        m_kChannel.OnEndpointsUpdateInfoEvent -= OnMembers;
        m_kChannel.OnNetworkQualityStatisticsEvent -= OnQuality;
    }

    void OnEnter(int code, string error) => m_kOwner.OnJoined(m_sChannelId, m_sUserId, code, error);
    void OnExit() => m_kOwner.OnLeft(m_sChannelId);
    void OnMembers(int id, int count, string[] members) => m_kOwner.OnMembers(m_sChannelId, m_sUserId, id, count, members);
    /// <summary>
    /// Goes straight to the scripts, with this device's quality only; that of the others is dropped
    /// here.
    /// </summary>
    void OnQuality(NetworkQuality local, NetworkQuality[] others) => m_kOwner.Tell("OnNetworkQualityStatisticsEvent", m_sChannelId, m_sUserId, local);
}
