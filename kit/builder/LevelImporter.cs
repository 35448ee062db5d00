/*
 * Turns the description of a level into the binary files that stream it, and a list of the assets
 * that their records name. Import makes a Level for each file, whose Make goes through the
 * sectors, then grass and terrain, and writes the results. On the way, records get their asset
 * numbers from IndexOf, which fills one list shared by the whole level; that is why the list
 * itself is written last. Meshes are loaded only to learn their boxes, out of which Tree builds
 * the hierarchies for sectors, objects and grass chunks.
 */
using System.Numerics;
using System.Text.Json;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Format;
using Vexmoor;
using Colour = Engine.Maths.Colour;

namespace Builder;

/// <summary>
/// Levels that the game streams: out of "bay.level.json" come "bay_core.zksf" with its sectors, "bay.vsf" with a layer for
/// each subscene, "bay_terrain.vgdf", and "bay_resources.asset", which names the meshes, shaders and textures of all of them.
/// </summary>
sealed class LevelImporter : IImporter {
    const int ChunkSide = 4;                            // grass is culled in so many pieces along each side of a sector

    public int Version => 1;
    public bool NeedsMainThread => true;                // boxes of meshes
    public bool Takes(string path) => path.EndsWith(".level.json", StringComparison.Ordinal);
    public void Import(Source file) => new Level(file).Make();

    /// <summary>
    /// Holds the state of one import. The lists and caches below belong to a single level file, so
    /// numbers start afresh with the next.
    /// </summary>
    sealed class Level(Source file) {
        /// <summary>
        /// The place keeps its slash, as in "levels/", and is empty for a file without a folder,
        /// since LastIndexOf then gives -1.
        /// </summary>
        readonly string place = file.Path[..(file.Path.LastIndexOf('/') + 1)], name = AssetData.NameOf(file.Path).ToLowerInvariant();
        /// <summary>
        /// A record stores the position of an asset in this list, so entries may only be added at
        /// the end: removing or sorting them would make numbers already handed out point elsewhere.
        /// </summary>
        readonly List<(string Path, string Kind)> assets = [];
        /// <summary>
        /// By the path of the mesh, so that one used by many objects is loaded once.
        /// </summary>
        readonly Dictionary<string, Bounds> boxes = [];
        readonly Dictionary<string, MaterialData.Source> materials = [];
        /// <summary>
        /// The position here is the layer in the ".vsf" file, which sectors store as their
        /// DataLayerIndex.
        /// </summary>
        readonly List<RecordSource> subscenes = [];

        public void Make() {
            var from = file.Node;
            from.Allow("qualities", "grass", "terrain", "sectors");
            var sectors = new List<SectorData.Source>();
            var areas = new List<Bounds>();
            foreach (var sector in from.Get("sectors")?.List ?? throw from.Fault("expected \"sectors\"")) {
                sector.Allow("centre", "size", "subscene", "templates", "objects", "grass");
                // Bounds take half the size: a sector of size 100 around 0 reaches from -50 to 50.
                var area = new Bounds(Vector(sector, "centre", default), Vector(sector, "size", Vector3.One) / 2);
                areas.Add(area);
                var made = new SectorData.Source { PrefabNames = sector.Get("templates")?.List.Select(static t => t.Text).ToList() ?? [] };
                // The count is read before the subscene is added, so the first one gets layer 0.
                // Sectors without a subscene take up no layer.
                if (sector.Get("subscene") is { } subscene) {
                    (made.SubsceneName, made.DataFileName, made.DataLayerIndex) = (subscene.Text, name, subscenes.Count);
                    subscenes.Add(Subscene(sector, area));
                }
                sectors.Add(made);
            }
            // Bounds are a value type: the lambda widens its own copy, and the first area in the
            // list stays as it is.
            var whole = areas.Aggregate((a, b) => { a.Include(b); return a; });
            // Areas and sectors were filled side by side, so the DataIndex of a leaf in this tree
            // is the number of a sector.
            var level = new LevelStreamingData.Source { Bvh = [Tree(areas)], Sectors = sectors, InstanceLightmaps = [], InstanceShadowmasks = [], Qualities = from.Get("qualities")?.List.Select(static q => q.Text).ToList() ?? [], TerrainNames = [] };
            if (from.Get("grass") is { } grass) level.GrassStreamingConfigData = new() {
                terrainPos = whole.Min, terrainDataXZ = new(whole.Extents.X * 2, whole.Extents.Z * 2), GrassDataCount = subscenes.Count,
                MeshDatas = [MeshOf(Needed(grass, "mesh"))], MaterialDatas = [MaterialOf(Needed(grass, "material"))]
            };
            // This has to come before the core file is written, which contains the terrain's name.
            if (from.Get("terrain") is { } terrain) {
                level.TerrainNames.Add(name + "_terrain");
                Add(name + "_terrain.vgdf", DataFileWriter.Write(Terrain(terrain, whole)));
            }
            Add(name + "_core.zksf", DataFileWriter.Write(level));
            if (subscenes.Count > 0) Add(name + ".vsf", DataFileWriter.Write([.. subscenes]));
            // Last, because sectors, grass and terrain may all have added assets until here.
            file.AddFor($"{place}{name}_resources.json", typeof(CustomAssets), AssetList(), compress: true);
        }

        void Add(string data, byte[] bytes) => file.AddFor(place + data, typeof(TextAsset), bytes);

        // ---- a subscene ----

        SubsceneData.Source Subscene(ContentNode sector, Bounds area) {
            var renderers = new List<MeshRendererData.Source>();
            var around = new List<Bounds>();
            foreach (var item in sector.Get("objects")?.List ?? []) {
                item.Allow("mesh", "materials", "position", "rotation", "scale", "quality");
                var mesh = Needed(item, "mesh");
                var (position, scale) = (Vector(item, "position", default), Vector(item, "scale", Vector3.One));
                var turn = Vector(item, "rotation", default);
                var rotation = Quaternion.Euler(turn.X, turn.Y, turn.Z);
                // The running number keeps keys apart when a mesh occurs again, as in "rock 0" and
                // "rock 3".
                renderers.Add(new() {
                    Key = $"{AssetData.NameOf(mesh.Text)} {renderers.Count}", Position = position, Rotation = rotation, Scale = scale,
                    MeshData = MeshOf(mesh), Materials = item.Get("materials")?.List.ConvertAll(MaterialOf) ?? [],
                    ShadowCastingMode = 1, ReceiveShadows = true, RenderingLayerMask = 1, Quality = (uint)(item.Get("quality")?.Int ?? 0),
                    SubsceneLightmapID = -1, InstanceGroupID = -1, LightmapSTIndex = -1, SHCoefficientsIndex = -1, SimpleMotionID = -1
                });
                // One box for each renderer, in the same order, so that the leaves of the tree
                // give the renderer's index.
                around.Add(Placed(BoxOf(mesh), position, rotation, scale));
            }
            // Names all assets met so far, those of earlier subscenes too, because the records
            // count from the start of the shared list. If the first subscene names 5 and the
            // second adds 3, the second lists 8.
            var made = new SubsceneData.Source { MeshRenderers = renderers, Bvh = Tree(around), LightmapSets = [], AssetNames = [.. assets.Select(static a => a.Path)] };
            if (sector.Get("grass") is { } grass) made.Grass = Grass(grass, area);
            return made;
        }

        static Bounds Placed(Bounds box, Vector3 position, Quaternion rotation, Vector3 scale) {
            // Begins empty and takes the first corner as its start; a default box would wrongly
            // enclose the origin as well.
            Bounds? all = null;
            for (int corner = 0; corner < 8; corner++) {
                // The three bits of the number choose the sides: corner 5, binary 101, gives (1,
                // -1, 1).
                var sign = new Vector3((corner & 1) * 2 - 1, (corner & 2) - 1, (corner & 4) / 2 - 1);
                var point = position + Vector3.Transform((box.Centre + box.Extents * sign) * scale, rotation);
                // The nullable hands out a copy, which must be put back after it has grown.
                if (all is { } grown) { grown.Include(point); all = grown; } else all = new(point, default);
            }
            return all!.Value;
        }

        // One layer, in chunks of a grid. The same seed gives the same grass.
        static GrassData.Source Grass(ContentNode grass, Bounds area) {
            grass.Allow("count", "seed", "colour", "height");
            var random = new Random(grass.Get("seed")?.Int ?? 0);
            var colour = grass.Get("colour")?.Colour ?? Colour.White;
            float height = grass.Get("height")?.Number ?? area.Min.Y;
            // The order of the random calls belongs to the result: another order gives other grass
            // for the same seed. The query is lazy and must be enumerated only once, or it would
            // draw new numbers. Sizes run from 0.7 to just under 1.3.
            var places = Enumerable.Range(0, grass.Get("count")?.Int ?? 100).Select(_ => (X: random.NextSingle(), Z: random.NextSingle(), Turn: random.NextSingle() * 360, Size: 0.7f + random.NextSingle() * 0.6f));
            var (items, chunks, around) = (new List<GrassItemData.Source>(), new List<GrassChunkData.Source>(), new List<Bounds>());
            // Places lie from 0 to below 1, so cells run from 0 to 3: X = 0.6 gives 2.4 and thus
            // cell 2. Cells without grass give no chunk. Sorting by cell makes the order of chunks
            // fixed.
            foreach (var chunk in places.GroupBy(static p => ((int)(p.X * ChunkSide), (int)(p.Z * ChunkSide))).OrderBy(static c => c.Key)) {
                Bounds? box = null;
                // Taken before the chunk's items are added, so the offset is that of its first
                // one; a chunk's items lie together in the list.
                chunks.Add(new() { GrassOffset = items.Count, GrassCount = chunk.Count() });
                foreach (var (x, z, turn, size) in chunk) {
                    var at = new Vector3(area.Min.X + x * area.Extents.X * 2, height, area.Min.Z + z * area.Extents.Z * 2);
                    items.Add(new() { Matrix = Matrix4.Pose(at, Quaternion.Euler(0, turn, 0), new Vector3(size)), Color = colour, Normal = Vector3.UnitY });
                    // The extents are the full size, not half of it: a blade of size 1 gets a box
                    // from 0.5 below its foot to 1.5 above, and 1 to each side.
                    var blade = new Bounds(at + Vector3.UnitY * size / 2, new Vector3(size));
                    if (box is { } grown) { grown.Include(blade); box = grown; } else box = blade;
                }
                around.Add(box!.Value);
            }
            var tree = Tree(around);
            // Without grass the tree has no nodes and FindIndex gives -1, which Max turns into 0.
            return new() {
                Grasses = items, GrassChunkData = chunks, BvhTreeData = [tree],
                GrassLayerData = [new() { GrassCount = items.Count, FirstLeafNodeIndex = Math.Max(0, tree.Node!.FindIndex(static n => n.DataIndex >= 0)) }]
            };
        }

        // Halves along the longest side. A box encloses all below it, and node 0 is the root.
        static BvhTreeData.Source Tree(List<Bounds> boxes) {
            // Leaves carry the index of their box in the given list, so the caller must keep that
            // list in step with what it describes. An empty list gives a tree without nodes.
            var nodes = new List<BvhNodeData.Source>();
            if (boxes.Count > 0) Split([.. Enumerable.Range(0, boxes.Count)]);
            return new() { Node = nodes };

            // Needs at least one item, and returns the index of the node it made. Three boxes give
            // five nodes: root 0, leaf 1 on the left, and on the right node 2 with leaves 3 and 4.
            int Split(List<int> items) {
                int at = nodes.Count;
                var box = boxes[items[0]];
                foreach (int item in items) box.Include(boxes[item]);
                // Added before its children, so that the root gets index 0; their indices are only
                // known after the recursion and are filled in below. Inner nodes keep -1 as
                // DataIndex, leaves as both children.
                nodes.Add(new() { Center = box.Centre, Extents = box.Extents, LeftNode = -1, RightNode = -1, DataIndex = items.Count == 1 ? items[0] : -1 });
                if (items.Count == 1) return at;
                // With equal sides X goes before Z, and Z before Y.
                int axis = box.Extents.X >= box.Extents.Y && box.Extents.X >= box.Extents.Z ? 0 : box.Extents.Z >= box.Extents.Y ? 2 : 1;
                items.Sort((a, b) => boxes[a].Centre[axis].CompareTo(boxes[b].Centre[axis]));
                // Halving by count, not by position, leaves neither half empty from two items on,
                // so the recursion ends even when all centres are the same.
                int left = Split(items[..(items.Count / 2)]), right = Split(items[(items.Count / 2)..]);
                (nodes[at].LeftNode, nodes[at].RightNode) = (left, right);
                return at;
            }
        }

        // ---- the terrain ----

        GPUDrivenTerrainData.Source Terrain(ContentNode terrain, Bounds whole) {
            terrain.Allow("size", "material", "levels", "heights", "layers");
            var material = MaterialOf(Needed(terrain, "material"));
            var layers = terrain.Get("layers")?.List ?? [];
            // The setter's lists run parallel to the layers, so each needs one value for every
            // layer.
            List<float> ForEach(float value) => [.. layers.Select(_ => value)];
            // The terrain starts at the lowest corner of all sectors and, unless it gives a size,
            // covers them whole. Without "heights" it gets no height picture.
            return new() {
                terrainRenderData = { distanceEvaluation = 1, screenPercentage = 0.1f, localToWorldTransform = Matrix4.Pose(whole.Min, Quaternion.Identity, Vector3.One) },
                terrainAssetData = {
                    terrainName = name + "_terrain", maxLOD = terrain.Get("levels")?.Int ?? 3, terrainSize = Vector(terrain, "size", whole.Extents * 2), patchQuadNum = 16, nodePatchNum = 8, heightmapPixelError = 1, quadAccuracy = 1,
                    terrainMaterial = material, bakedTerrainMaterial = material, minMaxHeightMipmap = terrain.Get("heights") is { } heights ? [PictureOf(heights)] : []
                },
                terrainSetterData = {
                    enableColorArray = layers.Count > 0, sourceTextures = layers.ConvertAll(PictureOf), sourceNormalTextures = [], sourceMseTextures = [], atlasMipmaps = [], uvScale = [.. layers.Select(static _ => new Vector4(1, 1, 0, 0))],
                    metallic = ForEach(0), smoothness = ForEach(0.1f), heightWeight = ForEach(1), normalPower = ForEach(1), specular = ForEach(0.2f), hasMask = ForEach(0), heightAOStart = ForEach(0), heightAOEnd = ForEach(1),
                    color = [.. layers.Select(static _ => Colour.White)], normalScale = ForEach(1), useOpacityAsDensityParam = ForEach(0)
                }
            };
        }

        // ---- what the records name ----

        // Records name assets by their place in one list.
        int IndexOf(ContentNode node, string path, string kind) {
            // Only the path counts: an asset named again keeps its first number, kind and line,
            // and is referenced once.
            int index = assets.FindIndex(a => a.Path == path);
            if (index >= 0) return index;
            assets.Add((path, kind));
            file.References.Add(new(node.Line, path, kind));
            return assets.Count - 1;
        }

        MeshData.Source MeshOf(ContentNode mesh) => new() { MeshIndex = IndexOf(mesh, mesh.Text, nameof(Mesh)), Path = mesh.Text, Name = AssetData.NameOf(mesh.Text) };

        Texture2DData.Source PictureOf(ContentNode picture) =>
            new() { ClassId = 1, TextureIndex = IndexOf(picture, picture.Text, nameof(Texture2D)), Path = picture.Text, Name = AssetData.NameOf(picture.Text) };

        MaterialData.Source MaterialOf(ContentNode material) {
            // Objects, grass and terrain that name the same file share one record and its
            // MaterialID. The ids start at 1 and follow the order of first use.
            if (materials.TryGetValue(material.Text, out var known)) return known;
            var from = ContentNode.Read(material.Text, file.Open(material.Text) ?? throw material.Fault($"there is no file \"{material.Text}\""));
            var shader = Needed(from, "shader");
            // The shader is noted with the level's node for the material, so the reference carries
            // a line of the level file and not of the material's own; the textures below do the
            // same.
            var made = new MaterialData.Source {
                MaterialID = materials.Count + 1, ShaderName = shader.Text, ShaderAssetIndex = IndexOf(material, shader.Text, nameof(Shader)), RenderQueue = from.Get("queue")?.Int ?? -1,
                VectorProperties = [], FloatProperties = [], TextureProperties = [], TextureScales = [], TextureOffsets = [], Keywords = from.Get("keywords")?.List.ConvertAll(static k => k.Text) ?? []
            };
            foreach (var (property, value) in from.Get("colours")?.Members ?? []) made.VectorProperties[property] = value.Colour;
            foreach (var (property, value) in from.Get("vectors")?.Members ?? []) made.VectorProperties[property] = new(value.Numbers(4));
            foreach (var (property, value) in from.Get("numbers")?.Members ?? []) made.FloatProperties[property] = value.Number;
            foreach (var (property, value) in from.Get("textures")?.Members ?? []) {
                made.TextureProperties[property] = new() { ClassId = 1, TextureIndex = IndexOf(material, value.Text, nameof(Texture)), Path = value.Text, Name = AssetData.NameOf(value.Text) };
                (made.TextureScales[property], made.TextureOffsets[property]) = (Vector2.One, Vector2.Zero);
            }
            return materials[material.Text] = made;
        }

        Bounds BoxOf(ContentNode mesh) {
            if (boxes.TryGetValue(mesh.Text, out var known)) return known;
            byte[] source = file.Open(mesh.Text) ?? throw mesh.Fault($"there is no file \"{mesh.Text}\"");
            // The box is known only to a finished mesh, so the source is imported, made into an
            // engine object and filled. That object is needed just for its bounds and is destroyed
            // once they are kept.
            var data = AssetData.Read(mesh.Text, typeof(Mesh), MeshImporter.Import(ContentNode.Read(mesh.Text, source)));
            var made = (Mesh)data.Create();
            data.Fill(made, LoadTime.Endless);
            boxes.Add(mesh.Text, known = made.Bounds);
            made.DestroyNow();
            return known;
        }

        /// <summary>
        /// The written index equals the position in the list, and so the number that the records
        /// hold.
        /// </summary>
        byte[] AssetList() => JsonSerializer.SerializeToUtf8Bytes(new { type = nameof(CustomAssets), assets = assets.Select(static (a, i) => new { index = i, asset = a.Path }) });

        static ContentNode Needed(ContentNode node, string member) => node.Get(member) ?? throw node.Fault($"expected \"{member}\"");
        static Vector3 Vector(ContentNode node, string member, Vector3 missing) => node.Get(member)?.Vector3 ?? missing;
    }
}
