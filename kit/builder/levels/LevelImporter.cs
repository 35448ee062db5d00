/*
 * Turns a level's description into the records that the game streams, and the lists of assets that
 * these name. Import makes it in two parts, the level itself and then where one can walk, which is
 * worked out from the solids that the first part leaves behind. Within Level, sectors that are
 * written down come first and those that follow from the ground's rules after them, and both end
 * in AddSector, which numbers them. Trees, grass meshes, terrain and light need the finished
 * lists, so Make gets to them only then, and it writes the core, the subscenes and the shared
 * assets at the end.
 */
using System.Numerics;
using System.Security.Cryptography;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Format;
using Colour = Engine.Maths.Colour;

namespace Builder;

/// <summary>
/// Levels that the game streams. "bay.level.json" gives
///   bay_core.zksf with bay_resources.asset                  the sectors, and what the grass of all of them shares,
///   bay.vsf with bay_square_low_resources.asset and so on   a layer for each subscene, and what it needs from each quality on,
///   bay_terrain.vgdf with bay_terrain_resources.asset       the terrain,
///   bay_light.json with bay_shadow.vtlf and so on           the stored light of ground and things.
/// Records name meshes, shaders and textures by their place in the list beside them. Sectors are written down one by one, or made out of the
/// rules of a ground, of scenes that stand on it, and of what grows there.
/// </summary>
sealed class LevelImporter : IImporter {
    internal static readonly string[]
        Names = ["qualities", "grass", "terrain", "ground", "scenes", "growth", "sectors", "walk", "light"],
        SectorNames = ["centre", "size", "layer", "subscene", "templates", "objects", "grass"],
        ObjectNames = ["mesh", "materials", "position", "rotation", "scale", "quality", "turn", "move"];

    public int Version => 33;
    public string KeyOf(string path) => StoredForms.Records + StoredForms.Walking;
    public bool NeedsMainThread => true;                // boxes of meshes
    public bool Takes(string path) => path.EndsWith(".level.json", StringComparison.Ordinal);

    // Where one can walk depends on scenes that are changed all day, and nothing else does.
    public void Import(Source file) {
        // What the level part needs to know of each scene for its key. A scene that can't be
        // opened is passed over here and told as a fault in AddGrown.
        var said = new Dictionary<string, HashSet<string>>();
        foreach (var (_, scene) in file.Node.Get("scenes")?.Members ?? [])
            if (file.Open(scene.Text) is { } text) said[scene.Text] = SaidNames.Of(file, ContentNode.Read(scene.Text, text));
        // The names are sorted, as a set has no order to rely on, and each scene's path goes
        // before its own. The key thus stays the same while a scene changes in other ways than
        // these names.
        string key = string.Join('\n', said.SelectMany(static of => of.Value.Order(StringComparer.Ordinal).Prepend(of.Key)));
        // The walk part has the hash of these bytes as its key, so a level made again with the
        // same solids gives it the same key.
        byte[] solids = file.Part("level", key, part => new Level(part, said).Make());
        if (file.Node.Get("walk") != null)
            file.Part("walk", Convert.ToHexString(SHA256.HashData(solids)),
                part => WalkImporter.Make(part, part.Node.Get("walk")!, new(part, solids), GroundPoints.Of(part, part.Node)));
    }

    /// <summary>
    /// All that one run of Make gathers. Records point at each other by index, so these lists may
    /// only grow while sectors are added: sorting or removing would make numbers already given out
    /// point at something else.
    /// </summary>
    sealed class Level(Source file, Dictionary<string, HashSet<string>> said) {
        const int MidLayer = 2;                         // where what lives in a scene comes

        /// <summary>
        /// Up to and with the last slash; a path without one gives "", as LastIndexOf is then -1.
        /// </summary>
        readonly string place = file.Path[..(file.Path.LastIndexOf('/') + 1)], name = AssetData.NameOf(file.Path).ToLowerInvariant();
        /// <summary>
        /// The core's records take their numbers from shared, those of the subscenes from scenery;
        /// an index of one means nothing in the other.
        /// </summary>
        readonly AssetList shared = new(file), scenery = new(file);
        readonly Solids solids = new(file);
        readonly Dictionary<string, Bounds> boxes = [];
        readonly Dictionary<string, bool> lightmapped = [];
        readonly List<RecordSource> subscenes = [];
        /// <summary>
        /// Holds the same data objects as subscenes, together with the pieces they were made of,
        /// for the light and for the room that grass has.
        /// </summary>
        readonly List<(SubsceneData.Source, IReadOnlyList<ScenePiece>)> standing = [];
        readonly List<Lamp> lamps = [];
        readonly List<SectorData.Source> sectors = [];
        readonly List<Bounds> areas = [];
        readonly List<ContentNode> grasses = [];            // the meshes of all grass
        /// <summary>
        /// For each layer the indexes of its sectors, which count for areas as well; null until the
        /// layer gets its first.
        /// </summary>
        readonly List<int>?[] layers = new List<int>[SectorGrid.Layers.Length];
        List<string> qualities = [];

        public void Make() {
            var from = file.Node;
            from.Allow(Names);
            // The place in this list is the number of a quality. Without a list there is just
            // quality 0, called "all".
            qualities = from.Get("qualities")?.List.ConvertAll(static q => q.Text) ?? ["all"];
            foreach (var sector in from.Get("sectors")?.List ?? []) AddWritten(sector);
            // A level without a ground skips the rules and has to have sectors that are written
            // down.
            var points = GroundPoints.Of(file, from);
            if (points != null) AddGrown(from, points.Ground, points);
            if (areas.Count == 0) throw (from.Get("sectors") ?? from).Fault("expected at least one sector");
            // Bounds is a struct, so Include grows a copy and the areas in the list stay as they
            // are.
            var whole = points?.Ground.Box ?? areas.Aggregate(static (a, b) => { a.Include(b); return a; });
            // Each tree's leaves are given the indexes of sectors, so no sector may be added after
            // this.
            var level = new LevelStreamingData.Source {
                // None for a layer without sectors.
                Bvh = [.. layers.Select(layer => layer == null ? null! : BoxTree.Over([.. layer.Select(i => areas[i])], layer))],
                Sectors = sectors, InstanceLightmaps = [], InstanceShadowmasks = [], Qualities = qualities, TerrainNames = []
            };
            // Has to wait for all sectors: GrassOf numbers the meshes as they turn up, and
            // MeshDatas keeps that order. MeshOf and MaterialOf use the shared list, which is
            // therefore written after them.
            if (from.Get("grass") is { } grass) {
                grass.Allow("mesh", "material");
                level.GrassStreamingConfigData = new() {
                    terrainPos = whole.Min, terrainDataXZ = new(whole.Size.X, whole.Size.Z), GrassDataCount = subscenes.Count,
                    MeshDatas = grasses.ConvertAll(shared.MeshOf), MaterialDatas = [shared.MaterialOf(Needed(grass, "material"))]
                };
            }
            if (from.Get("terrain") is { } terrain) {
                level.TerrainNames.Add(name + "_terrain");
                Add(name + "_terrain.vgdf", DataFileWriter.Write(new TerrainSource(file, $"{place}{name}_terrain").Make(terrain, whole, points?.Field)));
            }
            if (from.Get("light") is { } light) {
                var bare = points?.Field ?? throw light.Fault("only a level with a \"ground\" has stored light");
                (level.InstanceLightmaps, level.InstanceShadowmasks) =
                    new LevelLightSource(file, place + name, light).Make(bare, whole, standing, lamps);
                level.LightmapCount = level.InstanceLightmaps.Count;                // one for each set
            }
            Add(name + "_core.zksf", DataFileWriter.Write(level));
            // Only now, after the light was given the data of these same subscenes.
            if (subscenes.Count > 0) Add(name + ".vsf", DataFileWriter.Write([.. subscenes]));
            shared.Write($"{place}{name}_resources.json");
            // Import hands these bytes on to the walk part.
            file.Kept = solids.ToBytes();
        }

        void Add(string data, byte[] bytes) => file.AddFor(place + data, typeof(TextAsset), bytes);

        // ---- sectors that are written down ----

        void AddWritten(ContentNode sector) {
            sector.Allow(SectorNames);
            // Bounds takes half the size: a size of 10 reaches 5 to each side of the centre.
            // Without a size the sector is a cube of 1.
            var area = new Bounds(Vector(sector, "centre", default), Vector(sector, "size", Vector3.One) / 2);
            SubsceneData.Source? data = null;
            // A sector without a subscene keeps data null and brings only its templates.
            if (sector.Get("subscene") != null) {
                var pieces = new SubscenePieces(scenery, BoxOf, HasLightmap);
                foreach (var item in sector.Get("objects")?.List ?? []) {
                    item.Allow(ObjectNames);
                    var turn = Vector(item, "rotation", default);
                    pieces.Add(new(
                        Needed(item, "mesh"), item.Get("materials")?.List ?? [],
                        Vector(item, "position", default), Quaternion.Euler(turn.X, turn.Y, turn.Z), Vector(item, "scale", Vector3.One),
                        QualityOf(item)), item);
                }
                data = pieces.ToData();
                standing.Add((data, pieces.All));
                // The tufts are spread over the sector's area. GrassNode gives the level's own
                // grass and not the sector's, which it needs only to place a fault.
                if (sector.Get("grass") is { } grass)
                    data.Grass = GrassField.Make(grass, area, GrassOf(Needed(GrassNode(grass), "mesh")), BoxOf(GrassNode(grass).Get("mesh")!));
            }
            AddSector(LayerOf(sector), area, sector.Get("templates")?.List.ConvertAll(TemplateName) ?? [], sector.Get("subscene")?.Text, data);
        }

        /// <summary>
        /// Missing means 0. The range is checked here because WriteAssets uses the number as an
        /// index into qualities and as the place of a bit.
        /// </summary>
        int QualityOf(ContentNode item) {
            int quality = item.Get("quality")?.Int ?? 0;
            return quality >= 0 && quality < qualities.Count
                ? quality
                : throw item.Get("quality")!.Fault($"expected a quality from 0 to {qualities.Count - 1}");
        }

        static int LayerOf(ContentNode sector) => sector.Get("layer") is { } layer ? SectorGrid.LayerOf(layer) : Array.IndexOf(SectorGrid.Layers, "far");

        // One for each quality, "" for none. The game asks for them by their bare names.
        string TemplateName(ContentNode template) {
            // An empty name keeps its place in the list, since the position tells the quality.
            if (template.Text.Length == 0) return "";
            file.References.Add(new(template.Line, template.Text, nameof(ObjectTemplate), place + name + "_core.zksf"));
            return AssetData.NameOf(template.Text).ToLowerInvariant() + ".prefab";
        }

        // ---- sectors that follow from rules ----

        void AddGrown(ContentNode from, Ground ground, GroundPoints points) {
            // Scenes and growth must both be done before the room for grass is made, and the cells
            // are written after that, so that tufts also give way to what stands in a neighbouring
            // cell.
            var grid = new SectorGrid(BoxOf);
            foreach (var (called, scene) in from.Get("scenes")?.Members ?? []) {
                var at = ground.Place(called) ?? throw scene.Fault($"the ground has no place \"{called}\"; it has {string.Join(", ", ground.PlaceNames)}");
                var floor = points.At(at.Centre);
                // The ground counts unless it lies more than 1 below the place: for a height of
                // 12, ground at 11.4 is taken as it is, while ground at 9.5 gives 12.
                if (floor.Y < at.Height - 1) floor.Y = at.Height;               // a bridge, and a river has dug there
                // Opened comes before the look into said, so a missing scene is told as a fault at
                // its node and not as a missing key.
                AddScene(scene, $"{name}_{called.ToLowerInvariant()}",
                    new(scene.Text, Opened(scene), called, floor, at.Turn, from.Get("light") == null ? null : lamps, said[scene.Text]));
            }
            var growth = new Growth(ground, points, grid);
            int number = 0;
            foreach (var rule in from.Get("growth")?.List ?? []) {
                // Called for its fault alone; the result isn't needed here.
                QualityOf(rule);
                growth.Add(rule, number++);
            }
            // The constructor goes through standing at once, before AddCell adds to that list.
            var room = new GrassRoom(
                standing.SelectMany(static s => s.Item2).Concat(grid.Cells.SelectMany(static c => c.Pieces)).Where(static p => p.IsSolid),
                solids.TrianglesOf, points);
            foreach (var cell in grid.Cells) AddCell(cell, points, room);
        }

        // All of a scene that has the same size comes at once.
        void AddScene(ContentNode node, string called, PlacedScene scene) {
            // Without this, the Aggregate below would throw on an empty sequence, with no hint at
            // the node.
            if (scene.Pieces.Count + scene.Places.Count == 0) throw node.Fault($"\"{node.Text}\" has nothing that stands there");
            // A bare place counts as a box that reaches 1 to each side of it.
            var whole = scene.Pieces.Select(p => p.BoxOf(BoxOf(p.Mesh))).Concat(scene.Places.Select(static p => new Bounds(p, Vector3.One)))
                .Aggregate(static (a, b) => { a.Include(b); return a; });
            // A subscene for each layer that the scene's pieces fall into by the size of their
            // boxes, so one scene may become several sectors.
            foreach (var layer in scene.Pieces.GroupBy(p => SectorGrid.LayerOf(p.BoxOf(BoxOf(p.Mesh)))).OrderBy(static l => l.Key))
                AddPieces(layer.Key, $"{called}_{SectorGrid.Layers[layer.Key]}", layer, [], null);
            // The template gets a sector of its own around the whole scene, without a subscene.
            if (scene.Template is { } template) AddSector(MidLayer, whole, [Template(called, template)], null, null);
        }

        void AddCell(SectorGrid.Cell cell, GroundPoints points, GrassRoom room) {
            string called = $"{name}_{cell.Name}";
            GrassField? grass = null;
            // A layer of grass has a single mesh, so tufts are grouped by the path of theirs.
            foreach (var kind in cell.Grass.GroupBy(static g => g.Mesh.Text)) {
                var mesh = kind.First().Mesh;
                // Only to get the fault if the level has no grass.
                GrassNode(mesh);
                var tufts = room.Fitted([.. kind], solids.TrianglesOf(mesh));
                // GrassField.Add reads the first place, so it can't take an empty list. If no kind
                // has room, grass stays null.
                if (tufts.Count == 0) continue;
                (grass ??= new()).Add(GrassOf(mesh), BoxOf(mesh), [.. tufts.Select(static g => Matrix4.Pose(g.Position, g.Rotation, g.Scale))],
                    p => (points.Colour(new(p.X, p.Z)), points.Normal(new(p.X, p.Z))));
            }
            // The area also takes in the solids of the cell and every tuft that was asked for,
            // even those left out for want of room.
            AddPieces(cell.Layer, called, cell.Pieces, cell.Template is { } template ? [Template(called, template)] : [], grass?.ToData(), [
                .. cell.Solids.Select(static s => s.Piece.BoxOf(s.Mesh)),
                .. cell.Grass.Select(static g => new Bounds(g.Position, Vector3.One))
            ]);
        }

        /// <summary>
        /// Makes one sector of pieces, templates and grass. Without pieces, around must bring at
        /// least one box, or there is no area to build.
        /// </summary>
        void AddPieces(int layer, string called, IEnumerable<ScenePiece> all, List<string> templates, GrassData.Source? grass, List<Bounds>? around = null) {
            var pieces = new SubscenePieces(scenery, BoxOf, HasLightmap);
            foreach (var piece in all) pieces.Add(piece);
            // Asked for only if there are pieces, as the box of none would say nothing about the
            // area.
            if (all.Any()) (around ??= []).Add(pieces.Box);
            var data = pieces.ToData();
            standing.Add((data, pieces.All));
            data.Grass = grass;
            // With neither pieces nor grass no subscene is written, and the sector has just its
            // templates.
            bool isEmpty = !all.Any() && grass == null;
            AddSector(layer, around!.Aggregate(static (a, b) => { a.Include(b); return a; }), templates, isEmpty ? null : called, isEmpty ? null : data);
        }

        // Made here, with references that only it needs.
        string Template(string called, byte[] text) {
            string path = $"{place}{called}.object.json";
            file.AddFor(path, typeof(ObjectTemplate), text, compress: true);
            // Read back from the bytes just added, so that a walk over the plan finds what the
            // template refers to. Those references are put down under its own path and not the
            // level's.
            var node = ContentNode.Read(path, text);
            ObjectPlan.OfTemplate(node, "", new References(file, path));
            // Only the walk part uses the solids of templates. They go in without being moved.
            if (file.Node.Get("walk") != null) solids.Add([node], Matrix4x4.Identity);
            return called + ".prefab";
        }

        /// <summary>Faults are told where the scene itself is checked.</summary>
        sealed class References(Source file, string by) : ContentVisitor {
            public override void Fault(ContentException fault) { }
            public override void Reference(ContentNode node, Type type) { if (!node.IsPlace) file.References.Add(new(1, node.Text, type.Name, by)); }
        }

        // ---- what all of them have ----

        void AddSector(int layer, Bounds area, List<string> templates, string? subscene, SubsceneData.Source? data) {
            (layers[layer] ??= []).Add(sectors.Count);
            // Has to stay in step with sectors: the index noted for the layer above is the one
            // that both lists give this sector.
            areas.Add(area);
            var made = new SectorData.Source { PrefabNames = templates };
            // The count is read before the data is added, which makes it the index that the data
            // gets in the file of subscenes.
            if (data != null) {
                (made.SubsceneName, made.DataFileName, made.DataLayerIndex) = (subscene!, name, subscenes.Count);
                WriteAssets(data, subscene!);
                subscenes.Add(data);
            }
            sectors.Add(made);
        }

        // Each quality loads its own list, on top of those below it.
        void WriteAssets(SubsceneData.Source subscene, string called) {
            var from = new SortedDictionary<int, uint>();       // assets, and the quality that first needs them
            // Keeps the lowest quality for an asset that several renderers name. If quality 0
            // needs assets 1 and 3, and quality 2 needs 3 and 7, the lists are 1 and 3 for quality
            // 0 and 7 for quality 2.
            foreach (var renderer in subscene.MeshRenderers!)
                foreach (int asset in AssetList.NamedBy(renderer)) from[asset] = Math.Min(renderer.Quality, from.GetValueOrDefault(asset, uint.MaxValue));
            subscene.AssetNames = [.. from.Keys.Select(scenery.PathOf)];
            // A quality that needs nothing new gets neither a file nor a bit; the example above
            // gives a mask of 1 + 4 = 5.
            foreach (var list in from.GroupBy(static a => a.Value, static a => a.Key)) {
                subscene.AssetQualityMask |= 1u << (int)list.Key;
                scenery.Write($"{place}{called}_{qualities[(int)list.Key]}_resources.json", list);
            }
        }

        ContentNode GrassNode(ContentNode grass) => file.Node.Get("grass") ?? throw grass.Fault("the level itself must have a \"grass\" with its material");

        int GrassOf(ContentNode mesh) {
            // Meshes are told apart by path, and a new one goes to the end. The index is what
            // GrassField stores as MeshDataIndex.
            int index = grasses.FindIndex(g => g.Text == mesh.Text);
            if (index < 0) grasses.Add(mesh);
            return index < 0 ? grasses.Count - 1 : index;
        }

        /// <summary>
        /// Imports the mesh and builds it in the engine just to read its bounds, which is slow, so
        /// the result is kept by path. Fill gets endless time so that the bounds are read from a
        /// mesh that is filled completely.
        /// </summary>
        Bounds BoxOf(ContentNode mesh) {
            if (boxes.TryGetValue(mesh.Text, out var known)) return known;
            var data = AssetData.Read(mesh.Text, typeof(Mesh), MeshImporter.Import(ContentNode.Read(mesh.Text, Opened(mesh))));
            var made = (Mesh)data.Create();
            data.Fill(made, LoadTime.Endless);
            boxes.Add(mesh.Text, known = made.Bounds);
            // Made only for this, so it is destroyed at once; the bounds are a copy and outlive
            // it.
            made.DestroyNow();
            return known;
        }

        /// <summary>
        /// True if the level has light and the mesh's own file has a "light" member. That file is
        /// read once for each path.
        /// </summary>
        bool HasLightmap(ContentNode mesh) {
            if (file.Node.Get("light") == null) return false;
            if (!lightmapped.TryGetValue(mesh.Text, out bool known))
                lightmapped.Add(mesh.Text, known = ContentNode.Read(mesh.Text, Opened(mesh)).Get("light") != null);
            return known;
        }

        /// <summary>
        /// Turns a missing file into a fault at the node that names it, so callers needn't check
        /// for null.
        /// </summary>
        byte[] Opened(ContentNode node) => file.Open(node.Text) ?? throw node.Fault($"there is no file \"{node.Text}\"");

        static ContentNode Needed(ContentNode node, string member) => node.Get(member) ?? throw node.Fault($"expected \"{member}\"");
        static Vector3 Vector(ContentNode node, string member, Vector3 missing) => node.Get(member)?.Vector3 ?? missing;
    }
}
