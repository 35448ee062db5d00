/*
 * Simulates a particle emitter on a temporary scene object and keeps what it draws as one mesh
 * file for each frame that shows something. Import checks the settings, fills the emitter and
 * renderer from the source file, and lets Play collect the frames as triangles. It then writes the
 * meshes, and an object whose player steps through them by a list of indexes. Faults passes
 * problems and references on to the source file. Play changes the emitter's looping, so Import
 * reads that setting before the call.
 */
using System.Numerics;
using System.Text.Json.Nodes;
using Client.Stage;
using Engine;
using Engine.Effects;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Builder;

/// <summary>
/// Plays particles while the content is built, and keeps each picture as a mesh: "smoke.baked.json" gives the effect "smoke.object.json" beside it.
/// "emitter" and "renderer" are written as in any object.
/// </summary>
sealed class BakedImporter : IImporter {
    internal static readonly string[] Names = ["emitter", "renderer", "rotation", "frames", "seconds"];

    const int MostFrames = 600;

    public int Version => 1;
    public bool NeedsMainThread => true;
    public bool Takes(string path) => path.EndsWith(".baked.json", StringComparison.Ordinal);

    public void Import(Source file) {
        var from = file.Node;
        from.Allow(Names);
        int frames = Needed(from, "frames").Int;
        float seconds = Needed(from, "seconds").Number;
        // Bounds both the work and the number of mesh files, since a frame may become a file of
        // its own.
        if (frames is < 1 or > MostFrames) throw from.Get("frames")!.Fault($"expected 1 to {MostFrames} frames");
        // Written as a negation so that NaN, which compares false with everything, is refused too.
        if (!(seconds > 0)) throw from.Get("seconds")!.Fault("expected more than 0 seconds");
        // The common beginning of the written paths: "fx/smoke.baked.json" gives "fx/smoke", and
        // from it "fx/smoke-0.mesh.json" and "fx/smoke.object.json".
        string name = file.Path[..^".baked.json".Length];

        var made = new SceneObject("Baked", null, scene: null);
        try {
            var (emitter, renderer, faults) = (made.Add<ParticleEmitter>(), made.Add<ParticleRenderer>(), new Faults(file));
            if (from.Get("rotation") is { } rotation) made.Transform.LocalEulerAngles = rotation.Vector3;
            Fill(emitter, Needed(from, "emitter"), faults);
            if (from.Get("renderer") is { } look) Fill(renderer, look, faults);
            // Must come after Fill, or a value in the file would win.
            emitter.WorldSpace = false;                 // an effect may stand anywhere
            // Must be read before Play, which switches looping off in order to simulate; the
            // player needs the setting from the file.
            bool loops = emitter.Loops;
            var pictures = Play(emitter, renderer, frames, seconds);
            var (meshes, indexes) = (new JsonArray(), new JsonArray());
            for (int i = 0; i < frames; i++) {
                // An empty frame gets a marker in place of a mesh, so indexes keeps one entry per
                // frame. With three frames and the middle one empty, indexes holds 0, Nothing, 1,
                // and the meshes are "-0" and "-2": files are numbered by frame, indexes by place
                // in the mesh list.
                if (pictures[i].Indices.Count == 0) {
                    indexes.Add(BakedParticlePlayer.Nothing);
                    continue;
                }
                var mesh = new Mesh();
                pictures[i].Fill(mesh);
                indexes.Add(meshes.Count);
                meshes.Add($"{name}-{i}.mesh.json");
                file.AddFor($"{name}-{i}.mesh.json", typeof(Mesh), MeshFile.Write(mesh));
            }
            file.AddText($"{name}.object.json", Player(name, from.Get("renderer")?.Get("material")?.Text,
                loops, frames, seconds, meshes, indexes).ToJsonString());
        } finally { made.DestroyNow(); }
    }

    // What loops is played once, until its last particle has gone. Those that live longer than a round are shown in the next one, too:
    // so the last picture leads to the first.
    static TriangleWriter[] Play(ParticleEmitter emitter, ParticleRenderer renderer, int frames, float seconds) {
        int rounds = 1;
        if (emitter.Loops) {
            (emitter.Loops, emitter.Duration) = (false, seconds);
            // Further rounds let the last particles die. With a longest lifetime of 2.5 and a
            // round of 1 second this adds 3, so 4 rounds are simulated. The clamp stops very long
            // lifetimes at 101 rounds.
            rounds += (int)Math.Clamp(MathF.Ceiling(MathF.Max(emitter.Lifetime.X, emitter.Lifetime.Y) / seconds), 0, 100);
        }
        var (pictures, now) = (new TriangleWriter[frames], new TriangleWriter());
        for (int i = 0; i < frames; i++) pictures[i] = new();
        // Begins the simulation before the loop, whose steps pass restart: false so that each goes
        // on from the one before.
        emitter.Simulate(0);
        for (int i = 0; i < frames * rounds; i++) {
            // The step comes before the drawing: picture 0 shows the state after one step, and the
            // last picture of the first round the state after the full time.
            emitter.Simulate(seconds / frames, restart: false);
            renderer.Write(now, emitter, Vector3.UnitX, Vector3.UnitY);
            // Later rounds are laid over the same pictures: with 4 frames, step 5 is added to
            // picture 1.
            var into = pictures[i % frames];
            int first = into.Positions.Count;
            into.Positions.AddRange(now.Positions);
            into.Colours.AddRange(now.Colours);
            into.Uv.AddRange(now.Uv);
            // Indices count from the start of their own batch, so they move up by the vertices
            // already there: after 8 of them, index 2 becomes 10.
            foreach (int index in now.Indices) into.Indices.Add(first + index);
        }
        return pictures;
    }

    static ContentNode Needed(ContentNode node, string name) => node.Get(name) ?? throw node.Fault($"expected \"{name}\"");

    static void Fill(Component component, ContentNode node, Faults faults) {
        // Visit walks the node and reports through the same Faults that Fill then uses as its
        // reader. Both need the component's real type, not Component.
        StoredRecord.Visit(component.GetType(), node, faults);
        StoredRecord.Fill(component, node, faults);
    }

    // Meshes stand upright, and turn to the camera about their feet.
    static JsonObject Player(string name, string? material, bool loops, int frames, float seconds, JsonArray meshes, JsonArray indexes) => new() {
        ["name"] = AssetNameOf(name), ["components"] = new JsonArray(new JsonObject { ["type"] = "RD_Gfx" }),
        ["children"] = new JsonArray(new JsonObject {
            ["name"] = "Layer", ["components"] = new JsonArray(new JsonObject { ["type"] = "RD_GfxLayer_Particle_Baked" }),
            ["children"] = new JsonArray(new JsonObject {
                ["name"] = "Pictures", ["components"] = new JsonArray(
                    new JsonObject { ["type"] = "MeshRenderer", ["material"] = material, ["shadows"] = "Off" },
                    new JsonObject {
                        ["type"] = "StaticMeshParticlePlayer", ["renderMode"] = 3, ["frameCount"] = frames, ["duration"] = seconds,
                        ["switchInterval"] = seconds / frames, ["looping"] = loops,
                        ["indexes"] = indexes, ["meshArray"] = meshes
                    })
            })
        })
    };

    /// <summary>
    /// Without a slash LastIndexOf gives -1, so the cut begins at 0 and the whole path is the name.
    /// </summary>
    static string AssetNameOf(string path) => path[(path.LastIndexOf('/') + 1)..];

    /// <summary>Only numbers and curves matter here: materials are named, not needed.</summary>
    sealed class Faults(Source file) : ContentVisitor, IContentReader {
        public override bool WantsFaults => true;
        /// <summary>
        /// Collected and not thrown, so one import can report several faults.
        /// </summary>
        public override void Fault(ContentException fault) => file.Faults.Add(new(fault.File, fault.Line, fault.Text));
        public override void Reference(ContentNode node, Type type) => file.References.Add(new(node.Line, node.Text, type.Name));
        /// <summary>
        /// References resolve to nothing here; the material reaches the written object as its path,
        /// which Import takes from the node itself.
        /// </summary>
        public EngineObject? Find(ContentNode reference, Type type) => null;
        public void Warn(string text) { }               // it has been told already
    }
}
