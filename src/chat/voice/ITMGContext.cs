namespace Client.Chat;

/// <summary>
/// A voice service: the main context, or one of its rooms. Numbers that it answers with are compared with <see cref="QAVError.OK"/>. Its events come on
/// the main thread, once for each room that was entered or left.
/// </summary>
public interface ITMGContext {
    int Init(string appId, string userID);
    int Uninit();
    ITMGContext? CreateSubInstance();
    int DestroySubInstance(ITMGContext sub);
    ITMGPTT GetPttCtrl();
    ITMGAudioCtrl GetAudioCtrl();

    int EnterRoom(string roomId, ITMGRoomType roomType, string userSig);
    int ExitRoom();
    bool IsRoomEntered();

    event Action<int, string>? OnEnterRoomCompleteEvent;
    event Action? OnExitRoomCompleteEvent;
    /// <summary>What has happened, how many take part in it, and who.</summary>
    event Action<int, int, string[]>? OnEndpointsUpdateInfoEvent;
    /// <summary>Of this device, and of the others.</summary>
    event Action<NetworkQuality, NetworkQuality[]>? OnNetworkQualityStatisticsEvent;
}
