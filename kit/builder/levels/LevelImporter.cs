using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Format;

namespace Builder;

/// <summary>
/// Levels that the game streams. "bay.level.json" gives
///   bay_core.zksf with bay_resources.asset                  the sectors, and what the grass of all of them shares,
///   bay.vsf with bay_square_low_resources.asset and so on   a layer for each subscene, and what it needs from each quality on,
///   bay_terrain.vgdf with bay_terrain_resources.asset       the terrain.
/// Records name meshes, shaders and textures by their place in the list beside them.
/// </summary>
sealed class LevelImporter : IImporter {
    public int Version => 2;
    public bool NeedsMainThread => true;                // boxes of meshes
    public bool Takes(string path) => path.EndsWith(".level.json", StringComparison.Ordinal);
    public void Import(Source file) => new Level(file).Make();

    sealed class Level(Source file) {
        // From the smallest things, that are there only close by, to those seen from afar.
        static readonly string[] streamingLayers = ["tiny", "near", "mid", "far", "spe"];

        readonly string place = file.Path[..(file.Path.LastIndexOf('/') + 1)], name = AssetData.NameOf(file.Path).ToLowerInvariant();
        readonly AssetList shared = new(file), scenery = new(file);
        readonly Dictionary<string, Bounds> boxes = [];
        readonly List<RecordSource> subscenes = [];
        List<string> qualities = [];

        public void Make() {
            var from = file.Node;
            from.Allow("qualities", "grass", "terrain", "sectors");
            qualities = from.Get("qualities")?.List.ConvertAll(static q => q.Text) ?? ["all"];
            var sectors = new List<SectorData.Source>();
            var areas = new List<Bounds>();
            var layers = new List<int>[streamingLayers.Length];
            foreach (var sector in from.Get("sectors")?.List ?? throw from.Fault("expected \"sectors\"")) {
                sector.Allow("centre", "size", "layer", "subscene", "templates", "objects", "grass");
                (layers[LayerOf(sector)] ??= []).Add(sectors.Count);
                areas.Add(new Bounds(Vector(sector, "centre", default), Vector(sector, "size", Vector3.One) / 2));
                var made = new SectorData.Source { PrefabNames = sector.Get("templates")?.List.ConvertAll(TemplateName) ?? [] };
                if (sector.Get("subscene") is { } subscene) {
                    (made.SubsceneName, made.DataFileName, made.DataLayerIndex) = (subscene.Text, name, subscenes.Count);
                    subscenes.Add(Subscene(sector, subscene.Text, areas[^1]));
                }
                sectors.Add(made);
            }
            if (areas.Count == 0) throw from.Get("sectors")!.Fault("expected at least one sector");
            var whole = areas.Aggregate(static (a, b) => { a.Include(b); return a; });
            var level = new LevelStreamingData.Source {
                Bvh = [.. layers.Select(layer => layer == null ? null! : BoxTree.Over([.. layer.Select(i => areas[i])], layer))],       // none for a layer without sectors
                Sectors = sectors, InstanceLightmaps = [], InstanceShadowmasks = [], Qualities = qualities, TerrainNames = []
            };
            if (from.Get("grass") is { } grass) {
                grass.Allow("mesh", "material");
                level.GrassStreamingConfigData = new() {
                    terrainPos = whole.Min, terrainDataXZ = new(whole.Size.X, whole.Size.Z), GrassDataCount = subscenes.Count,
                    MeshDatas = [shared.MeshOf(Needed(grass, "mesh"))], MaterialDatas = [shared.MaterialOf(Needed(grass, "material"))]
                };
            }
            if (from.Get("terrain") is { } terrain) {
                level.TerrainNames.Add(name + "_terrain");
                Add(name + "_terrain.vgdf", DataFileWriter.Write(new TerrainSource(file, $"{place}{name}_terrain").Make(terrain, whole)));
            }
            Add(name + "_core.zksf", DataFileWriter.Write(level));
            if (subscenes.Count > 0) Add(name + ".vsf", DataFileWriter.Write([.. subscenes]));
            shared.Write($"{place}{name}_resources.json");
        }

        void Add(string data, byte[] bytes) => file.AddFor(place + data, typeof(TextAsset), bytes);

        static int LayerOf(ContentNode sector) {
            if (sector.Get("layer") is not { } layer) return Array.IndexOf(streamingLayers, "far");
            int index = Array.IndexOf(streamingLayers, layer.Text);
            return index >= 0 ? index : throw layer.Fault($"expected one of {string.Join(", ", streamingLayers)}");
        }

        // One for each quality, "" for none. The game asks for them by their bare names.
        string TemplateName(ContentNode template) {
            if (template.Text.Length == 0) return "";
            file.References.Add(new(template.Line, template.Text, nameof(ObjectTemplate), place + name + "_core.zksf"));
            return AssetData.NameOf(template.Text).ToLowerInvariant() + ".prefab";
        }

        SubsceneData.Source Subscene(ContentNode sector, string subscene, Bounds area) {
            var renderers = new List<MeshRendererData.Source>();
            var motions = new List<SimpleMotionData.Source>();
            var around = new List<Bounds>();
            foreach (var item in sector.Get("objects")?.List ?? []) {
                item.Allow("mesh", "materials", "position", "rotation", "scale", "quality", "turn", "move");
                var mesh = Needed(item, "mesh");
                int quality = item.Get("quality")?.Int ?? 0;
                if (quality < 0 || quality >= qualities.Count) throw item.Get("quality")!.Fault($"expected a quality from 0 to {qualities.Count - 1}");
                var turn = Vector(item, "rotation", default);
                var renderer = new MeshRendererData.Source {
                    Key = $"{AssetData.NameOf(mesh.Text)} {renderers.Count}", Position = Vector(item, "position", default), Rotation = Quaternion.Euler(turn.X, turn.Y, turn.Z), Scale = Vector(item, "scale", Vector3.One),
                    MeshData = scenery.MeshOf(mesh), Materials = item.Get("materials")?.List.ConvertAll(scenery.MaterialOf) ?? [],
                    ShadowCastingMode = 1, ReceiveShadows = true, RenderingLayerMask = 1, Quality = (uint)quality,
                    SubsceneLightmapID = -1, InstanceGroupID = -1, LightmapSTIndex = -1, SHCoefficientsIndex = -1, SimpleMotionID = -1
                };
                var box = BoxOf(mesh).Transformed(Matrix4.Pose(renderer.Position, renderer.Rotation, renderer.Scale));
                if (SceneryMotion.Of(item, renderer, ref box) is { } motion) {
                    renderer.SimpleMotionID = motions.Count;
                    motion.RenderIndices = [renderers.Count];
                    motions.Add(motion);
                }
                renderers.Add(renderer);
                around.Add(box);
            }
            var made = new SubsceneData.Source { MeshRenderers = renderers, Bvh = BoxTree.Over(around), LightmapSets = [], SimpleMotions = motions };
            if (sector.Get("grass") is { } grass) made.Grass = GrassField.Make(grass, area, BoxOf(Needed(file.Node.Get("grass") ?? throw grass.Fault("the level itself must have a \"grass\" with its mesh and material"), "mesh")));
            WriteAssets(made, subscene);
            return made;
        }

        // Each quality loads its own list, on top of those below it.
        void WriteAssets(SubsceneData.Source subscene, string called) {
            var from = new SortedDictionary<int, uint>();       // assets, and the quality that first needs them
            foreach (var renderer in subscene.MeshRenderers!)
                foreach (int asset in AssetList.NamedBy(renderer)) from[asset] = Math.Min(renderer.Quality, from.GetValueOrDefault(asset, uint.MaxValue));
            subscene.AssetNames = [.. from.Keys.Select(scenery.PathOf)];
            foreach (var list in from.GroupBy(static a => a.Value, static a => a.Key)) {
                subscene.AssetQualityMask |= 1u << (int)list.Key;
                scenery.Write($"{place}{called}_{qualities[(int)list.Key]}_resources.json", list);
            }
        }

        Bounds BoxOf(ContentNode mesh) {
            if (boxes.TryGetValue(mesh.Text, out var known)) return known;
            byte[] source = file.Open(mesh.Text) ?? throw mesh.Fault($"there is no file \"{mesh.Text}\"");
            var data = AssetData.Read(mesh.Text, typeof(Mesh), MeshImporter.Import(ContentNode.Read(mesh.Text, source)));
            var made = (Mesh)data.Create();
            data.Fill(made, LoadTime.Endless);
            boxes.Add(mesh.Text, known = made.Bounds);
            made.DestroyNow();
            return known;
        }

        static ContentNode Needed(ContentNode node, string member) => node.Get(member) ?? throw node.Fault($"expected \"{member}\"");
        static Vector3 Vector(ContentNode node, string member, Vector3 missing) => node.Get(member)?.Vector3 ?? missing;
    }
}
