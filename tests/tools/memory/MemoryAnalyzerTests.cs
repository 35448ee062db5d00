/*
 * Checks the memory analyzer from its parts to its reports: ObjectTraverser turns objects into a
 * tree of nodes, SizeCalculator gives sizes by kind, and UT_MemoryAnalyzer writes XML files. The
 * nested classes are what is walked over: a shelf that can own itself, an object that can't be
 * hashed, and objects that share one hash. Failures are expected in the log instead of as
 * exceptions, and TakeError fetches them from there.
 */
using System.Xml.Linq;
using Engine;
using Engine.Scenes;
using Engine.Tests;
using MemoryAnalyzer;

namespace Client.Tests;

public sealed class MemoryAnalyzerTests : EngineTest {
    sealed class Shelf {
        public Shelf? Owner;
        public object? Thing { get; set; }
        public SceneObject? Gone;
    }

    sealed class Stubborn { public override int GetHashCode() => throw new InvalidOperationException("no"); }

    /// <summary>
    /// Equals isn't overridden, so two of these stay different in spite of their hash.
    /// </summary>
    sealed class Alike { public override int GetHashCode() => 7; }

    /// <summary>
    /// Single also fails when two children have the same name.
    /// </summary>
    static ObjectNode Child(ObjectNode node, string name) => node.Children.Single(child => child.Name == name);

    [Fact]
    public void A_walk_notes_what_an_object_reaches_once() {
        var shelf = new Shelf { Thing = new Dictionary<string, object> { ["a"] = new int[2, 3], ["b"] = new[] { 7, 7 } }, Gone = new("gone") };
        shelf.Owner = shelf;
        shelf.Gone.DestroyNow();
        var root = new ObjectTraverser().Traverse(shelf);
        // The shelf is its own owner: the second meeting is noted without children, else the walk
        // would never end.
        Assert.Equal((true, NodeType.Field, 0), (Child(root, "Owner").IsCircularRef, Child(root, "Owner").Type, Child(root, "Owner").Children.Count));
        Assert.Equal(("null", typeof(SceneObject).FullName), (Child(root, "Gone").Value, Child(root, "Gone").TypeName));
        var entries = Child(root, "Thing").Children;
        Assert.Equal(["[a]", "[b]"], entries.Select(static entry => entry.Name!));
        Assert.Equal(["[0,0]", "[0,1]", "[0,2]", "[1,0]", "[1,1]", "[1,2]"], Child(entries[0], "Value").Children.Select(static item => item.Name!));
        // Numbers are matched by value: the second 7 counts as seen already.
        Assert.Equal([false, true], Child(entries[1], "Value").Children.Select(static item => item.IsCircularRef));
        var alike = new Alike();
        // The second has the same hash as the first and is new all the same; the third is the
        // first again.
        Assert.Equal([false, false, true],
            new ObjectTraverser().Traverse(new[] { alike, new Alike(), alike }).Children.Select(static item => item.IsCircularRef));
    }

    [Fact]
    public void Sizes_follow_the_kind_of_object() {
        object?[] things = ["0123456789", new int[100], new List<string>(16), Enumerable.Range(0, 10).ToDictionary(static i => i), "", null];
        // Ten letters take 20 + 10 * 2 = 40 and none take 20; the numbers take 24 + 100 * 4 = 424.
        // The list is empty, but its room for 16 references counts: 24 + 16 * 8 = 152.
        Assert.Equal([40, 424, 152, 408, 20, 0], things.Select(static o => SizeCalculator.Calculate(o, o?.GetType())));
    }

    [Fact]
    public void One_object_that_fails_costs_itself_alone() {
        var root = new ObjectTraverser().Traverse(new object[] { new Stubborn(), "after" });
        Assert.Equal(["[Error: InvalidOperationException]", "after"], root.Children.Select(static child => child.Value!));
        Assert.Contains("no", TakeError());
    }

    [Fact]
    public void Reports_open_in_a_viewer_whatever_the_memory_holds() {
        string path = Path.Combine(TemporaryFolder, "deep", "report.xml");
        object nested = "end\x01\ud800 <&\"";
        for (int i = 0; i < 1200; i++) nested = new[] { nested };
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        // The file is there before, with the usual rights. Merely writing over it would keep them,
        // and the check of the mode would fail.
        File.WriteAllText(path, "an older one that everybody may read");
        UT_MemoryAnalyzer.Analyze(nested, path);
        if (!OperatingSystem.IsWindows()) Assert.Equal(UnixFileMode.UserRead | UnixFileMode.UserWrite, File.GetUnixFileMode(path));
        var report = XDocument.Load(path);
        Assert.Equal("MemoryAnalysis", report.Root!.Name);
        Assert.Contains("[Max Depth Reached]", report.Descendants().Attributes("engineName").Select(static name => name.Value));

        Assert.True(UT_MemoryAnalyzer.AnalyzeFullHeap(path, "no module is called so"));
        Assert.Equal(("FullHeapAnalysis", "0"), (XDocument.Load(path).Root!.Name.LocalName, XDocument.Load(path).Root!.Attribute("staticRootCount")!.Value));
        if (!OperatingSystem.IsWindows()) Assert.Equal(UnixFileMode.UserRead | UnixFileMode.UserWrite, File.GetUnixFileMode(path));

        var summary = UT_MemoryAnalyzer.AnalyzeInstances(["short", null, "a <longer> one"], path)!;
        // The null is counted as an instance but gets no entry.
        Assert.Equal((3, 2), (summary.InstanceCount, summary.Instances.Count));
        // The larger text comes first, and the names keep the places in the list that was given.
        Assert.Equal(["[2]", "[0]"], XDocument.Load(path).Root!.Elements().Select(static one => one.Attribute("name")!.Value));

        Assert.False(UT_MemoryAnalyzer.AnalyzeFullHeap(Path.Combine(path, "a file is no folder.xml"), "nothing"));
        Assert.Contains("全量堆分析失败", TakeError());
    }
}
