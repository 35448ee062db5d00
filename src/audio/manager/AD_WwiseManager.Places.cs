/*
 * Plays events at points of the world that the sound engine knows by number instead of by object.
 * Play3DSound takes a free point, places it and hands its number to PostEvent; Place then links
 * point and playing number, so that SetObjectPosition can move the sound.
 * UnregisterSceneNodeInternal ends the link and gives the point back for reuse.
 */
using System.Numerics;
using AK;
using Engine.Sounds;

namespace Client.Audio;

// Sounds at a point of the world, without a scene object.
public sealed partial class AD_WwiseManager {
    readonly Stack<ulong> instanceIds = [];             // given back, for the next ones
    readonly Dictionary<uint, ulong> playingObjects = [];
    /// <summary>
    /// The reverse of playingObjects; both change together.
    /// </summary>
    readonly Dictionary<ulong, uint> playingIds = [];
    /// <summary>
    /// The next point never used, taken when none was given back: the first two sounds get 1 and 2,
    /// and if 1 is free again the third gets 1.
    /// </summary>
    ulong count = 1;

    /// <summary>Plays an event at a point. Gives its number, or 0.</summary>
    public uint Play3DSound(string? eventName, Vector3 position, Vector3? forward = null, Vector3? up = null, Action? callBack = null) =>
        Knows(eventName, out uint id) ? Play3DSound(id, position, forward, up, callBack) : 0;

    public uint Play3DSound(string? eventName, Vector3 position, Quaternion quaternion, Action? callBack = null) =>
        Play3DSound(eventName, position, Vector3.Transform(Vector3.UnitZ, quaternion), Vector3.Transform(Vector3.UnitY, quaternion), callBack);

    public uint Play3DSound(uint eventId, Vector3 position, Quaternion quaternion, Action? callBack = null) =>
        Play3DSound(eventId, position, Vector3.Transform(Vector3.UnitZ, quaternion), Vector3.Transform(Vector3.UnitY, quaternion), callBack);

    public uint Play3DSound(uint eventId, Vector3 position, Vector3? forward = null, Vector3? up = null, Action? callBack = null) {
        // No point is taken yet; the place waits with the event.
        if (!loadedInitBank) return Hold(eventId, null, callBack, (position, forward, up));
        // Asked before a point is taken, which an unknown event would never give back.
        if (WwiseDefine.BankOf(eventId) == null) return 0;
        ulong id = instanceIds.TryPop(out ulong used) ? used : count++;
        // Placed before the event is posted, so that the sound starts there.
        Sound.SetPoint(id, position, forward ?? Vector3.UnitZ, up ?? Vector3.UnitY);
        return PostEvent(eventId, null, callBack, id);
    }

    /// <summary>Moves a sound that <see cref="Play3DSound(uint, Vector3, Vector3?, Vector3?, Action?)"/> has begun, or will begin.</summary>
    public void SetObjectPosition(uint playingId, Vector3 position, Vector3? forward = null, Vector3? up = null) {
        // A direction left out goes back to the default; the one before is not kept.
        if (playingObjects.TryGetValue(playingId, out ulong id)) Sound.SetPoint(id, position, forward ?? Vector3.UnitZ, up ?? Vector3.UnitY);
    }

    public void SetObjectPosition(uint playingId, Vector3 position, Quaternion quaternion) =>
        SetObjectPosition(playingId, position, Vector3.Transform(Vector3.UnitZ, quaternion), Vector3.Transform(Vector3.UnitY, quaternion));

    void Place(uint playingId, ulong id) { if (playingId != 0) (playingObjects[playingId], playingIds[id]) = (id, playingId); }

    void UnregisterSceneNodeInternal(ulong id) {
        if (playingIds.Remove(id, out uint playingId)) playingObjects.Remove(playingId);
        Sound.RemovePoint(id);
        // Given back after its removal, and once per point: twice would let two sounds share it.
        instanceIds.Push(id);
    }

    void DropPlaces() {
        instanceIds.Clear();
        playingObjects.Clear();
        playingIds.Clear();
        // Goes with clearing instanceIds, or a number could be given out twice.
        count = 1;
    }
}
