using Engine;
using Vexmoor.Base;

namespace Client.Audio;

/// <summary>What is to be done when an event is over.</summary>
sealed partial class EndOfEvent : IPool, IDisposable, IRenewed {
    public ulong SceneNodeID;
    public Action? Callback;

    /// <summary>Told by the sound engine; always the same, so that a post makes none.</summary>
    public readonly Action<uint> Told;

    public EndOfEvent() => Told = playingID => AD_WwiseManager.EventCallback(this, playingID);

    public partial void Renew();
    public void Revive() { }
    public void Dispose() => Renew();
}
