using Client.Scripts;

namespace Client.Chat;

/// <summary>What scripts see of the chat.</summary>
[Export(typeof(NW_ChatNetworkManager))]
[Export(typeof(VoiceCallAdapter), typeof(VoiceCallAdapter.ReturnCode), typeof(ITMGContext), typeof(ITMGPTT), typeof(ITMGAudioCtrl), typeof(NetworkQuality))]
static partial class Exports;
