/*
 * Bakes the light of a level and writes it as files. Make gathers lamps from glowing materials,
 * builds rays and a baker over ground and pieces, and lets LevelThings make the lightmaps of the
 * pieces. MeasureOthers then gives probe light to pieces left without one, after which come the
 * pages for the ground, the probes of each set and the JSON that names them all. Sets keep their
 * order throughout, since their data is matched by index. Meshes are cached by path and closed at
 * the end but not removed, so a second Make would meet closed ones.
 */
using System.Numerics;
using System.Text.Json;
using System.Text.Json.Serialization;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Maths;
using Format;

namespace Builder;

/// <summary>
/// The stored light of a level, as its "light" says: "metres" a pixel, "sun" with its way over the day, and "sets" with lamps or without.
/// "coast_light.json" tells of it, its pages lie in "coast_shadow.vtlf" and so on, and what moves is lit by "coast_day_probes.bytes" and the like.
/// </summary>
sealed class LevelLightSource(Source file, string path, ContentNode light) {
    /// <summary>
    /// MostSide limits the pixels along a side of the ground's lightmap; the other two are only
    /// passed on in the JSON.
    /// </summary>
    const int MostSide = 4096, WindowMetres = 500, WholeSide = 512;

    /// <summary>
    /// Names in the JSON come out in camel case, enums as words, and nulls are left out. Fields
    /// must be included by hand, as the serializer takes only properties by itself.
    /// </summary>
    static readonly JsonSerializerOptions form = new() {
        IncludeFields = true, PropertyNamingPolicy = JsonNamingPolicy.CamelCase, DefaultIgnoreCondition = JsonIgnoreCondition.WhenWritingNull,
        Converters = { new JsonStringEnumConverter(), new VectorForm() }
    };

    /// <summary>
    /// By the path of the mesh. MeasureOthers reads it from several threads, so it must be full by
    /// then.
    /// </summary>
    readonly Dictionary<string, (LitMesh Mesh, Surface? Surface)> meshes = [];
    readonly Dictionary<string, Colour> glows = [];

    /// <summary>Also gives the pieces of all subscenes their light. What it returns are the lightmaps that they share, with what is live in them.</summary>
    public (List<string> Light, List<string> Shade) Make(
        GroundField field, Bounds whole, List<(SubsceneData.Source Data, IReadOnlyList<ScenePiece> Pieces)> subscenes, List<Lamp> lamps) {
        light.Allow("metres", "sun", "sets");
        float metres = light.Get("metres")?.Number ?? 4;
        // Keeps the side within 4096 pixels: 8192 metres of ground need at least 2 metres a pixel.
        // The negated test refuses NaN too.
        if (!(metres >= whole.Size.X / MostSide)) throw light.Get("metres")!.Fault($"expected {whole.Size.X / MostSide} or more");
        var way = WayOf(light);
        // A set without "lamps" counts as one without lamps.
        var sets = Ground.Needed(light, "sets").Members.Select(static s => {
            s.Value.Allow("lamps");
            return (s.Name, HasLamps: s.Value.Get("lamps")?.Bool ?? false);
        }).ToList();
        if (sets.Count == 0) throw light.Get("sets")!.Fault("expected at least one set");

        var pieces = subscenes.SelectMany(static s => s.Pieces).Where(static p => !p.IsOnlyShadow).ToList();
        // Must come before the baker, which is given this list; the caller's list grows with it.
        // It also loads the mesh of each piece here, which MeasureOthers relies on.
        foreach (var piece in pieces) lamps.AddRange(LampsOf(piece));
        var rays = new LightRays(field, whole, pieces, m => MeshOf(m) is var (mesh, surface) ? (surface, mesh.Key) : default);
        var baker = new LightBaker(rays, whole, new(way), lamps);
        // Holds the sun's way as well as the rays, since stored shadows are found again by this
        // key. Lamps are not in it, as they do not change when the sun reaches a place.
        string shadowKey = $"{rays.Key} {string.Join(' ', way)}";                // when the sun reaches a place
        // Before MeasureOthers, which looks for the pieces that still have no place in a lightmap.
        var shared = new LevelThings(file, path, shadowKey, rays, baker, lamps, p => MeshOf(p.Mesh).Mesh)
            .Make(subscenes, sets.ConvertAll(static s => s.HasLamps));
        foreach (var (data, all) in subscenes) MeasureOthers(baker, data, all, sets.ConvertAll(static s => s.HasLamps));

        // Rounded up to a power of two, so pixels may be finer than asked: 1000 metres at 4 a
        // pixel are 250, which becomes 256, or about 3.9 metres each.
        int side = (int)BitOperations.RoundUpToPowerOf2((uint)MathF.Ceiling(whole.Size.X / metres));
        // Whatever changes these pixels must be part of the key, or old ones would be used again.
        var shadowPixels = file.Once("shadows", $"1 {side} {shadowKey}", () => baker.Shadows(side));
        var shadows = AddPages("shadow", side, shadowPixels);
        // Made once and shared by all sets with lamps, as the dark one is by those without. Either
        // is null only when no set asks for it.
        var lit = sets.Exists(static s => s.HasLamps) ? AddPages("lamps", side, baker.LampLight(side)) : null;
        // Four bytes a pixel, all zero: a side of 256 takes 262,144 bytes.
        var dark = sets.Exists(static s => !s.HasLamps) ? AddPages("dark", side, new byte[side * side * 4]) : null;
        // The scene that streams lies beside what the game asks for by name.
        string about = path.StartsWith("game/", StringComparison.Ordinal) ? path[5..] : path;
        // One file for each set, in the order of the sets: "game/coast" with a set "day" gives
        // "coast_day_probes.bytes".
        var probes = sets.ConvertAll(s => AddProbes($"{about}_{s.Name}_probes.bytes", $"{about}_light.json", baker.Probes(shadowPixels, side, s.HasLamps)));
        // Written last, since it holds the headers of the pages and the names of the probes made
        // above.
        file.AddFor(about + "_light.json", typeof(LevelLight), JsonSerializer.SerializeToUtf8Bytes(new {
            type = nameof(LevelLight), sets = sets.ConvertAll(static s => s.Name), lightProbes = probes, sun = way.ConvertAll(static s => new[] { s.X, s.Y }),
            terrain = new {
                // Desktops and phones read the same pixels.
                terrainLightmapInfo = sets.ConvertAll(s => new {
                    lightmapDataHeader = Enumerable.Repeat(s.HasLamps ? lit : dark, 2), shadowmaskDataHeader = new[] { shadows, shadows }
                }),
                terrainGridInfo = new {
                    terrainRectBounds = new[] { whole.Min.X, whole.Min.Z, whole.Size.X, whole.Size.Z },
                    terrainGridSize = new[] { whole.Size.X, whole.Size.Z }
                },
                terrainLightmapLoadStrategy = new object[] {
                    new {
                        loadStrategy = ELoadStrategy.LoadWithPage, renderUsefulMeter = WindowMetres, minUpdateMeter = 60f,
                        textureWrapMode = TextureWrap.Repeat
                    },
                    new { loadStrategy = ELoadStrategy.FullTexture, fullTextureSize = WholeSide, textureWrapMode = TextureWrap.Clamp }
                }
            }
        }, form), compress: true);
        // Only now, as the lightmaps and the probes above still read the meshes.
        foreach (var (mesh, _) in meshes.Values) mesh.Close();
        return shared;
    }

    /// <summary>That of the sun, as "light" says.</summary>
    public static List<Vector2> WayOf(ContentNode light) {
        // The order counts: it goes into the key of the shadows and into the JSON as it stands.
        var way = Ground.Needed(light, "sun").List.ConvertAll(static s => new Vector2(s.Numbers(2)));
        return way.Count >= 2 ? way : throw light.Get("sun")!.Fault("expected at least two places: how high the sun stands, and to where it shines");
    }

    /// <summary>
    /// Besides the file it notes a reference to it under the name of the JSON, and gives the name
    /// back for the list in there.
    /// </summary>
    string AddProbes(string name, string by, List<ProbeGrid> grids) {
        file.AddFor(name, typeof(LightProbes), LightProbes.Write(grids), compress: true);
        file.References.Add(new(1, name, nameof(LightProbes), by));
        return name;
    }

    /// <summary>
    /// The pages go into a file of their own; the header comes back, to be put into the JSON.
    /// </summary>
    TerrainLightmapDataHeader AddPages(string what, int side, byte[] pixels) {
        string name = $"{path}_{what}.vtlf";
        var (header, pages) = LightPages.Write(name, side, pixels);
        file.AddFor(name, typeof(TextAsset), pages);
        return header;
    }

    // Those without a lightmap have one light each.
    void MeasureOthers(LightBaker baker, SubsceneData.Source data, IReadOnlyList<ScenePiece> pieces, List<bool> sets) {
        data.NumLightmapSet = sets.Count;
        // Pieces and renderers are matched by index, so both lists must have the same order.
        int[] others = [.. Enumerable.Range(0, pieces.Count).Where(i => !pieces[i].IsOnlyShadow && data.MeshRenderers![i].LightmapSTIndex < 0)];
        // Each thread fills only the slot of its piece, and joining the slots afterwards keeps
        // their order.
        var made = new Vector4[others.Length][];
        Parallel.For(0, others.Length, i => {
            var box = pieces[others[i]].BoxOf(meshes[pieces[others[i]].Mesh.Text].Mesh.Mesh.Bounds);
            made[i] = [.. sets.SelectMany(hasLamps => baker.Probe(box, hasLamps))];
        });
        // Counts pieces, not vectors. The light of all sets for one piece lies together, so with 2
        // sets piece 3 comes after 3 * 2 probes.
        for (int i = 0; i < others.Length; i++) data.MeshRenderers![others[i]].SHCoefficientsIndex = i;
        data.SHCoefficients = [.. made.SelectMany(static m => m)];
    }

    /// <summary>
    /// Parts and materials are paired by index, and a part without a material gives no lamp. Lamps
    /// are found in the space of the mesh and then moved with the piece; its scale shifts their
    /// place but not their range.
    /// </summary>
    IEnumerable<Lamp> LampsOf(ScenePiece piece) {
        var mesh = MeshOf(piece.Mesh).Mesh.Mesh;
        for (int part = 0; part < Math.Min(mesh.PartCount, piece.Materials.Count); part++)
            if (GlowOf(piece.Materials[part]) is { R: > 0 } glow)
                foreach (var lamp in Lamp.In(mesh, part, glow)) yield return lamp.In(Matrix4.Pose(piece.Position, piece.Rotation, piece.Scale));
    }

    Colour GlowOf(ContentNode material) {
        if (glows.TryGetValue(material.Text, out var known)) return known;
        var from = ContentNode.Read(material.Text, file.Open(material.Text) ?? throw material.Fault($"there is no file \"{material.Text}\""));
        // A material without a glow is remembered as well, so its file is read only once.
        return glows[material.Text] = from.Get("colours")?.Get("_Glow")?.Colour ?? default;
    }

    (LitMesh Mesh, Surface? Surface) MeshOf(ContentNode node) {
        if (meshes.TryGetValue(node.Text, out var known)) return known;
        var mesh = new LitMesh(file, node);
        return meshes[node.Text] = (mesh, Surface.Of(mesh.Mesh));
    }

    /// <summary>
    /// Writes a vector as a plain array, [x, y, z, w]; with fields included it would otherwise
    /// become an object. Reading is refused, since this form is only used to write.
    /// </summary>
    sealed class VectorForm : JsonConverter<Vector4> {
        public override Vector4 Read(ref Utf8JsonReader reader, Type type, JsonSerializerOptions options) => throw new NotSupportedException();
        public override void Write(Utf8JsonWriter writer, Vector4 value, JsonSerializerOptions options) {
            writer.WriteStartArray();
            for (int i = 0; i < 4; i++) writer.WriteNumberValue(value[i]);
            writer.WriteEndArray();
        }
    }
}
