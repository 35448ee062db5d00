using Engine;
using Engine.Scenes;
using Engine.Sounds;

namespace Client.Audio;

// Who hears. The ears are turned like the main camera, and are where the topmost living target is. They are an object of their own that outlives
// scenes and cameras, since music and all else that is played without an object goes on there.
public sealed partial class AD_WwiseManager {
    readonly List<SceneObject?> ListenerStack = [];     // none for the global sound object, whichever it is
    SceneObject? eye;                                   // of the main camera that was seen last
    SoundListener? ears;
    bool listens;                                       // the sound engine is open

    /// <summary>Where sounds without an object are heard from; none before there was a camera.</summary>
    public SceneObject? GetGlobalObj() {
        if (!m_kGlobal.Alive()) FollowCamera();
        return m_kGlobal;
    }

    void FollowCamera() {
        if (AudioManager.m_kMainCamera is not { } camera) return;              // the last place stays
        bool isNew = camera.SceneObject != eye || !m_kGlobal.Alive();
        eye = camera.SceneObject;
        if (!m_kGlobal.Alive()) m_kGlobal = new("Ears") { Scene = Scene.Persistent };
        m_kGlobal.Transform.SetPose(eye.Transform.Position, eye.Transform.Rotation);
        if (!listens) return;
        if (isNew) Follow();
        // A camera that is switched on brings its own ears.
        if (SoundListener.Current?.SceneObject == eye) (ears!.Enabled, ears.Enabled) = (false, true);
    }

    /// <summary>From now on the game is heard from there. Before the sound engine is open, as soon as it is.</summary>
    public void SetListenerTarget(SceneObject? obj) {
        if (!obj.Alive()) return;
        ListenerStack.Add(obj);
        if (listens && GetGlobalObj() != null) Follow();
    }

    /// <summary>Goes back to the target before. Without any, the last one goes on.</summary>
    public void RemoveListenerTarget() {
        if (ListenerStack.Count == 0) return;
        ListenerStack.RemoveAt(ListenerStack.Count - 1);
        if (m_kGlobal.Alive()) Follow();
    }

    /// <summary>They end, and with them what they have let the game be heard from.</summary>
    internal void ForgetScripts() {
        ListenerStack.RemoveAll(static one => one != null);
        if (m_kGlobal.Alive()) Follow();
        m_kDynamicPermanentBank.Clear();
        Sound.ForgetValues();
        SetMuteWithoutSave(false);                      // the player's volumes are such values, too
    }

    void Listen() {
        listens = true;
        ListenerStack.Insert(0, null);
        if (GetGlobalObj() != null) Follow();
    }

    void Follow() {
        if (!ears.Alive()) {
            m_kGlobal!.Add<AD_WwiseListener>();
            ears = m_kGlobal.Add<SoundListener>();
        }
        int top = ListenerStack.FindLastIndex(static one => one is null || one.Alive());       // who is gone keeps his place: he is still going to be removed
        var target = top < 0 ? null : ListenerStack[top] ?? eye;
        m_kGlobal!.Get<AD_WwiseListener>()!.RegPlayer(target);
        AD_WwisePlayer.SetPlayer(target);
    }

    void DropListener() {
        if (m_kGlobal.Alive()) m_kGlobal.Destroy();
        (m_kGlobal, eye, ears, listens) = (null, null, null, false);
        ListenerStack.Clear();
        AD_WwisePlayer.Uninit();
    }
}
