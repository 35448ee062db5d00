using System.Runtime.InteropServices;

namespace Engine.Graphics;

/// <summary>Takes what a renderer shows in one view. <see cref="VisibleObjects"/> puts all of it in order.</summary>
public sealed class DrawQueue {
    internal struct Entry {
        public Mesh Mesh;
        public Matrix4 Place;
        public Material Material;
        public int Part, Count;
        public ShaderValues? Values;
        public DrawMask Mask;
        public int First;                               // of what the same drawable has added
    }

    readonly List<Entry> entries = [];
    readonly List<Mesh> meshes = [];
    int meshesInUse;
    RenderView? view;

    /// <summary>The view that asks.</summary>
    public RenderView View => view ?? throw new InvalidOperationException("This queue belongs to no view at the moment");

    /// <summary>An empty mesh for this view only.</summary>
    public Mesh TakeMesh() {
        if (meshesInUse == meshes.Count) meshes.Add(new() { Name = "For one view", IsForOneView = true });
        var mesh = meshes[meshesInUse++];
        mesh.Clear();
        return mesh;
    }

    /// <summary>Adds a part of a mesh. Without a material nothing is drawn.</summary>
    public void Add(Mesh mesh, Matrix4 place, Material? material, int part = 0, ShaderValues? values = null, int count = 1, DrawMask mask = default) {
        if (!mesh.Alive() || !material.Alive() || count < 1) return;
        entries.Add(new() { Mesh = mesh, Place = place, Material = material, Part = part, Values = values, Count = count, Mask = mask });
    }

    internal int Count => entries.Count;
    internal Entry this[int index] => entries[index];

    internal int FirstOf(int index) => entries[index].First;
    internal void MarkFirst(int first) { foreach (ref var e in CollectionsMarshal.AsSpan(entries)[first..]) e.First = first; }

    internal void Begin(RenderView? view) => this.view = view;
    internal void Drop() {
        foreach (var mesh in meshes) mesh.DestroyNow();
        meshes.Clear();
    }
    internal void Clear() {
        entries.Clear();
        meshesInUse = 0;
        view = null;
    }
}
