using Engine;
using Engine.Scenes;

namespace Client.UI;

/// <summary>Brings a cell of an atlas onto one display.</summary>
public abstract class DynamicAtlasHandler(Component display) : IDisposable {
    const string Arrow = " >";

    IDynamicAtlasRefrencePool? _pool;
    object? shown;                                      // what it has put there last
    bool hasShown;

    /// <summary>What shows the cell.</summary>
    public Component display { get; } = display;

    public IDynamicAtlasRefrencePool? refrencePool => _pool;
    public void SetRefrencePool(IDynamicAtlasRefrencePool? pool) => _pool = pool;

    /// <summary>Its display is gone.</summary>
    public bool IsDestroyed() => !display.Alive();

    /// <summary>Its display is gone, or somebody else has given it another picture.</summary>
    internal bool IsOver => IsDestroyed() || hasShown && Shown != shown;

    /// <summary>Shows the cell as it is now.</summary>
    public void Update(IDynamicAtlas? atlas, int index) {
        if (IsOver) return;
        Show(atlas, index);
        (shown, hasShown) = (Shown, true);
    }

    /// <summary>Shows nothing, as long as its display is there.</summary>
    public void Blank() { if (!IsOver) ShowNothing(); }

    /// <summary>The display with all that it lies in, in a line.</summary>
    public virtual string GetDebugInfo() => display.Alive() ? GetFullPath(display.Transform, display.GetType().Name) : $"{display.GetType().Name}: [Destroyed]";

    public static string GetFullPath(Transform transform, string typeName) {
        string path = transform.SceneObject.Name;
        for (var up = transform.Parent; up != null; up = up.Parent) path = up.SceneObject.Name + Arrow + path;
        return $"    {typeName}: {path}";
    }

    public virtual void Dispose() => _pool = null;

    protected abstract object? Shown { get; }
    protected abstract void Show(IDynamicAtlas? atlas, int index);
    protected abstract void ShowNothing();
}
