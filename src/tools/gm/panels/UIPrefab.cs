using Engine;
using Engine.Scenes;
using Engine.UI;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Tools;

/// <summary>
/// A panel out of a template of the content. The object that loads the template is its holder; <see cref="Instantiate{T}"/> makes a second one of
/// the same class, which has the panel itself.
/// </summary>
public class UIPrefab {
    /// <summary>The name of the template.</summary>
    public string m_Address = "";
    /// <summary>The template, once it is there.</summary>
    public SceneObject? m_Asset;
    /// <summary>The panel; a holder has none.</summary>
    public SceneObject? m_Go;
    /// <summary>Where each node lies in the template; a holder shares it with its panels.</summary>
    public Dictionary<string, string> m_Path = [];
    public Dictionary<string, Component> m_NodeComponent = [];
    public bool m_bInited;
    long template;                                      // by which the loader knows it

    /// <summary>Loads the template and calls back. Once it is there, nothing happens any more.</summary>
    public virtual void Init(Action? callBack) {
        if (m_bInited) return;
        if (CoreSetting.m_kResourceLoader is not { } loader) {
            Log.Warning($"{m_Address} can't be opened here: no game runs that would load it");
            return;
        }
        long id = 0;
        id = loader.LoadUObjectAsync(m_Address, found => {
            if (m_Asset.Alive()) loader.UnLoadUObjectByID(id);      // asked for several times: one is enough to copy
            else if ((m_Asset = found as SceneObject).Alive()) {
                template = id;
                m_Asset.Active = false;                             // it lies in the scene like any other copy
                m_Asset.Transform.SetParent(null);
                m_Asset.Scene = Scene.Persistent;
            } else Log.Error($"The template {m_Address} is missing");
            m_bInited = m_Asset.Alive();                // what didn't come is asked for again
            callBack.Tell();
        });
    }

    /// <summary>A hidden panel.</summary>
    public virtual UIPrefab? Instantiate(Transform? parent) => Instantiate<UIPrefab>(parent, false);

    /// <summary>A panel with the nodes that are bound here; none while there is no template.</summary>
    public virtual T? Instantiate<T>(Transform? parent, bool isShow) where T : UIPrefab, new() {
        if (!m_Asset.Alive()) return null;
        var panel = new T { m_Asset = m_Asset, m_Path = m_Path, m_bInited = m_bInited, template = template, m_Go = m_Asset.Copy(parent) };
        if (parent == null) panel.m_Go.Scene = Scene.Persistent;
        foreach (var (name, path) in m_Path) if (m_NodeComponent.TryGetValue(name, out var widget)) panel.BindNode(name, path, widget.GetType());
        if (isShow) panel.Show(null); else panel.Hide();
        return panel;
    }

    /// <summary>No further panels are made of it.</summary>
    internal void DropTemplate() {
        if (template != 0) CoreSetting.m_kResourceLoader?.UnLoadUObjectByID(template);
        template = 0;
        if (m_Asset.Alive()) m_Asset.Destroy();
    }

    // ---- nodes ----

    /// <summary>Finds a widget by the names on the way to it.</summary>
    public void BindNode(string name, string nodePath, Type type) {
        if (!m_bInited) return;
        m_Path.TryAdd(name, nodePath);
        var root = m_Go.Alive() ? m_Go : m_Asset;
        if (!root.Alive()) return;
        if (root.Transform.Find(nodePath) is not { } node) GS_Debug.LogError((object)$"{m_Address}中不存在{nodePath}");
        else if (node.SceneObject.Get(type) is not { } widget) GS_Debug.LogError((object)$"{m_Address}中的{nodePath}没有{type.Name}组件");
        else m_NodeComponent[name] = widget;
    }

    public void BindNode<T>(string name, string nodePath) where T : Component => BindNode(name, nodePath, typeof(T));

    public T? GetNode<T>(string name) where T : Component => m_NodeComponent.GetValueOrDefault(name) as T;

    // ---- what is seen ----

    public virtual void Show(Transform? parent) {
        if (!m_Go.Alive()) return;
        m_Go.Active = true;
        if (parent != null) m_Go.Transform.SetParent(parent);
    }

    public virtual void Hide() { if (m_Go.Alive()) m_Go.Active = false; }

    public virtual void Switch(Transform? parent) {
        if (!m_Go.Alive()) return;
        if (m_Go.Active) Hide(); else Show(parent);
    }

    public virtual float GetWidth() => m_Go.Alive() && m_Go.Transform is UIRect rect ? rect.Size.X : 0;

    // ---- the one panel of a class ----

    /// <summary>The panel is there.</summary>
    internal bool IsLive => m_Go.Alive();

    internal bool IsShown => m_Go.Alive() && m_Go.Active;

    /// <summary>The present object of a class: a new holder at first, and after its panel or template went with the program's last run.</summary>
    internal static T Current<T>(ref T? instance) where T : UIPrefab, new() {
        bool isLost = instance != null && (instance.m_Go != null && !instance.m_Go.Alive() || instance.m_Asset != null && !instance.m_Asset.Alive());
        return instance == null || isLost ? instance = new() : instance;
    }

    /// <summary>Puts the order of the panel's canvas among the others.</summary>
    internal void SetOrder(GMManager.GMLayer layer) { if (m_Go?.Get<Canvas>() is { } canvas) canvas.SortingOrder = (int)layer; }
}
