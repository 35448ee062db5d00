/*
 * Takes a figure written as JSON through a whole content build and a bundle, and checks that it
 * moves as its curves say. Put writes into the one content folder "hero", and Build compiles it
 * and returns the faults instead of throwing them. The app runs headless with the build's output
 * as its shipped folder, so frames can be run and the skinned mesh baked without a screen. The
 * second test breaks the content on purpose and looks at the file and line of each fault.
 */
using System.Numerics;
using Builder;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Motion;
using Engine.Scenes;

namespace Kit.Tests;

/// <summary>A figure that was written as text walks after it went through bundles.</summary>
public sealed class MotionBuildTests : IDisposable {
    readonly string folder = Directory.CreateTempSubdirectory("motion").FullName;

    public MotionBuildTests() {
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder + "/user", ShippedFolder = folder + "/out" });
        Directory.CreateDirectory(folder + "/in/hero");
    }

    public void Dispose() {
        App.Stop();
        Directory.Delete(folder, true);
    }

    void Put(string file, string text) => File.WriteAllText($"{folder}/in/hero/{file}", text);
    /// <summary>
    /// Output and cache stay the same from call to call, so a later build in a test finds what the
    /// earlier one left.
    /// </summary>
    List<Fault> Build() => new ContentBuild(folder + "/in", folder + "/out", folder + "/cache", "", _ => { }).Run();

    [Fact]
    public void A_figure_walks() {
        // Each key is a time and three values. Halfway the hips are highest, at 0.95, and the leg
        // is turned by -30 degrees.
        Put("walk.motion.json", """
            { "duration": 1, "loops": true,
              "curves": {
                "Hips":       { "position": [[0, 0, 0.9, 0], [0.5, 0, 0.95, 0], [1, 0, 0.9, 0]] },
                "Hips/Leg L": { "rotation": [[0, 30, 0, 0], [0.5, -30, 0, 0], [1, 30, 0, 0]] } } }
            """);
        Put("states.json", """{ "type": "MotionController", "states": [ { "name": "Walk", "clip": "hero/walk.motion.json" } ] }""");
        // Bones are placed in the space of the mesh, but the objects below relative to their
        // parents: the leg at 0.85 here is -0.05 below hips at 0.9 there. If the two disagree, the
        // skin is bent even at rest.
        Put("body.mesh.json", """
            { "skin": { "bones": [ { "name": "Hips", "position": [0, 0.9, 0] }, { "name": "Leg L", "position": [-0.1, 0.85, 0] } ] },
              "shapes": [ { "shape": "Box", "size": [0.4, 0.2, 0.2], "position": [0, 0.95, 0], "bone": "Hips" },
                          { "shape": "Box", "size": [0.15, 0.8, 0.15], "position": [-0.1, 0.42, 0], "bone": "Leg L" } ] }
            """);
        Put("hero.object.json", """
            { "components": [ { "type": "Animator", "controller": "hero/states.json" } ],
              "children": [
                { "name": "Body", "components": [ { "type": "SkinnedRenderer", "mesh": "hero/body.mesh.json" } ] },
                { "name": "Hips", "position": [0, 0.9, 0], "children": [ { "name": "Leg L", "position": [-0.1, -0.05, 0] } ] } ] }
            """);
        Assert.Empty(Build());
        var hero = Bundle.Open(folder + "/out/hero.bundle")!.Load<ObjectTemplate>("hero/hero")!.Instantiate();
        // Brings the clip of one second to its middle key, which the values below expect.
        App.RunFrames(30);
        Assert.Equal(0.95f, hero.Transform.Find("Hips")!.LocalPosition.Y, 0.001f);
        // Angles are told from 0 to 360, so -30 reads as 330.
        Assert.Equal(330, hero.Transform.Find("Hips/Leg L")!.LocalEulerAngles.X, 0.1f);
        var baked = new Mesh();
        hero.GetBelow<SkinnedRenderer>()!.Bake(baked);
        // The top of the hip box is at 0.95 + 0.1 = 1.05 at rest, and the hips have risen by 0.05.
        Assert.Equal(1.1f, baked.Bounds.Max.Y, 0.001f);
        // The foot is 0.83 below its joint, so it swings about 0.83 * 0.5 = 0.42 forward, and the
        // thickness of the leg adds some 0.06. The tolerance covers that rough sum.
        Assert.Equal(0.9f * MathF.Sin(MathF.PI / 6), baked.Positions.Max(static p => p.Z), 0.12f);      // the foot is in front
    }

    [Fact]
    public void Faults_name_the_place() {
        Put("a.motion.json", "{ \"duration\": 1, \"curves\": {\n \"Hips\": { \"position\": [[0, 1, 2]] } } }");
        // The clip names the controller itself, which is no motion. This fault is told only once
        // the motion file is right, so the first build gives one fault and not two.
        Put("b.json", "{ \"type\": \"MotionController\", \"states\": [ { \"name\": \"Walk\",\n\n \"clip\": \"hero/b.json\" } ] }");
        Assert.Equal([("hero/a.motion.json", 2)], Build().Select(static f => (f.File, f.Line)));
        Put("a.motion.json", "{ \"duration\": 1, \"curves\": { } }");
        Assert.Equal([("hero/b.json", 3)], Build().Select(static f => (f.File, f.Line)));
    }
}
