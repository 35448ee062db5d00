using Engine;
using Engine.Cameras;
using Engine.Graphics;
using Engine.Motion;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>What cutscenes and their tracks look for in a scene.</summary>
public static class TL_Utility {
    static VirtualCamera? m_CacheTimelineCamera, made;

    /// <summary>The camera called "Main Camera"; where none is, the one that the world shows.</summary>
    public static Camera? FindMainCamera() => Scene.FindObject("Main Camera")?.Get<Camera>() ?? LC_WorldManager.Instance.m_kMainCamera;

    /// <summary>The virtual camera that tracks move; made when there is none.</summary>
    public static VirtualCamera FindTimelineCamera() {
        if (m_CacheTimelineCamera.Alive() && m_CacheTimelineCamera.EnabledInTree) return m_CacheTimelineCamera;
        return m_CacheTimelineCamera = Scene.FindAll<VirtualCamera>().Find(static c => c.SceneObject.Name == TL_Const.kTimelineCameraName)
            ?? (made = new SceneObject(TL_Const.kTimelineCameraName).Add<VirtualCamera>());
    }

    /// <summary>The one that belongs to this cutscene; where it has none, the one above. Two cutscenes may play at once.</summary>
    internal static VirtualCamera FindTimelineCamera(TimelineDirector director, ref VirtualCamera? own) {
        if (!own.Alive()) own = director.SceneObject.GetAllBelow<VirtualCamera>().Find(static c => c.SceneObject.Name == TL_Const.kTimelineCameraName);
        return own ?? FindTimelineCamera();
    }

    /// <summary>The next cutscene looks for its own. One that was made here goes with the last: it would keep the picture.</summary>
    internal static void ForgetTimelineCamera(bool isLast) {
        m_CacheTimelineCamera = null;
        if (!isLast) return;
        if (made.Alive()) made.SceneObject.Destroy();
        made = null;
    }

    /// <summary>Of an object and all below it.</summary>
    public static void SetLayer(SceneObject node, int layer) {
        node.Layer = layer;
        for (int i = 0; i < node.Transform.ChildCount; i++) SetLayer(node.Transform.Child(i).SceneObject, layer);
    }

    /// <summary>Follows the names from child to child; none when one is missing.</summary>
    public static SceneObject? FindChildThroughPath(SceneObject? root, List<string>? path) {
        if (!root.Alive()) return null;
        var at = root.Transform;
        foreach (string name in path ?? []) if ((at = ChildOf(at, name)) == null) return null;
        return at.SceneObject;
    }

    static Transform? ChildOf(Transform parent, string name) {
        for (int i = 0; i < parent.ChildCount; i++) if (parent.Child(i).SceneObject.Name == name) return parent.Child(i);
        return null;
    }
}
