using Engine.Assets;

namespace Engine.Scenes;

/// <summary>Makes the objects of a plan, without a scene, so that nothing runs. It can pause between any two objects.</summary>
sealed class ObjectReader(ObjectPlan plan) : IContentReader {
    readonly SceneObject[] made = new SceneObject[plan.Items.Count];
    readonly List<Component[]> components = [];
    readonly Dictionary<string, SceneObject> ids = [];
    int count, filled;

    /// <summary>The objects without a parent.</summary>
    public readonly List<SceneObject> Roots = [];

    /// <summary>How much is done, 0 to 1.</summary>
    public float Progress => made.Length == 0 ? 1 : (count + filled) / 2f / made.Length;

    /// <summary>Goes on until all is there or the time is up; true when all is there.</summary>
    public bool Advance(LoadTime time) {
        for (; count < made.Length; count++) {          // all objects first, since any may refer to any
            if (time.IsUp) return false;
            Make(count, plan.Items[count]);
        }
        for (; filled < made.Length; filled++) {
            if (time.IsUp) return false;
            var item = plan.Items[filled];
            for (int i = 0; i < item.Components.Length; i++)
                if (components[filled][i] is { } c) StoredRecord.Fill(c, item.Components[i].Node, this);
        }
        return true;
    }

    /// <summary>Takes back what was made, when nobody wants it any more.</summary>
    public void Drop() { foreach (var root in Roots) root.DestroyNow(); }

    void Make(int index, ObjectPlan.Item item) {
        var o = new SceneObject(item.Name, item.Parent < 0 ? null : made[item.Parent].Transform, scene: null) { Tag = item.Tag };
        made[index] = o;
        if (item.Parent < 0) Roots.Add(o);
        if (item.Id != null) ids[item.Id] = o;
        if (item.Layer.Length > 0) {
            int layer = Layers.Number(item.Layer);
            if (layer >= 0) o.Layer = layer; else Warn(StoredValues.UnknownLayer(item.Node.Get("layer")!).Message);
        }
        if (!item.IsActive) o.Active = false;
        var all = item.Components.Length == 0 ? [] : new Component[item.Components.Length];
        for (int i = 0; i < all.Length; i++) {
            var (type, node, isEnabled) = item.Components[i];
            try {
                all[i] = o.Add(type);
                if (!isEnabled) all[i].Enabled = false;
            } catch (Exception e) { Warn(node.Fault($"no {type.Name} can be made: {(e.InnerException ?? e).Message}").Message); }
        }
        components.Add(all);
        if (item.Position is { } position) o.Transform.LocalPosition = position;
        if (item.Rotation is { } rotation) o.Transform.LocalEulerAngles = rotation;
        if (item.Scale is { } scale) o.Transform.LocalScale = scale;
    }

    public EngineObject? Find(ContentNode reference, Type type) {
        if (!reference.IsPlace) return AssetIndex.Find(reference, type);
        var text = reference.Text;
        if (ids.GetAlternateLookup<ReadOnlySpan<char>>().TryGetValue(text.AsSpan(1), out var o)
            && (type.IsInstanceOfType(o) ? o : (EngineObject?)o.Get(type)) is { } found) return found;
        Warn(reference.Fault(o == null ? $"there is no object \"{text}\" in this file" : $"\"{text}\" has no {type.Name}").Message);
        return null;
    }

    public void Warn(string text) => Log.Warning(text);
}
