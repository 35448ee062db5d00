using System.Numerics;
using Engine;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Audio;

/// <summary>An event that waits to be posted.</summary>
public sealed partial class EventPostInfo : IPool, IDisposable, IRenewed {
    public uint EventID;
    /// <summary>Where; none for the global sound object.</summary>
    public SceneObject? Go;
    public Action? Callback;
    /// <summary>A place without a scene object; 0 for none.</summary>
    public ulong SceneNodeID;
    /// <summary>The number that the caller has got for it.</summary>
    public uint PrePlayingID;
    /// <summary>A point of the world that was asked for before the sound engine could have one.</summary>
    public (Vector3 Position, Vector3? Front, Vector3? Top)? Point;

    /// <summary>Scripts that have asked for it.</summary>
    public ICanEnd? By;

    public void InitData(uint eventId, SceneObject? go = null, Action? callback = null, ulong sceneNodeID = 0, uint prePlayingID = 0) =>
        (EventID, Go, Callback, SceneNodeID, PrePlayingID, By) = (eventId, go, callback, sceneNodeID, prePlayingID, Calls.AskerOf(callback));

    public partial void Renew();
    public void Revive() { }
    public void Dispose() => Renew();
}
