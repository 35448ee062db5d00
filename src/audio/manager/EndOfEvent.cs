using Vexmoor.Base;

namespace Client.Audio;

/// <summary>What is to be done when an event is over.</summary>
sealed class EndOfEvent : IPool, IDisposable {
    public ulong SceneNodeID;
    public Action? Callback;

    /// <summary>Told by the sound engine; always the same, so that a post makes none.</summary>
    public readonly Action<uint> Told;

    public EndOfEvent() => Told = playingID => AD_WwiseManager.EventCallback(this, playingID);

    public void Revive() { }
    public void Dispose() => (SceneNodeID, Callback) = (0, null);
}
