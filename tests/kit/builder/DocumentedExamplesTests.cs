/*
 * Takes the example files out of README.md and the docs, writes them to a temporary content folder
 * and builds them there. One test checks the forms in docs/content.md; the other builds the
 * runnable examples, loads their scenes and plays them with simulated keys, where a logged message
 * of any kind but Info is a failure. The constructor starts a headless App for each test and
 * Dispose stops it. The patterns at the end decide what counts as an example, so a change in how
 * the pages are laid out has to be followed there.
 */
using System.Text.RegularExpressions;
using Builder;
using Client.Base;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Scenes;

namespace Kit.Tests;

/// <summary>Whoever copies an example from the documentation gets what it says.</summary>
public sealed partial class DocumentedExamplesTests : IDisposable {
    /// <summary>
    /// Four levels above the test binaries: from /x/a/b/c/d/ it would be /x. It depends on how deep
    /// the build output lies, and other test classes read it too.
    /// </summary>
    internal static readonly string Project = Path.GetFullPath(Path.Combine(AppContext.BaseDirectory, "../../../.."));

    // Of the game's own classes and effects.
    static readonly string[] NeedMore = [
        "mole.object.json", "wanted.object.json", "heard.object.json", "wish-lantern.object.json", "far-light.object.json"
    ];

    readonly string folder = Directory.CreateTempSubdirectory("examples").FullName;

    public DocumentedExamplesTests() {
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder + "/user", ShippedFolder = folder });
        SceneLayers.Register();
    }

    /// <summary>
    /// The app stops first, because its persistent folder lies inside the folder that is deleted.
    /// </summary>
    public void Dispose() {
        App.Stop();
        Directory.Delete(folder, true);
    }

    void Put(string path, string text) => Put(path, System.Text.Encoding.UTF8.GetBytes(text));

    /// <summary>
    /// Takes a path below the content root and makes the folders on the way. A later call with the
    /// same path replaces the file, which lets an example take the place of a shipped one.
    /// </summary>
    void Put(string path, byte[] data) {
        path = Path.Combine(folder, "in", path);
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        File.WriteAllBytes(path, data);
    }

    List<Fault> Check() => new ContentBuild(folder + "/in", folder + "/out", folder + "/cache", "", static _ => { }).Check();

    [Fact]
    public void Forms_of_content_files() {
        // Pictures and shipped files that the examples can refer to have to lie there before the
        // check, or the references would be reported instead of the forms.
        foreach (string picture in (string[])["wood.png", "leaf.png", "ui/plate.png", "ui/icons/bell.png"]) Put(picture, new Texture2D(16, 16).ToPng());
        foreach (string shipped in (string[])["showcase/ground-earth.png", "materials/sky.json", "materials/sky.glsl", "materials/painted.json"])
            Put(shipped, File.ReadAllBytes(Path.Combine(Project, "content", shipped)));
        string page = File.ReadAllText(Path.Combine(Project, "docs/content.md"));
        // A fence may hold several files: the first pattern takes the fences, the second splits
        // each at its comment lines that name a path. A fence without such a line adds nothing.
        var files = Block().Matches(page).SelectMany(static b => NamedFile().Matches(b.Groups[1].Value)).ToList();
        Assert.True(files.Count > 10);
        foreach (var file in files) Put(file.Groups[1].Value, file.Groups[2].Value);
        Assert.Empty(Check());
    }

    [Fact]
    public void Examples_that_run() {
        // The shipped content comes first so that examples can build on it. Scenes are left out,
        // and so are the files of NeedMore, which are compared by file name without their folder.
        foreach (string from in (string[])["town", "coast", "materials", "people", "sounds", "scripts"])
            foreach (string file in Directory.GetFiles(Path.Combine(Project, "content", from), "*", SearchOption.AllDirectories))
                if (!file.EndsWith(".scene.json") && !NeedMore.Contains(Path.GetFileName(file)))
                    Put(Path.GetRelativePath(Path.Combine(Project, "content"), file), File.ReadAllBytes(file));
        Put("ui/things.txt", File.ReadAllBytes(Path.Combine(Project, "content/ui/things.txt")));
        var files = ReadmeFile().Matches(File.ReadAllText(Path.Combine(Project, "README.md")));
        // The order in the README matters as well as the number: the first file has to be the
        // scene that is reused below as a pattern.
        Assert.Equal(4, files.Count);
        foreach (Match file in files) Put(file.Groups[1].Value, file.Groups[2].Value);
        Put("showcase/meadow.json", File.ReadAllBytes(Path.Combine(Project, "content/showcase/meadow.json")));
        // Each script of the other pages is to be the module of this scene.
        string scene = files[0].Groups[2].Value;
        var modules = new List<string>();
        string[] pages = ["making.md", "servers.md"];
        foreach (Match block in pages.SelectMany(static page => AnyBlock().Matches(File.ReadAllText(Path.Combine(Project, "docs", page)))))
            foreach (Match file in NamedFile().Matches(block.Groups[1].Value)) {
                // Written before the name is looked at, so files that are never played are still
                // built and checked.
                Put(file.Groups[1].Value, file.Groups[2].Value);
                string name = Path.GetFileName(file.Groups[1].Value).Split('.')[0];
                if (name is "meet" or "bells") continue;        // want a town with somebody in it: NeighbourTests has that
                // A script has no scene of its own on the page, so it gets the README's with the
                // module exchanged: door.lua would give making/door.scene.json, which runs
                // "making.door". Files that are neither scripts nor scenes are built but not
                // loaded.
                if (file.Groups[1].Value.EndsWith(".lua")) Put($"making/{name}.scene.json", scene.Replace("showcase.first", "making." + name));
                else if (!file.Groups[1].Value.EndsWith(".scene.json")) continue;
                modules.Add(name);
            }
        Assert.True(modules.Count > 5);
        string ContentText(string path) => File.ReadAllText(Path.Combine(Project, "content", path + ".txt"));
        string person = Person().Match(File.ReadAllText(Path.Combine(Project, "docs/making.md"))).Groups[1].Value;
        // The person from the page is added below the town's own text, so it is read in the
        // surroundings in which a reader would put it.
        Assert.Empty(new TextTable($"{ContentText("people/town")}\n{person}", ContentText).Faults);
        var build = new ContentBuild(folder + "/in", folder + "/out", folder + "/cache", "", static _ => { });
        Assert.Empty(build.Run());
        Assert.Empty(build.Notes);

        // Opened at once by ToList and kept until the end, since the scenes below load out of
        // these bundles.
        var bundles = Directory.GetFiles(folder + "/out", "*.bundle").Select(static f => Bundle.Open(f)!).ToList();
        var faults = new List<string>();
        // Listening starts before the first scene loads, so that messages from loading count too.
        Log.Written += Note;
        Scene.Load("showcase/first")!.Finish();
        App.RunFrames(3);
        var before = Scene.FindObject("Sails")!.Transform.EulerAngles;
        App.RunFrames(30);
        // Sails that have turned after 30 frames show that the scene's script really runs, which a
        // quiet log alone would not.
        Assert.NotEqual(before, Scene.FindObject("Sails")!.Transform.EulerAngles);
        foreach (string module in modules) {
            Scene.Load("making/" + module)!.Finish();
            App.RunFrames(5);
            // Each key is held for two frames and then left alone for two, so that a script sees
            // the press and the release in frames of their own.
            foreach (var key in (Key[])[Key.E, Key.T, Key.E, Key.N, Key.L, Key.C, Key.H]) {
                SimulatedInput.Press(key);
                App.RunFrames(2);
                SimulatedInput.Release(key);
                App.RunFrames(2);
            }
            // Names the module ahead of the messages. The list is never emptied, so whatever the
            // README's scene logged fails here with the first module.
            if (faults.Count > 0) faults.Insert(0, module + ":");
            Assert.Empty(faults);
        }
        Log.Written -= Note;
        foreach (var bundle in bundles) bundle.Unload(true);

        void Note(string text, string stack, LogKind kind) { if (kind != LogKind.Info) faults.Add(text + stack); }
    }

    [GeneratedRegex("```(?:json|glsl)\n(.*?)```", RegexOptions.Singleline)]
    private static partial Regex Block();

    [GeneratedRegex("```(?:json|lua|text)\n(.*?)```", RegexOptions.Singleline)]
    private static partial Regex AnyBlock();

    /// <summary>
    /// The person is the first text fence that opens with a word, spaces and a digit, as "anna 3"
    /// would.
    /// </summary>
    [GeneratedRegex("```text\n(\\w+ +\\d.*?)```", RegexOptions.Singleline)]
    private static partial Regex Person();

    // "// door.mesh.json: what it shows", which readers copy with the rest of the file.
    [GeneratedRegex(@"^(?=(?://|--|#) ([\w/.]+\.[\w]+))([^\n]*\n.*?)(?=^(?://|--|#) [\w/.]+\.[\w]+|\z)", RegexOptions.Singleline | RegexOptions.Multiline)]
    private static partial Regex NamedFile();

    [GeneratedRegex(@"`content/([\w/.-]+)`:\n\n```\w+\n(.*?)```", RegexOptions.Singleline)]
    private static partial Regex ReadmeFile();
}
