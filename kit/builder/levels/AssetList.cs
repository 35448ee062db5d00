/*
 * Numbers assets in the order in which records first name them, and writes those numbers with
 * their paths as a CustomAssets file. Records for meshes, pictures, materials and textures get
 * their numbers through IndexOf, so a path used twice has one number. Write takes the list as it
 * stands, so the records have to be made before it.
 */
using System.Numerics;
using System.Text.Json;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Format;
using Vexmoor;

namespace Builder;

/// <summary>The assets that records name by their place in one list, and the records that do so.</summary>
sealed class AssetList(Source file) {
    /// <summary>
    /// The place in this list is the number stored in records. Entries are added at the end and
    /// must not be removed or sorted.
    /// </summary>
    readonly List<(string Path, string Kind, int Line)> assets = [];
    readonly Dictionary<string, MaterialData.Source> materials = [];

    public string PathOf(int index) => assets[index].Path;

    public MeshData.Source MeshOf(ContentNode mesh) =>
        new() { MeshIndex = IndexOf(mesh, mesh.Text, nameof(Mesh)), Path = mesh.Text, Name = AssetData.NameOf(mesh.Text) };

    public Texture2DData.Source PictureOf(ContentNode node, string path) =>
        new() { ClassId = 1, TextureIndex = IndexOf(node, path, nameof(Texture2D)), Path = path, Name = AssetData.NameOf(path) };

    /// <summary>Out of a material file. The same one gives the same record.</summary>
    public MaterialData.Source MaterialOf(ContentNode material) {
        // The record is shared by those who ask for the same path: a texture set on it later
        // changes for them all.
        if (materials.TryGetValue(material.Text, out var known)) return known;
        // A missing file is a fault of the node that names it; a missing shader is a fault of the
        // material file.
        var from = ContentNode.Read(material.Text, file.Open(material.Text) ?? throw material.Fault($"there is no file \"{material.Text}\""));
        var shader = from.Get("shader") ?? throw from.Fault("expected \"shader\"");
        // Identifiers begin at 1, in the order the materials are first met. Without "queue" the
        // record gets -1.
        var made = new MaterialData.Source {
            MaterialID = materials.Count + 1, ShaderName = shader.Text, ShaderAssetIndex = IndexOf(material, shader.Text, nameof(Shader)),
            RenderQueue = from.Get("queue")?.Int ?? -1, Keywords = from.Get("keywords")?.List.ConvertAll(static k => k.Text) ?? [],
            VectorProperties = [], FloatProperties = [], TextureProperties = [], TextureScales = [], TextureOffsets = []
        };
        foreach (var (property, value) in from.Get("colours")?.Members ?? []) made.VectorProperties[property] = value.Colour;
        foreach (var (property, value) in from.Get("vectors")?.Members ?? []) made.VectorProperties[property] = new(value.Numbers(4));
        foreach (var (property, value) in from.Get("numbers")?.Members ?? []) made.FloatProperties[property] = value.Number;
        // Passes the node that names the material, not the texture's own value, so that a
        // reference can point to a line of the imported file.
        foreach (var (property, value) in from.Get("textures")?.Members ?? []) SetTexture(made, property, material, value.Text);
        return materials[material.Text] = made;
    }

    public void SetTexture(MaterialData.Source material, string property, ContentNode node, string path) {
        material.TextureProperties![property] = new() {
            ClassId = 1, TextureIndex = IndexOf(node, path, nameof(Texture)), Path = path, Name = AssetData.NameOf(path)
        };
    }

    /// <summary>All that a renderer needs.</summary>
    public static IEnumerable<int> NamedBy(MeshRendererData.Source renderer) =>
        renderer.Materials!.SelectMany(static m => m.TextureProperties!.Values.Select(static t => t.TextureIndex).Prepend(m.ShaderAssetIndex))
            .Prepend(renderer.MeshData!.MeshIndex).Distinct();

    /// <summary>Adds an asset that loads these of the list, or all; each keeps its place.</summary>
    public void Write(string path, IEnumerable<int>? which = null) {
        // Sorted by number, whatever order the caller gives. For 5 and 2 the file lists index 2,
        // then 5: they aren't counted anew, so numbers in records stay valid in a partial list.
        var entries = (which ?? Enumerable.Range(0, assets.Count)).Order().ToList();
        foreach (int index in entries) file.References.Add(new(assets[index].Line, assets[index].Path, assets[index].Kind, path));
        var content = new { type = nameof(CustomAssets), assets = entries.Select(i => new { index = i, asset = assets[i].Path }) };
        file.AddFor(path, typeof(CustomAssets), JsonSerializer.SerializeToUtf8Bytes(content), compress: true);
    }

    int IndexOf(ContentNode node, string path, string kind) {
        // Compares paths alone, so the kind given first remains: a picture entered as Texture2D
        // keeps that when it is later named as Texture.
        int index = assets.FindIndex(a => a.Path == path);
        if (index >= 0) return index;
        assets.Add((path, kind, node.File == file.Path ? node.Line : 1));
        return assets.Count - 1;
    }
}
