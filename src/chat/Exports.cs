using Client.Scripts;

namespace Client.Chat;

/// <summary>What scripts see of the chat.</summary>
[Export(typeof(NW_ChatNetworkManager), Without = "Running ConfiguredImAppId")]
[Export(typeof(VoiceCallAdapter), typeof(VoiceCallAdapter.ReturnCode))]
static partial class Exports;
