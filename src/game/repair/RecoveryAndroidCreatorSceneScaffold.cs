/*
 * Completes one scene, by name, with the objects, components and meshes it lacks. Register listens
 * for loaded scenes, and EnsureScene walks the expected tree from the roots down. Root, Child,
 * Path, Need and NeedScreen each look first and make only what they don't find, adding to the
 * shared count. A second pass over a completed scene therefore makes nothing and gives 0.
 */
using System.Globalization;
using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Cameras;
using Engine.Graphics;
using Engine.Motion;
using Engine.Scenes;

namespace Client.Game;

/// <summary>
/// Some builds of the content lack parts of the scene in which characters are made. Whenever it is loaded, what its
/// logic expects is made; what is there stays as it is.
/// </summary>
public static class RecoveryAndroidCreatorSceneScaffold {
    public const string TargetSceneName = "sc_creator_002";
    public const int RoleSlotCount = 6;

    /// <summary>
    /// Shared by all helpers and set back at the start of each pass, so passes must not overlap.
    /// </summary>
    static int created;

    /// <summary>
    /// Removed first, since the settings list can run more than once and each load should be
    /// handled once.
    /// </summary>
    public static void Register() {
        Scene.Loaded -= OnSceneLoaded;
        Scene.Loaded += OnSceneLoaded;
    }

    public static void OnSceneLoaded(Scene scene, SceneMode mode) => EnsureScene(scene);

    /// <summary>Gives the number of objects, components and meshes that had to be made.</summary>
    public static int EnsureScene(Scene? scene) {
        // The pattern turns away null as well as a scene that isn't loaded yet.
        if (scene is not { IsLoaded: true } || scene.Name != TargetSceneName) return 0;
        created = 0;

        var cameras = Root(scene, "CameraRoot");
        Need<VirtualCamera>(Child(cameras, "CreateVirtualCamera"));
        Need<VirtualCamera>(Child(cameras, "SelectVirtualCamera", false));
        for (int i = 1; i <= RoleSlotCount; i++) {
            // Only the outer object is made inactive; switching it on shows the timeline and
            // camera below it.
            var timeline = Child(Child(cameras, $"Select_Timeline_{i}_01", false), "Timeline");
            Need<TimelineDirector>(timeline);
            var camera = Child(timeline, "VirtualCam");
            Need<VirtualCamera>(camera);
            Need<Animator>(camera);
        }

        // The root looked for here bears the name of the scene itself.
        var low = Path(Root(scene, TargetSceneName), "_Model/Low");
        var select = Child(low, "SelectRoleRoot", false);
        Child(select, "yuanjing");
        var selectNode = Child(select, "SelectRoleNode");
        // The six places are found by their plain names "1" to "6".
        for (int i = 1; i <= RoleSlotCount; i++) Need<Animator>(Child(selectNode, i.ToString(CultureInfo.InvariantCulture)));
        Need<Animator>(Child(select, "sc_creatorbox_floor_01"));
        var create = Child(low, "CreateRoleRoot", false);
        Need<Animator>(Path(Child(create, "Fx_scPrefab_creator_001"), "shiban/Ani"));
        Need<Animator>(Child(create, "CreateRoleNode"));

        var manager = Root(scene, "CreateOrSelectRoleManager");
        // Set on every pass, even on a manager that was there, and not counted.
        Need<LC_CreateOrSelectRoleManager>(manager).selectRoleNodeSceneNode = selectNode;
        NeedScreen(Child(manager, "VideoScreen"));
        // VideoScreen exists by now, from the line above, so at most the background is made on
        // this path.
        NeedScreen(Path(manager, "VideoScreen/VideoScreenBG"));

        if (created > 0)
            Log.Info($"[RecoveryAndroid][CreatorSceneScaffold] scene={TargetSceneName} created={created} evidence=windows_runtime_hierarchy_20260728");
        return created;
    }

    /// <summary>
    /// The first root of that name wins. A new one is assigned to the given scene explicitly.
    /// </summary>
    static SceneObject Root(Scene scene, string name) {
        for (int i = 0; i < scene.RootCount; i++) if (scene.Root(i).Name == name) return scene.Root(i);
        created++;
        return new(name) { Scene = scene };
    }

    /// <summary>
    /// Looks at direct children only. The active flag goes to a new object; one that is found keeps
    /// its state.
    /// </summary>
    static SceneObject Child(SceneObject parent, string name, bool active = true) {
        for (int i = 0; i < parent.Transform.ChildCount; i++) if (parent.Transform.Child(i).SceneObject is var child && child.Name == name) return child;
        created++;
        return new(name, parent.Transform) { Active = active };
    }

    /// <summary>
    /// Goes down one level per name: "_Model/Low" finds or makes _Model, then Low in it. If both
    /// are missing, the count rises by 2.
    /// </summary>
    static SceneObject Path(SceneObject parent, string path) => path.Split('/').Aggregate(parent, static (above, name) => Child(above, name));

    static T Need<T>(SceneObject on) where T : Component, new() {
        if (on.Get<T>() is { } there) return there;
        created++;
        return on.Add<T>();
    }

    /// <summary>
    /// Counts up to 2, one for the renderer and one for its mesh; a living mesh is kept.
    /// </summary>
    static void NeedScreen(SceneObject on) {
        var renderer = Need<MeshRenderer>(on);
        if (renderer.Mesh.Alive()) return;
        created++;
        // A square of side 1 around the origin, made of two triangles that share the diagonal from
        // corner 0 to corner 2. Both run round the same way, so they face the same side; the
        // texture spans it once, from (0, 0) at corner 0 to (1, 1) at corner 2.
        renderer.Mesh = new() {
            Name = "RecoveryAndroidVideoQuad",
            Positions = [new(-0.5f, -0.5f, 0), new(0.5f, -0.5f, 0), new(0.5f, 0.5f, 0), new(-0.5f, 0.5f, 0)],
            Uv = [Vector2.Zero, Vector2.UnitX, Vector2.One, Vector2.UnitY],
            Indices = [0, 2, 1, 0, 3, 2]
        };
    }
}
