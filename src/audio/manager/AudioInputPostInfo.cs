using Engine.Scenes;
using Engine.Sounds;

namespace Client.Audio;

/// <summary>Samples that wait for the bank of their event.</summary>
sealed record AudioInputPostInfo(uint EventID, SceneObject? Go, SampleSource SampleDelegate, Action<uint, SampleFormat>? FormatDelegate, Action? Refused);
