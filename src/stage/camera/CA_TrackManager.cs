using System.Numerics;
using Client.Base;
using Engine;
using Engine.Assets;
using Engine.Cameras;
using Engine.Scenes;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>Gets a <see cref="CA_Track"/> and tells scripts where on it the camera is at each moment. There is one at a time.</summary>
public sealed class CA_TrackManager {
    bool m_bInitialized, bReady;
    long kAssetId = -1;
    int load;                                           // counts, so that a load which nobody waits for any more is dropped
    SceneObject? kInstance;
    CA_Track? kTrackComponent;
    CameraPath? kMovePathComponent, kTargetPathComponent;

    public static CA_TrackManager Instance { get { field.Init(); return field; } } = new();

    /// <summary>Seconds from end to end, and back to where the camera was.</summary>
    public float fDuration, fRecoverDuration;
    /// <summary>Seconds to get going, and to stop.</summary>
    public float fEaseIn, fEaseOut;

    public void Init() => m_bInitialized = true;

    /// <summary>Gets a track by the name of its asset. While one is ready, nothing happens.</summary>
    public void Load(string kTrackPrefabName, Vector3? vLocation = null, Vector3? vRotation = null, Transform? kParent = null) {
        if (Ready() || !m_bInitialized) return;
        UnLoad();
        int mine = ++load;
        long id = CoreSetting.m_kResourceLoader?.LoadUObjectAsync(kTrackPrefabName, loaded => {
            if (mine == load) Take(loaded as SceneObject, vLocation, vRotation, kParent);
        }) ?? -1;
        if (mine == load) kAssetId = id;
    }

    void Take(SceneObject? instance, Vector3? location, Vector3? rotation, Transform? parent) {
        if (!instance.Alive()) return;
        kInstance = instance;
        var transform = instance.Transform;
        if (parent.Alive()) transform.SetParent(parent, false);
        if (location is { } at) transform.LocalPosition = at;
        if (rotation is { } turned) transform.LocalEulerAngles = turned;
        transform.LocalScale = Vector3.One;
        kTrackComponent = instance.Get<CA_Track>();
        if (kTrackComponent is not { m_kMovePath: { } move, m_kTargetPath: { } target } track) {
            Log.Warning($"\"{instance.Name}\" is no track: it needs a CA_Track with two paths", instance);
            return;
        }
        RegMovePath(move.SceneObject);
        RegTargetPath(target.SceneObject);
        fDuration = Math.Max(track.m_fDuration, 0.1f);
        fRecoverDuration = Math.Max(track.m_fRecoverDuration, 0);
        (fEaseIn, fEaseOut) = (track.m_fEaseIn, track.m_fEaseOut);
        bReady = true;
    }

    /// <summary>Whether there is a track. It may go with the object that it was put below.</summary>
    public bool Ready() => bReady && kInstance.Alive();

    public void RegMovePath(SceneObject? kMovePath) { if (kMovePath.Alive()) kMovePathComponent = kMovePath.Get<CameraPath>(); }

    public void RegTargetPath(SceneObject? kTargetPath) { if (kTargetPath.Alive()) kTargetPathComponent = kTargetPath.Get<CameraPath>(); }

    /// <summary>Where the camera is, 0 to 1 of the time.</summary>
    public Vector3 EvaluateMove(float fPosition) => Evaluate(fPosition, kMovePathComponent);

    /// <summary>What it looks at then.</summary>
    public Vector3 EvaluateTarget(float fPosition) => Evaluate(fPosition, kTargetPathComponent);

    public Vector3 Evaluate(float fPosition, CameraPath? kPath) {
        if (kTrackComponent.Alive() && kTrackComponent.m_kCurve is { } curve) fPosition = curve.At(fPosition);
        return kPath.Alive() ? kPath.PositionAlong(fPosition) : default;
    }

    /// <summary>The track goes, also one that is still on its way.</summary>
    public void UnLoad() {
        load++;
        bReady = false;
        // Its load owns the object and takes it back with it.
        if (kAssetId > 0) CoreSetting.m_kResourceLoader?.UnLoadUObjectByID(kAssetId);
        (kAssetId, kInstance, kTrackComponent, kMovePathComponent, kTargetPathComponent) = (-1, null, null, null, null);
    }
}
