using System.Diagnostics.CodeAnalysis;
using Engine;
using Engine.Scenes;
using Vexmoor;

namespace Client.Game;

/// <summary>What the scripts need of the engine and of other areas, in calls that are easy to make from there.</summary>
public static partial class UT_Utils {
    // ---- Objects

    public static bool IsNull([NotNullWhen(false)] object? obj) => obj is null || obj is EngineObject engineObject && !engineObject.Alive();

    public static bool IsEngineObjectNull([NotNullWhen(false)] EngineObject? obj) => !obj.Alive();

    public static void SetActive(SceneObject? go, bool state) {
        if (go.Alive() && go.Active != state) go.Active = state;
    }

    /// <summary>Destroys the children but the first ones up to start and so many of the last.</summary>
    public static void ClearChildAll(Transform transform, int startIndex, int residueCount) {
        for (int i = transform.ChildCount - 1 - residueCount; i >= startIndex; i--) {
            var child = transform.Child(i);
            child.SetParent(null);
            child.SceneObject.Destroy();
        }
    }

    public static void ClearAll(Component component, int startIndex, int residueCount) =>
        ClearChildAll(component.Transform, startIndex, residueCount);

    /// <summary>True when the two are at most so far apart along X and along Z.</summary>
    public static bool IsInRadius(Transform a, Transform b, float radius) => IsInRadius(a, b.Position.X, b.Position.Z, radius);

    public static bool IsInRadius(Transform transform, float x, float z, float radius) {
        var position = transform.Position;
        return Math.Abs(position.X - x) <= radius && Math.Abs(position.Z - z) <= radius;
    }

    // ---- Searches

    /// <summary>Adds everything below of that name: the children first, then what is below each of them.</summary>
    public static void FindAllChildRecursive(Transform root, string name, List<Transform> result) {
        for (int i = 0; i < root.ChildCount; i++)
            if (root.Child(i).Name == name) result.Add(root.Child(i));
        for (int i = 0; i < root.ChildCount; i++) FindAllChildRecursive(root.Child(i), name, result);
    }

    /// <summary>The nearest component of that class here or above.</summary>
    public static Component? GetComponentReverseWithName(Transform? transform, string typeName) {
        var components = new List<Component>();
        for (var at = transform; at.Alive(); at = at.Parent)
            foreach (var component in at.SceneObject.GetAll(components))
                for (var type = component.GetType(); type != typeof(Component); type = type.BaseType!)
                    if (type.Name == typeName) return component;
        return null;
    }

    public static T? GetComponentReverse<T>(Transform? transform) where T : class {
        for (var at = transform; at.Alive(); at = at.Parent)
            if (at.SceneObject.Get<T>() is { } found && !IsNull(found)) return found;
        return null;
    }

    public static T? FindChildComponentRecursive<T>(Transform transform, string name) where T : class =>
        transform.FindChildRecursive(name)?.SceneObject.Get<T>();

    public static void CopyList<T>(List<T> source, List<T> target) {
        target.Clear();
        target.AddRange(source);
    }
}
