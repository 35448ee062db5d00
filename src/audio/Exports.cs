using Client.Scripts;
using WwisePerformance;

namespace Client.Audio;

/// <summary>What scripts see of the game's sound.</summary>
[Export(typeof(AudioManager))]
[Export(typeof(WwisePerformanceRuntimePanel))]
static partial class Exports;
