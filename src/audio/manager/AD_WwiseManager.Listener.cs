using Engine;
using Engine.Scenes;
using Engine.Sounds;

namespace Client.Audio;

// Who hears. The ears are turned like the camera, and are where the topmost living target is.
public sealed partial class AD_WwiseManager {
    readonly List<SceneObject?> ListenerStack = [];     // none for the global sound object, whichever it is
    SceneObject? m_kMainListener;
    bool listens;                                       // the sound engine is open

    /// <summary>Where sounds without an object are heard from: the main camera, also when a new scene has brought another.</summary>
    public SceneObject? GetGlobalObj() {
        if (m_kGlobal.Alive()) return m_kGlobal;
        m_kGlobal = AudioManager.m_kMainCamera?.SceneObject;
        if (m_kGlobal != null && listens) Follow();
        return m_kGlobal;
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
        if (m_kMainListener.Alive()) Follow();
    }

    /// <summary>They end, and with them what they have let the game be heard from.</summary>
    internal void ForgetScripts() {
        ListenerStack.RemoveAll(static one => one != null);
        if (m_kMainListener.Alive()) Follow();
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
        if (m_kMainListener != m_kGlobal) {
            m_kMainListener = m_kGlobal!;
            if (m_kMainListener.Get<AD_WwiseListener>() == null) m_kMainListener.Add<AD_WwiseListener>();
            if (m_kMainListener.Get<SoundListener>() == null) m_kMainListener.Add<SoundListener>();
        }
        int top = ListenerStack.FindLastIndex(static one => one is null || one.Alive());       // who is gone keeps his place: he is still going to be removed
        var target = top < 0 ? null : ListenerStack[top] ?? m_kGlobal;
        m_kMainListener!.Get<AD_WwiseListener>()!.RegPlayer(target);
        AD_WwisePlayer.SetPlayer(target);
    }

    void DropListener() {
        if (m_kMainListener.Alive()) {
            m_kMainListener.Get<SoundListener>()?.Destroy();
            m_kMainListener.Get<AD_WwiseListener>()?.Destroy();
        }
        (m_kGlobal, m_kMainListener, listens) = (null, null, false);
        ListenerStack.Clear();
        AD_WwisePlayer.Uninit();
    }
}
