using System.Diagnostics.CodeAnalysis;
using Engine;
using Engine.Scenes;
using Vexmoor.Base;

namespace Vexmoor;

/// <summary>Short forms for work with scene objects and transforms. All of them also take none.</summary>
public static partial class EngineExtension {
    static readonly Stack<List<Transform>> lists = new();

    public static bool IsNull([NotNullWhen(false)] this EngineObject? obj) => !obj.Alive();

    // ---- Parents and children

    /// <summary>Puts the child below the parent, at its origin and on its layer.</summary>
    public static void AddChild(this SceneObject? parent, SceneObject? child) {
        if (!parent.Alive() || !child.Alive()) return;
        child.Transform.SetParent(parent.Transform);
        child.Layer = parent.Layer;
        child.Transform.ResetLocal();
    }

    public static void SetParent(this SceneObject? child, SceneObject? parent) => AddChild(parent, child);

    /// <summary>Sets the layer of the object and of the active ones below it.</summary>
    public static void SetAllLayer(this SceneObject obj, int layer) {
        obj.Layer = layer;
        if (!lists.TryPop(out var below)) below = [];
        foreach (var transform in obj.GetAllBelow(into: below)) transform.SceneObject.Layer = layer;
        below.Clear();
        lists.Push(below);
    }

    /// <summary>Destroys all children inside the call, the last one first.</summary>
    public static void DestroyChildren(this Transform transform) {
        for (int i = transform.ChildCount - 1; i >= 0; i--)
            if (i < transform.ChildCount) transform.Child(i).SceneObject.DestroyNow();
    }

    // ---- Searches

    public static Transform? GetChildByName(this SceneObject? obj, string name) => obj.Alive() ? GetChildByName(obj.Transform, name) : null;

    /// <summary>A child of that name; only when there is none, the first one further down.</summary>
    public static Transform? GetChildByName(this Transform? tr, string name) {
        if (!tr.Alive()) return null;
        for (int i = 0; i < tr.ChildCount; i++)
            if (tr.Child(i).Name == name) return tr.Child(i);
        for (int i = 0; i < tr.ChildCount; i++)
            if (GetChildByName(tr.Child(i), name) is { } found) return found;
        return null;
    }

    /// <summary>Finds a child at any depth, by its name or by a path like "Panel/Button" from any level.</summary>
    public static Transform? FindChildRecursive(this Transform? kRoot, string kChildName) {
        if (!kRoot.Alive()) return null;
        if (kRoot.Find(kChildName) is { } found) return found;
        for (int i = 0; i < kRoot.ChildCount; i++)
            if (FindChildRecursive(kRoot.Child(i), kChildName) is { } deeper) return deeper;
        return null;
    }

    /// <summary>Calls the action for everything below, an object before its children. It may move or destroy what it gets.</summary>
    public static void ForEachChildRecursive(this Transform kRoot, Action<Transform> action) {
        var children = ListPool<Transform>.Pop();
        for (int i = 0; i < kRoot.ChildCount; i++) children.Add(kRoot.Child(i));
        foreach (var child in children) {
            if (!child.Alive() || child.Parent != kRoot) continue;          // an earlier call has taken it away
            action.Tell(child);
            if (child.Alive()) ForEachChildRecursive(child, action);
        }
        ListPool<Transform>.Push(children);
    }

    /// <summary>Gathers all children; of those that pass the filter also what is below them, which comes first.</summary>
    public static void FilterChildren(this Transform transform, ref List<Transform> list, Func<Transform, bool> filter) {
        for (int i = 0; i < transform.ChildCount; i++) {
            var child = transform.Child(i);
            if (filter(child)) FilterChildren(child, ref list, filter);
            list.Add(child);
        }
    }

    /// <summary>"/Root/Panel/Button".</summary>
    public static string GetHierachyPath(this SceneObject? obj) => obj.Alive() ? "/" + obj.Transform.Path : "";

    /// <summary>"Root/Panel/Button/".</summary>
    public static string GetPath(this Transform? obj) => obj.Alive() ? obj.Path + "/" : "";

    // ---- Components

    /// <summary>The component, added when there is none.</summary>
    public static T? SafeGetComponent<T>(this SceneObject? obj) where T : Component, new() => obj.Alive() ? obj.Get<T>() ?? obj.Add<T>() : null;

    /// <summary>Destroys the component inside the call.</summary>
    public static void RemoveComponent<T>(this SceneObject? obj) where T : Component {
        if (obj.Alive()) obj.Get<T>().DestroyNow();
    }
}
