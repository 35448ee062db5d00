namespace Client.Chat;

/// <summary>What is spoken and heard in a room. States are 0 for off.</summary>
public interface ITMGAudioCtrl {
    int EnableMic(bool isOn);
    int GetMicState();
    int EnableSpeaker(bool isOn);
    int GetSpeakerState();
    int SetMicVolume(int volume);
    int GetMicVolume();
    int SetSpeakerVolume(int volume);
    int GetSpeakerVolume();
    int AddAudioBlackList(string userId);
    int RemoveAudioBlackList(string userId);
}
