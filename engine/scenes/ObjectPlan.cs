/*
 * Flattens the object tree of a content file into a list, from which ObjectReader makes the
 * objects one at a time and can pause between them. OfTemplate and OfScene start a plan, and Add
 * reads one node, then calls itself for the children, so a parent stands before its children in
 * Items. Values of components are only shown to the visitor here; their nodes are kept for the
 * reader to fill from.
 */
namespace Engine.Scenes;

/// <summary>The objects of a template or scene file, in tree order, with what can be worked out on any thread.</summary>
sealed class ObjectPlan {
    internal static readonly string[] Names = ["id", "name", "layer", "tag", "active", "position", "rotation", "scale", "components", "children"];

    /// <summary>
    /// Parent is an index into Items, -1 for a root. A root with children A and B, where A has a
    /// child C, gives root -1, A 0, C 1, B 0.
    /// </summary>
    public sealed record Item(ContentNode Node, int Parent) {
        public string Name = "", Tag = "", Layer = "";
        public string? Id;
        public bool IsActive = true;
        /// <summary>
        /// Null when the file gives no readable value; the reader then leaves the transform as it
        /// is.
        /// </summary>
        public Vector3? Position, Rotation, Scale;
        public (Type Type, ContentNode Node, bool IsEnabled)[] Components = [];
    }

    public readonly List<Item> Items = [];

    readonly ContentVisitor visitor;
    /// <summary>
    /// Shared by all calls of Add, so it is copied and emptied before the children are read.
    /// </summary>
    readonly List<(Type, ContentNode, bool)> components = [];   // of the present object

    ObjectPlan(ContentVisitor visitor) => this.visitor = visitor;

    /// <summary>An object file. The visitor is shown all references, and faults if it wants them.</summary>
    public static ObjectPlan OfTemplate(ContentNode file, string name, ContentVisitor visitor) {
        var plan = new ObjectPlan(visitor);
        plan.Add(file, -1, name);
        return plan;
    }

    /// <summary>A scene file.</summary>
    public static ObjectPlan OfScene(ContentNode file, ContentVisitor visitor) {
        var plan = new ObjectPlan(visitor);
        // Thrown to the caller, not given to the visitor, since without this entry there is
        // nothing to plan.
        if (file.Get("objects") is not { } objects) throw file.Fault("expected { \"objects\": [ … ] }");
        if (visitor.WantsFaults) file.Allow("objects");
        foreach (var root in objects.List) plan.Add(root, -1, "");
        return plan;
    }

    void Add(ContentNode node, int parent, string name) {
        if (!node.IsObject) { visitor.Fault(node.Fault("expected an object with a name, components or children")); return; }
        var item = new Item(node, parent) { Name = name };
        int index = Items.Count;
        Items.Add(item);
        if (visitor.WantsFaults)
            foreach (var (key, value) in node.Members)
                if (!Names.Contains(key)) visitor.Fault(value.Fault($"an object has no \"{key}\"; it has {string.Join(", ", Names)}"));
        if (Read(node, "id", static n => n.Text) is { } id) item.Id = id;
        if (Read(node, "name", static n => n.Text) is { } ownName) item.Name = ownName;
        if (Read(node, "tag", static n => n.Text) is { } tag) item.Tag = tag;
        if (Read(node, "layer", static n => n.Text) is { } layer) item.Layer = layer;
        // Only the name is kept; ObjectReader looks up the number itself and warns if there is
        // none.
        if (visitor.WantsFaults && item.Layer.Length > 0 && Layers.Number(item.Layer) < 0) visitor.Fault(StoredValues.UnknownLayer(node.Get("layer")!));
        // The cast makes a missing or unreadable value null, which becomes true; a plain bool
        // would give false.
        item.IsActive = Read(node, "active", static n => (bool?)n.Bool) ?? true;
        item.Position = Read(node, "position", static n => (Vector3?)n.Vector3);
        item.Rotation = Read(node, "rotation", static n => (Vector3?)n.Vector3);
        item.Scale = Read(node, "scale", static n => (Vector3?)n.Vector3);
        if (Read(node, "components", static n => n.List) is { } all) {
            foreach (var component in all) AddComponent(component);
            item.Components = [.. components];
            components.Clear();
        }
        if (node.Get("children") is { } children)
            if (!children.IsList) visitor.Fault(children.Fault("expected a list of objects"));
            else foreach (var child in children.List) Add(child, index, "");
    }

    /// <summary>
    /// A missing value gives default silently, an unreadable one after a report.
    /// </summary>
    T? Read<T>(ContentNode node, string name, Func<ContentNode, T> read) {
        if (node.Get(name) is not { } value) return default;
        try { return read(value); } catch (ContentException e) { visitor.Fault(e); return default; }
    }

    void AddComponent(ContentNode node) {
        try {
            var name = node.Get("type") ?? throw node.Fault("expected a \"type\": the class of the component");
            var type = StoredType.FindClass(name.Text, typeof(Component))
                ?? throw name.Fault($"there is no component \"{name.Text}\"{Spelling.Hint(name.Text, StoredType.ClassNamesOf(typeof(Component)))}");
            if (type.IsAbstract) throw name.Fault($"\"{name.Text}\" is only a base of other components");
            // Added before the visit, so a content error thrown there leaves the component in the
            // plan, while one thrown above keeps it out.
            components.Add((type, node, Read(node, "enabled", static n => (bool?)n.Bool) ?? true));
            StoredRecord.Visit(type, node, visitor, "type", "enabled");
        } catch (ContentException e) { visitor.Fault(e); }
    }
}
