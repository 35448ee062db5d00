/*
 * Runs sixty random steps for each of twenty seeds on four bundles that Write has filled with
 * links across all of them. Begin records each operation, so that after the steps the test can
 * wait for all and compare starts with completions. Then everything is unloaded, and the counters
 * in Page show whether each page was released exactly as often as it should be.
 */
using System.Text;
using Engine.Assets;
using Engine.Scenes;

namespace Engine.Tests;

/// <summary>Bundles whose assets refer to each other are opened, asked and unloaded at random while loads run.</summary>
public sealed class UnrestfulLoadTests : EngineTest {
    const int BundleCount = 4, AssetCount = 6;

    /// <summary>
    /// The counters tell whether OnLoaded ran before anyone used the page, and whether OnReleased
    /// ran once for a page that is gone and not at all for a living one.
    /// </summary>
    public sealed class Page : Asset {
        [Stored] public Page? Next;
        [Stored] public ObjectTemplate? Template;
        [Stored] public List<TextAsset?> Texts = [];
        public int LoadedCount, ReleasedCount;
        protected override void OnLoaded() => LoadedCount++;
        protected override void OnReleased() => ReleasedCount++;
    }
    public sealed class Holder : Component {
        [Stored] public Page? Page;
        [Stored] public ObjectTemplate? Other;
        /// <summary>
        /// Objects are created while loads are still running, so this is where a half-loaded page
        /// would be seen. A missing page is allowed, since its bundle may be closed.
        /// </summary>
        protected override void OnCreated() {
            if (Page.Alive() && Page.LoadedCount != 1) throw new InvalidOperationException($"{Page.Name} was used before it was whole");
        }
    }

    string PathOf(int bundle) => $"{TemporaryFolder}/b{bundle}.bundle";

    void Write(Random random) {
        // Picks a path such as "2/p4.json" in any bundle. It may point into a closed bundle, or
        // back to the asset itself, so circles and missing targets both occur.
        string Any(string kind) => $"{random.Next(BundleCount)}/{kind}{random.Next(AssetCount)}.{(kind == "t" ? "object.json" : kind == "x" ? "txt" : "json")}";
        for (int b = 0; b < BundleCount; b++) {
            var writer = new BundleWriter($"b{b}");
            // The path begins with the bundle's number, because references go by path across
            // bundles. The name to load by doesn't, so "p0" exists in all four. Compression is
            // drawn by chance.
            void Add(string path, string name, Type kind, string text) =>
                writer.Add($"{b}/{path}", name, kind, Encoding.UTF8.GetBytes(text), random.Next(2) == 0);
            for (int i = 0; i < AssetCount; i++) {
                Add($"x{i}.txt", $"x{i}", typeof(TextAsset), new('x', random.Next(5000)));
                Add($"p{i}.json", $"p{i}", typeof(Page),
                    $$"""{ "type": "Page", "next": "{{Any("p")}}", "template": "{{Any("t")}}", "texts": ["{{Any("x")}}", "{{Any("x")}}"] }""");
                Add($"t{i}.object.json", $"t{i}", typeof(ObjectTemplate), $$"""
                    {
                        "components": [ { "type": "Holder", "page": "{{Any("p")}}", "other": "{{Any("t")}}" } ],
                        "children": [ { "components": [ { "type": "Holder" } ] } ]
                    }
                    """);
            }
            Add("s.scene.json", $"s{b}", typeof(Scene), $$"""
                {
                    "objects": [
                        { "components": [ { "type": "Holder", "page": "{{Any("p")}}" } ] },
                        { "components": [ { "type": "Holder", "other": "{{Any("t")}}" } ] }
                    ]
                }
                """);
            using var file = File.Create(PathOf(b));
            writer.Save(file);
        }
    }

    [Fact]
    public void Loads_end_well_whatever_is_unloaded_meanwhile() {
        var operations = new List<Operation>();
        var pages = new HashSet<Page>();
        for (int seed = 0; seed < 20; seed++) {
            var random = new Random(seed);
            Write(random);
            int completed = 0, begun = 0;
            // Takes null for a bundle that isn't open or a scene that gives no operation, and then
            // counts nothing. Otherwise begun and completed must be equal in the end.
            void Begin(Operation? operation) {
                if (operation == null) return;
                begun++;
                operation.Completed += () => completed++;
                operations.Add(operation);
            }
            for (int step = 0; step < 60; step++) {
                int b = random.Next(BundleCount), i = random.Next(AssetCount);
                var bundle = Bundle.All.FirstOrDefault(o => o.Name == $"b{b}");
                // Opening has three chances of eleven, so that the other steps often find a bundle
                // to work on.
                int op = random.Next(11);
                switch (op) {
                    case 0: Bundle.Open(PathOf(b)); break;
                    case 1: case 2: Begin(Bundle.OpenAsync(PathOf(b))); break;
                    case 3: Begin(bundle?.LoadAsync($"p{i}", typeof(Page))); break;
                    case 4: Begin(bundle?.LoadAllAsync(random.Next(2) == 0 ? typeof(Asset) : typeof(ObjectTemplate))); break;
                    case 5: bundle?.Load<ObjectTemplate>($"t{i}")?.Instantiate(); break;
                    case 6: bundle?.Unload(random.Next(2) == 0); break;
                    case 7: bundle.Destroy(); break;
                    case 8: Begin(Scene.Load($"s{b}", random.Next(2) == 0 ? SceneMode.Add : SceneMode.Replace)); break;
                    case 9: Begin(Scene.Unload($"s{b}")); break;
                    // Forces an operation to its end in the middle of the others, or repeats
                    // Finish on one that is done already.
                    default: if (operations.Count > 0) operations[random.Next(operations.Count)].Finish(); break;
                }
                // Noted after each step, since a page that is unloaded later no longer appears
                // among the loaded ones but still has to be checked.
                pages.UnionWith(Asset.Loaded<Page>());
                if (random.Next(3) == 0) App.RunFrames(1);
                if (random.Next(20) == 0) App.RunUntil(() => random.Next(5) == 0);
            }
            // An operation whose bundle was unloaded must end too, with an error if need be, or
            // whoever waits for it would hang.
            Assert.True(App.RunUntil(() => operations.TrueForAll(static o => o.IsDone)), $"seed {seed}: a load doesn't end");
            App.RunFrames(1);
            Assert.Equal(begun, completed);
            Assert.All(operations.OfType<Operation<Asset>>(), static o => Assert.True(o.Result != null || o.Error != null));
            // Takes the place of the open scenes, so that their objects are gone before the
            // bundles are unloaded.
            Scene.Load("Scenes/Empty")!.Finish();
            // Takes the first one each time because the list shrinks. The limit of ten turns a
            // bundle that won't go into a failed check instead of an endless loop.
            for (int i = 0; i < 10 && Bundle.All.Count > 0; i++) Bundle.All[0].Unload(true);
            Assert.True(Bundle.All.Count == 0, $"seed {seed}: {Bundle.All.Count} left");
            Assert.All(pages, static p => Assert.True(p.Alive() ? p.ReleasedCount == 0 : p.ReleasedCount == 1));
            Assert.True(Errors.Count == 0, $"seed {seed}: {string.Join("\n", Errors.Take(3))}");
            operations.Clear();
            pages.Clear();
        }
    }
}
