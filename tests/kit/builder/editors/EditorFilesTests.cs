/*
 * Checks the Lua annotations and JSON schemas written for editors against the real scripts and
 * content of the project. Each test starts the engine headless on a temporary folder, has
 * ScriptAnnotations or ContentSchemas write there, and reads the result back as text. The
 * generated expressions at the end pick class, field and function names out of the annotations,
 * uses of members out of scripts, and type names out of content. Where schemas are written,
 * ProgramTypes.Load has to run first, since they draw on the classes it makes known.
 */
using System.Text.Json;
using System.Text.Json.Nodes;
using System.Text.RegularExpressions;
using Builder;
using Client.Game;
using Client.Scripts;
using Engine;
using Json.Schema;

namespace Kit.Tests;

/// <summary>What editors are told about scripts and content files is what the program and the builder take.</summary>
public sealed partial class EditorFilesTests : IDisposable {
    /// <summary>
    /// Content files may hold comments and trailing commas, which JsonNode.Parse refuses unless it
    /// is given these options.
    /// </summary>
    static readonly JsonDocumentOptions lenient = new() { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true };

    /// <summary>
    /// xUnit makes a new instance for each test, so the "*.lua" files found here are only those
    /// that the same test has written.
    /// </summary>
    readonly string folder = Directory.CreateTempSubdirectory("editors").FullName;

    public EditorFilesTests() => App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder + "/user", ShippedFolder = folder });

    public void Dispose() {
        App.Stop();
        Directory.Delete(folder, true);
    }

    [Fact]
    public void Scripts_are_annotated_with_what_they_can_call() {
        // This test compares summaries too, so the engine's sources are given; the next one looks
        // at names only and gives none.
        ScriptAnnotations.Write(typeof(GameMain).Assembly.Location, folder, new CodeSummaries([Path.Combine(DocumentedExamplesTests.Project, "engine")]));
        string scenes = File.ReadAllText(folder + "/Engine.Scenes.lua");
        Assert.Contains("---@field right Vector3 Its X axis in the world.", scenes);
        // The lines are compared as one string, so their order and their plain "\n" ends count as
        // well.
        Assert.Contains("---@generic T\n---@param type T\n---@return T\nfunction SceneObject:add(type) end", scenes);
        using var env = new LuaEnv();                   // an editor passes over a file that it can't read
        foreach (string file in Directory.GetFiles(folder, "*.lua")) {
            // In Lua, load compiles without running and returns nil and a message on a syntax
            // error. The chunk returns that message, so null means that the file could be read.
            // The long bracket with two equals signs lets the text hold quotes and "]]" unescaped.
            string code = "local made, fault = load(...) return fault".Replace("...", $"[==[{File.ReadAllText(file)}]==]");
            Assert.Null(env.DoString(code, "test")[0]);
        }
    }

    /// <summary>A member that has gone is nothing to a script, which then goes on without it and tells nobody.</summary>
    [Fact]
    public void Scripts_ask_classes_of_the_engine_only_for_what_they_have() {
        ScriptAnnotations.Write(typeof(GameMain).Assembly.Location, folder, new CodeSummaries([]));
        // known holds names such as "Screen.width", classes the class names alone, and current the
        // class to which the field lines that follow belong. The lines must therefore be read in
        // the order of the file.
        var (known, classes, current) = (new HashSet<string>(), new HashSet<string>(), "");
        foreach (string line in Directory.GetFiles(folder, "Engine*.lua").SelectMany(File.ReadLines)) {
            if (Annotation().Match(line) is not { Success: true } found) continue;
            if (found.Groups["class"] is { Success: true, Value: var name }) classes.Add(current = name);
            else if (found.Groups["field"] is { Success: true, Value: var field }) known.Add($"{current}.{field}");
            else known.Add(found.Groups["function"].Value.Replace(':', '.'));
        }
        // Guards the test itself: if the expression matched nothing, classes would be empty and
        // the search below would find no fault in any script.
        Assert.Contains("Screen.width", known);
        // For "Screen.width" group 1 is "Screen" and the whole match is looked up in known. Names
        // whose class is not in the annotations, such as a script's own tables, are passed over.
        // Comments and strings are removed first, so that prose doesn't count as a use.
        var asked = from file in Directory.GetFiles(Path.Combine(DocumentedExamplesTests.Project, "content/scripts"), "*.lua", SearchOption.AllDirectories)
                    from member in Member().Matches(NoCode().Replace(File.ReadAllText(file), ""))
                    where classes.Contains(member.Groups[1].Value) && !known.Contains(member.Value)
                    select $"{Path.GetFileName(file)}: {member.Value}";
        Assert.Empty(asked);
    }

    /// <summary>An editor shows a summary alone: "The same without a wait" then says nothing. It may name what it is the same as.</summary>
    [Fact]
    public void Summaries_stand_by_themselves() {
        ProgramTypes.Load(typeof(GameMain).Assembly.Location);
        var summaries = new CodeSummaries(from part in (string[])["engine", "src"] select Path.Combine(DocumentedExamplesTests.Project, part));
        ScriptAnnotations.Write(typeof(GameMain).Assembly.Location, folder, summaries);
        ContentSchemas.Write(folder, summaries);
        var shown = Directory.GetFiles(folder, "*.lua").Append(folder + "/content.json").SelectMany(File.ReadLines);
        Assert.Empty(shown.Where(static line => Leaning().IsMatch(line)));
    }

    [Fact]
    public void Schemas_take_the_content_and_mark_mistakes() {
        // As the builder does: the classes of all areas are known before the first one is listed.
        ProgramTypes.Load(typeof(GameMain).Assembly.Location);
        ContentSchemas.Write(folder, new CodeSummaries([]));
        var definitions = JsonNode.Parse(File.ReadAllText(folder + "/content.json"))!["definitions"]!;
        var schemas = new Dictionary<string, JsonSchema>();
        // Each kind gets a schema that points to its own definition and carries all definitions,
        // as these may refer to each other. They are cloned because a JsonNode can have only one
        // parent; adding the same node a second time would throw.
        foreach (string kind in ContentSchemas.Kinds.Where(static k => k != "asset")) {
            var schema = new JsonObject {
                ["$schema"] = "http://json-schema.org/draft-07/schema#",
                ["allOf"] = new JsonArray(new JsonObject { ["$ref"] = $"#/definitions/{kind}" }),
                ["definitions"] = definitions.DeepClone()
            };
            schemas[kind] = JsonSchema.FromText(schema.ToJsonString());
        }
        string settings = File.ReadAllText(Path.Combine(DocumentedExamplesTests.Project, ".vscode/settings.json"));
        // Here "asset" counts too: each kind needs a definition and a mention in the editor's
        // settings, for example "/scene.schema.json".
        Assert.Empty(ContentSchemas.Kinds.Where(kind => definitions[kind] == null || !settings.Contains($"/{kind}.schema.json")));
        int checkedFiles = 0;
        // Some scenes name classes of the program itself, which isn't loaded here.
        static bool IsKnown(string text) => Type().Matches(text).All(static t => StoredType.Find(t.Groups[1].Value) != null);
        bool Takes(string kind, string text) => schemas[kind].Evaluate(JsonNode.Parse(text, null, lenient)).IsValid;

        // The path is split at its dots and only the last two pieces matter: "harbour.scene.json"
        // gives the kind "scene", and dots in folder names do no harm. The text is read only once
        // the kind is known to have a schema.
        foreach (string file in Directory.GetFiles(Path.Combine(DocumentedExamplesTests.Project, "content"), "*.json", SearchOption.AllDirectories))
            if (file.Split('.') is [.., var kind, "json"] && schemas.ContainsKey(kind) && File.ReadAllText(file) is var text && IsKnown(text)) {
                Assert.True(Takes(kind, text), file);
                checkedFiles++;
            }
        // Without a lower bound the test would also pass if the folder were wrong or IsKnown
        // turned nearly all files away.
        Assert.True(checkedFiles > 50);
        // The other direction: a misspelt type or property, a value outside its choices or a
        // position of two numbers must be refused. The sample is the message, so a failure shows
        // which one got through.
        foreach (var (kind, wrong) in ((string, string)[])[
            ("scene", """{ "objects": [ { "components": [ { "type": "Camra" } ] } ] }"""),
            ("scene", """{ "objects": [ { "components": [ { "type": "Camera", "fieldOfVeiw": 50 } ] } ] }"""),
            ("object", """{ "components": [ { "type": "Light", "kind": "Pointy" } ] }"""),
            ("object", """{ "position": [1, 2] }"""),
            ("mesh", """{ "shapes": [ { "shape": "Ball" } ] }"""),
            ("sound", """{ "layers": [ { "wave": "Saw", "loud": 1 } ] }"""),
            ("bank", """{ "events": { "Play_It": [ { "play": { "fiel": "a.ogg" } } ] } }"""),
            ("motion", """{ "duration": 1, "curves": { "": { "rotation": [[0, 1, 2]] } } }"""),
            ("states", """{ "Idle": { "clips": "a.motion.json" } }"""),
            ("ground", """{ "corner": [0, 0], "size": 64, "lowest": 0, "highest": 9, "shore": [[0, 0], [9, 0]], "hills": [ { "at": [0, 0], "size": [9, 9], "hight": 3 } ] }"""),
            ("level", """{ "growth": [ { "mesh": "a.mesh.json", "materials": [], "apart": 3, "on": ["gras"] } ] }""")]) Assert.False(Takes(kind, wrong), wrong);
    }

    /// <summary>
    /// Finds "The same." and "The same without", but not "The same as", because "as" is not among
    /// the words. The capital limits it to the beginning of a sentence.
    /// </summary>
    [GeneratedRegex(@"\bThe same(?:[,.:;]| (?:by|for|from|in|into|of|on|out|with|without)\b)")]
    private static partial Regex Leaning();

    /// <summary>
    /// Two alternatives share the group "function": "function SceneObject:add" and a line like
    /// "Name.member =". The reader turns the colon into a dot, so both end up in one form.
    /// </summary>
    [GeneratedRegex(@"^---@class (?<class>\w+)|^---@field (?<field>\w+)|^function (?<function>[\w.:]+)|^(?<function>\w+\.\w+) =")]
    private static partial Regex Annotation();

    /// <summary>
    /// The match that begins further left wins, so two dashes inside a string go with the string,
    /// and a quote after two dashes goes with the comment.
    /// </summary>
    [GeneratedRegex(@"--.*|""(\\.|[^""\\\n])*""")]
    private static partial Regex NoCode();

    /// <summary>
    /// The lookbehind rejects a name that follows a dot, a colon or a letter, so "a.Screen.width"
    /// is no use of Screen. The member has to begin with a small letter.
    /// </summary>
    [GeneratedRegex(@"(?<![\w.:])([A-Z]\w*)\.[a-z]\w*")]
    private static partial Regex Member();

    [GeneratedRegex("\"type\": \"(\\w+)\"")]
    private static partial Regex Type();
}
