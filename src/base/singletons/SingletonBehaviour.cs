using Engine;
using Engine.Scenes;

namespace Vexmoor.Base;

/// <summary>
/// A manager that lives on a scene object and exists once. Creating it belongs to the main thread;
/// workers keep a reference that they were given.
/// </summary>
public abstract class SingletonBehaviour<T> : Component where T : SingletonBehaviour<T>, new() {
    static readonly Lock _lock = new();
    static T? _instance;

    /// <summary>
    /// The one in the loaded scenes, else a new one on an object that survives scene loads. While the
    /// program ends, ask <see cref="IsDestroy"/> first.
    /// </summary>
    public static T Instance {
        get {
            lock (_lock) {
                if (_instance.Alive()) return _instance;
                _instance = Scene.Find<T>();
                if (_instance != null) return _instance;
                var holder = new SceneObject();
                _instance = holder.Add<T>();
                holder.Name = "(singleton) " + typeof(T).FullName;
                holder.Scene = Scene.Persistent;
                return _instance;
            }
        }
    }

    /// <summary>True once it was destroyed, until there is another one.</summary>
    public static bool IsDestroy() => _instance is { } last && !last.Alive();

    public virtual void Init() { }

    public virtual void Uninit() { }

    protected override void OnDestroyed() => _instance ??= (T)this;
}
