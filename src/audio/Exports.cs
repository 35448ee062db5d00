using Client.Scripts;
using WwisePerformance;

namespace Client.Audio;

/// <summary>What scripts see of the game's sound.</summary>
[Export(typeof(AudioManager), Without = "_kCamera m_kMainCamera InitWwise Update SetObjectPosition StopBGM StopAmbient")]
[Export(typeof(WwisePerformanceRuntimePanel))]
static partial class Exports;
