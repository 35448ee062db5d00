using System.Numerics;
using Client.Base;
using Client.Content;
using Engine;
using Engine.Assets;
using Engine.Collisions;
using Engine.Maths;
using Engine.Navigation;
using Engine.Scenes;
using Engine.Sounds;

namespace Client.Scripts;

/// <summary>What the engine asks a type argument for, with the class as a value: <c>object:getBelow(Light)</c>.</summary>
static class SearchByClass {
    static readonly List<Component> found = [];

    public static Component? GetBelow(SceneObject sceneObject, Type type, bool includeInactive = false) =>
        First(sceneObject.GetAllBelow(includeInactive, found), type);

    public static Component? GetAbove(SceneObject sceneObject, Type type, bool includeInactive = false) =>
        First(sceneObject.GetAllAbove(includeInactive, found), type);

    public static List<Component> GetAll(SceneObject sceneObject, Type type, List<Component>? into = null) => All(sceneObject.GetAll(found), type, into);

    public static List<Component> GetAllBelow(SceneObject sceneObject, Type type, bool includeInactive = false, List<Component>? into = null) =>
        All(sceneObject.GetAllBelow(includeInactive, found), type, into);

    static Component? First(List<Component> all, Type type) {
        var first = all.Find(type.IsInstanceOfType);
        all.Clear();
        return first;
    }

    internal static List<Component> All(List<Component> all, Type type, List<Component>? into) {
        into ??= [];
        into.Clear();
        bool hasHeirs = !type.IsSealed;                 // to ask each of ten thousand whether it is one would be felt in the frame
        foreach (var component in all) if (component.GetType() == type || hasHeirs && type.IsInstanceOfType(component)) into.Add(component);
        all.Clear();
        return into;
    }
}

/// <summary>The same in all scenes.</summary>
static class SceneSearchByClass {
    static readonly List<Component> found = [];

    public static Component? Find(Type type, bool includeInactive = false) {
        var first = Scene.FindAll(includeInactive, found).Find(type.IsInstanceOfType);
        found.Clear();
        return first;
    }

    public static List<Component> FindAll(Type type, bool includeInactive = false, List<Component>? into = null) =>
        SearchByClass.All(Scene.FindAll(includeInactive, found), type, into);
}

/// <summary>Rays for scripts: what they meet, or none.</summary>
static class RaysOfScripts {
    public static CastHit? Hit(Ray ray, float length = float.PositiveInfinity, int layers = Physics.DefaultLayers) =>
        Physics.RayCast(ray, out var hit, length, layers) ? hit : null;
}

/// <summary>Ways for scripts.</summary>
static class WaysOfScripts {
    /// <summary>The corners of the way between two places, both included; none when there is no way at all.</summary>
    public static List<Vector3>? Way(Vector3 from, Vector3 to, int areas = -1) {
        var corners = new List<Vector3>();
        return NavigationSurface.FindPath(from, to, corners, areas) == PathStatus.None ? null : corners;
    }
}

/// <summary>Assets of the open bundles by their names.</summary>
static class AssetsByClass {
    /// <summary>The first asset of that class under a name, in open bundles and among the built-in ones; none when there is none.</summary>
    public static Asset? Load(string name, Type type) {
        foreach (var bundle in Bundle.All) if (bundle.Load(name, type) is { } asset) return asset;
        var builtIn = Asset.BuiltIn(name, type);
        if (builtIn == null) Log.Warning($"There is no {type.Name} \"{name}\"{HintFor(name, type)}");
        return builtIn;
    }

    // What lies in content/game/ or content/sounds/ is in no open bundle, however near the names of others are.
    static string HintFor(string name, Type type) {
        if (type == typeof(SoundClip) && name.StartsWith("sounds/", StringComparison.Ordinal))
            return ": what lies in content/sounds/ is heard by the events of its banks, in GameScripts by AudioManager.PostEvent(\"Play_Bell\")";
        string template = Path.GetFileName(name).Split('.')[0].ToLowerInvariant() + ".prefab";
        return type == typeof(ObjectTemplate) && AssetMetaMapper.Instance.GetAssetMeta(template, false) != null
            ? $" in open bundles, but one in content/game/: RD_Utils.AllocGfx(\"{template}\", function(object) … end) brings it"
            : type != typeof(Asset) && Bundle.All.Select(bundle => bundle.Load(name, typeof(Asset))).FirstOrDefault(static one => one != null) is { } other
            ? $": it is of the kind {other.GetType().Name}"
            : Spelling.Hint(name, Asset.NamesOf(type));
    }

    /// <summary>
    /// The rows of a text table, "ui/shop" for ui/shop.txt, with their values under the names that its first lines give them.
    /// "line" is the place of a row, "below" has those that are indented below it. A row that can't be read is told, and left out.
    /// </summary>
    public static LuaTable? Rows(string name) {
        if (Load(name, typeof(TextAsset)) is not TextAsset text) return null;
        var table = new TextTable(text.Text, static other => (Load(other, typeof(TextAsset)) as TextAsset)?.Text);
        foreach (var fault in table.Faults) Log.Error($"{name}.txt:{fault.Line}: {fault.Text}");
        return ListOf(LA_LuaManager.Instance.GetLuaGlobalEnv()!, table.Rows);
    }

    static LuaTable ListOf(LuaEnv env, List<TextTable.Row> rows) {
        var list = env.NewTable();
        for (int i = 0; i < rows.Count; i++) {
            using var row = env.NewTable();
            row.Set("line", rows[i].Line);
            foreach (var (name, value) in rows[i].Values) {
                if (value is not List<object> several) { row.Set(name, value); continue; }
                using var values = env.NewTable();
                for (int v = 0; v < several.Count; v++) values.Set(v + 1, several[v]);
                row.Set(name, values);
            }
            using var below = ListOf(env, rows[i].Below);
            row.Set("below", below);
            list.Set(i + 1, row);
        }
        return list;
    }
}
