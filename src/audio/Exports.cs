using Client.Scripts;

namespace Client.Audio;

/// <summary>What scripts see of the game's sound.</summary>
[Export(typeof(AudioManager), Without = "_kCamera m_kMainCamera InitWwise Update SetObjectPosition StopBGM StopAmbient")]
static partial class Exports;
