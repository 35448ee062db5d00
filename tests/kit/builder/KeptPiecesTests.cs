/*
 * Builds a small town again and again in a temporary folder and compares the results by the
 * digests of their files. Put and PutTown write the content, and Build runs the whole content
 * build and gives back its messages and digests. Builds of one name share an output folder and a
 * cache, so a second "out" may reuse pieces, whereas "anew" starts with nothing and shows what a
 * full build gives. The order of edits and builds matters, since each build reads whatever was
 * written last.
 */
using Builder;
using Engine;

namespace Kit.Tests;

/// <summary>After a small change only what depends on it is made again, and all is as if everything was.</summary>
public sealed class KeptPiecesTests : IDisposable {
    /// <summary>
    /// Holds content, outputs, caches and the folder of the running app side by side, so deleting
    /// it clears up everything.
    /// </summary>
    readonly string folder = Directory.CreateTempSubdirectory("content").FullName;

    public KeptPiecesTests() => App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder + "/user", ShippedFolder = folder + "/out" });

    /// <summary>
    /// The app stops first, because the folders it was started with lie inside the one that is
    /// deleted.
    /// </summary>
    public void Dispose() {
        App.Stop();
        Directory.Delete(folder, true);
    }

    /// <summary>
    /// Makes missing folders and overwrites a file that is there, which is how a test changes
    /// content between two builds.
    /// </summary>
    void Put(string path, string text) {
        string full = Path.Combine(folder, "in", path);
        Directory.CreateDirectory(Path.GetDirectoryName(full)!);
        File.WriteAllText(full, text);
    }

    /// <summary>What was told, and each file that it gave.</summary>
    (List<string> Told, Dictionary<string, string> Files) Build(string name) {
        var told = new List<string>();
        string to = $"{folder}/{name}";
        // The cache is named after the output, so only a build of the same name finds kept pieces.
        // Any fault in the content fails the test here.
        Assert.Empty(new ContentBuild(folder + "/in", to, to + ".cache", "", told.Add).Run());
        // Keys are paths relative to the output, so builds into folders of different names can be
        // compared as they are.
        return (told, Directory.GetFiles(to, "*", SearchOption.AllDirectories).ToDictionary(file => Path.GetRelativePath(to, file), DigestOf));

        static string DigestOf(string file) => Convert.ToHexString(System.Security.Cryptography.SHA256.HashData(File.ReadAllBytes(file)));
    }

    /// <summary>
    /// Only the name and position of the last object vary. With two dollar signs a single brace is
    /// plain JSON, and only double braces insert a value.
    /// </summary>
    void PutTown(string crate) => Put("town.scene.json", $$"""
        { "objects": [ { "name": "Air", "components": [ { "type": "SceneEnvironment" } ] },
                       { "name": "House", "components": [ { "type": "MeshRenderer", "mesh": "house.mesh.json", "material": "wood.json" },
                                                          { "type": "MeshCollider", "mesh": "house.mesh.json" } ] },
                       { "name": "Lamp", "position": [3, 3, 3], "components": [ { "type": "Light", "kind": "Point", "range": 8 } ] },
                       { {{crate}}, "components": [ { "type": "MeshRenderer", "mesh": "crate.mesh.json", "material": "wood.json" },
                                                    { "type": "MeshCollider", "mesh": "crate.mesh.json" } ] } ] }
        """);

    [Fact]
    public void A_world_is_made_anew_only_round_what_has_moved_and_is_the_same_as_if_all_of_it_was() {
        // The second box is a floor whose top is at 0.1. The crate below has its underside at 0.6
        // - 0.5 = 0.1 and so rests on it.
        Put("house.mesh.json",
            """{ "light": 2, "shapes": [ { "shape": "Box", "size": [8, 5, 6], "position": [0, 2.5, 0] }, { "shape": "Box", "size": [60, 0.2, 60] } ] }""");
        Put("crate.mesh.json", """{ "shapes": [ { "shape": "Box", "size": [1, 1, 1], "position": [0, 0.6, 0] } ] }""");
        Put("wood.json", """{ "type": "Material", "shader": "Standard" }""");
        Put("town.light.json", """{ "picture": "shade.png", "level": "game/a/land.level.json" }""");
        Put("game/a/flat.ground.json", """{ "corner": [-64, -64], "size": 128, "lowest": -10, "highest": 90, "shore": [[-200, -50], [200, -50]] }""");
        // Ties ground, light, growth and walking to the town scene, so a moved crate can reach
        // much more than the scene's own output.
        Put("game/a/land.level.json", """
            { "ground": "game/a/flat.ground.json", "terrain": { "size": [128, 100, 128], "material": "wood.json", "layers": ["grass", "sand"] },
              "light": { "sun": [[4, -60], [50, 0], [10, 60]], "metres": 0.5, "sets": { "day": {} } },
              "growth": [ { "mesh": "crate.mesh.json", "materials": ["wood.json"], "on": ["grass"], "apart": 20, "solid": 1 } ],
              "walk": { "scenes": ["town.scene.json"], "from": [-60, -60], "to": [60, 60] } }
            """);
        Put("land.map.json", """
            { "level": "game/a/land.level.json", "scenes": ["town.scene.json"],
              "pictures": { "land_pathfind": { "at": [0, 0], "tall": 200, "size": [1024, 512] } } }
            """);
        PutTown("\"name\": \"Crate\", \"position\": [20, 0, 4]");
        var before = Build("out").Files;
        PutTown("\"name\": \"Crate\", \"position\": [7, 0, 5]");
        var after = Build("out").Files;
        // Without this the next check would prove little: a build that overlooked the move would
        // have to be told from one where the move changes nothing.
        Assert.NotEqual(before, after);
        // Has to run while the crate is still at its second place, as "anew" is built from the
        // current content.
        Assert.Equal(Build("anew").Files, after);
        // The first text again, letter by letter, so the pieces kept from the first build fit once
        // more.
        PutTown("\"name\": \"Crate\", \"position\": [20, 0, 4]");
        var (told, back) = Build("out");
        Assert.Equal(before, back);
        Assert.Contains(" 0 of ", told[^1]);            // taking it back makes nothing
        // Same place as before and only another name, so the scene differs while nothing that is
        // drawn has moved.
        PutTown("\"name\": \"Box\", \"position\": [20, 0, 4]");
        Assert.DoesNotContain(Build("out").Told, static t => t.Contains("land."));              // a name is on no map
    }
}
