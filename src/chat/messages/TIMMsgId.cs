namespace Client.Chat;

/// <summary>The requests of scripts, and what they are told.</summary>
public enum TIMMsgId {
    JoinChannelRequest, QuitChannelRequest, GetJoinedChannelRequest, SendTextMessageRequest, NotifyNewTextMessage,
    StartRecordAudioRequest, StopRecordAndSendAudioRequest, CancelRecordAudioRequest, PlayAudioRequest, StopAudioRequest,
    NotifyNewAudioMessage, GetHistoryMessageRequest, DeleteHistoryMessageRequest, SendAudioMessageRequest
}
