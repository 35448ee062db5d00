/*
 * Checks a clothing part description by running the content builder's check over a small input
 * folder. The constructor starts a headless app, registers the layers, and lays out copied shaders
 * and a two-bone skeleton; the theory then writes one hat beside them and compares the faults.
 * xUnit makes a new instance for each case, so each has its own folder, which Dispose deletes
 * after the app has stopped.
 */
using Builder;
using Client.Base;
using Engine;

namespace Kit.Tests;

/// <summary>Clothes that are written wrong are told where they are wrong.</summary>
public sealed class PartTests : IDisposable {
    readonly string folder = Directory.CreateTempSubdirectory("parts").FullName;

    public PartTests() {
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder + "/user", ShippedFolder = folder });
        SceneLayers.Register();
        Directory.CreateDirectory(folder + "/in/materials");
        foreach (var file in (string[])["character.glsl", "bones.glsl", "lean.glsl"])
            File.Copy(Path.Combine(DocumentedExamplesTests.Project, "content/materials", file), folder + "/in/materials/" + file);
        // The skeleton knows Head and DBack but not the hat's own words, so a bone fault depends
        // on these two names.
        File.WriteAllText(folder + "/in/bones.json", """{ "children": [ { "name": "Head" }, { "name": "DBack" } ] }""");
    }

    public void Dispose() {
        App.Stop();
        Directory.Delete(folder, true);
    }

    [Theory]
    [InlineData("\"colour\": \"cloth 0.9\", \"bone\": \"Head\", \"both\": true", null)]
    [InlineData("\"colour\": \"clot\"", "expected a colour, or one of cloth")]
    [InlineData("\"colour\": \"#FFF\", \"bone\": \"DBack\"", "there is no bone \"DBack\"")]
    [InlineData("\"sides\": 2000", "expected 3 to 256 sides")]
    public void A_shape(string says, string? fault) {
        File.WriteAllText(folder + "/in/hat.part.json", $$"""
            // A hat.
            { "part": "HeadAccs", "bones": "bones.json", "colours": { "red": { "cloth": "#F00" } },
              "shapes": [
                { "shape": "Sphere" },
                { "shape": "Box", "position": [1, 0, 0], {{says}} } ] }
            """);
        var faults = new ContentBuild(folder + "/in", folder + "/out", folder + "/cache", "", static _ => { }).Check();
        // Single fails on no fault and on several, so faults[0] exists when the message is made.
        if (fault == null) Assert.Empty(faults);
        else Assert.True(Assert.Single(faults) is { File: "hat.part.json", Line: 5 } told && told.Text.Contains(fault), faults[0].ToString());
    }
}
