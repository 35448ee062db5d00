using Engine;
using Engine.Scenes;

namespace Zk;

/// <summary>A component of which there is one. It is looked for in the loaded scenes, and made when none is there.</summary>
public abstract class Singleton<T> : Component where T : Singleton<T>, new() {
    static T? m_Instance;

    public static T Instance => Instantiate();

    public static T Instantiate() {
        if (m_Instance.Alive()) return m_Instance;
        m_Instance = Scene.Find<T>();
        if (m_Instance != null) return m_Instance;
        m_Instance = new SceneObject(typeof(T).Name) { Scene = Scene.Persistent }.Add<T>();
        m_Instance.Init();
        return m_Instance;
    }

    public virtual void Init() { }

    protected override void OnCreated() { if (!m_Instance.Alive()) m_Instance = (T)this; }

    protected override void OnQuit() {
        if (m_Instance != this) return;
        m_Instance = null;
        SceneObject.Destroy();
    }
}
