/*
 * Tests command lists and the joining of draws by reading CommandList.Trace, a list of texts with
 * one line for each command that ran. The constructor switches the trace on, and Taken hands over
 * its lines and empties it, so each assertion sees just what ran since the last one. The first
 * test records and runs a list by hand, the second lets a camera draw cubes over several frames.
 */
using System.Numerics;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Engine.Tests;

/// <summary>Commands without a GPU: what runs, in which order, with which values.</summary>
public sealed class CommandTests : EngineTest {
    readonly Mesh cube;
    readonly Material red;

    public CommandTests() {
        cube = Asset.BuiltIn<Mesh>("Cube")!;
        red = new(Shader.Find("Unlit/Texture")) { Name = "Red" };
        red.SetColour("_Color", new Colour(1, 0, 0));
        // Comes last, so that the trace holds nothing from the setup.
        CommandList.Trace = [];
    }

    static string[] Taken() {
        // Copied before the clearing, which would otherwise empty the result too.
        var lines = CommandList.Trace!.ToArray();
        CommandList.Trace!.Clear();
        return lines;
    }

    [Fact]
    public void A_list_runs_once_in_order_with_the_values_of_the_moment() {
        var list = CommandList.Take("test");
        var values = new ShaderValues();
        var target = new RenderTexture(8, 8) { Name = "Target" };
        list.SetTarget(target);
        list.ClearTarget(Colour.Black);
        values.SetFloat("_Step", 1);
        list.Draw(cube, Matrix4.Identity, red, values: values);
        // The first draw must keep the 1 it was recorded with, so a list may not hold on to the
        // ShaderValues alone.
        values.SetFloat("_Step", 2);
        // The count of 3 decides, not the 5 matrices in the array.
        list.DrawMany(cube, new Matrix4[5], 3, red, values: values);
        list.Blit(null, target);
        Assert.Empty(Taken());
        list.Run();
        Assert.Equal([
            "SetTarget Target", "ClearTarget (0, 0, 0, 1) depth", "Draw Cube 0 Red/Forward _Color=(1, 0, 0, 1) _Step=1",
            "DrawMany 3 Cube 0 Red/Forward _Color=(1, 0, 0, 1) _Step=2", "Blit none Target"], Taken());
        // The first run has used up the commands, so this one adds nothing; the SetCamera recorded
        // next is dropped by Dispose without having run.
        list.Run();
        list.SetCamera(Matrix4.Identity, Matrix4.Identity);
        list.Dispose();
        Assert.Empty(Taken());
        Assert.Throws<ObjectDisposedException>(list.Run);
        // Now needs no Run: its command is in the trace at once.
        CommandList.Now.SetViewport(1, 2, 3, 4);
        Assert.Equal(["SetViewport 1 2 3 4"], Taken());
    }

    [Fact]
    public void Equal_neighbours_become_one_draw() {
        new SceneObject("eye").Add<Camera>();
        var renderers = Enumerable.Range(0, 6).Select(i => {
            var r = new SceneObject($"cube {i}").Add<MeshRenderer>();
            // The six stand side by side from x -3 to 2, all ahead of the camera until the last is
            // moved.
            r.Transform.Position = new(i - 3, 0, 8);
            (r.Mesh, r.Material) = (cube, red);
            return r;
        }).ToArray();
        renderers[5].Transform.Position = new(0, 0, -8);            // behind the camera
        string[] Draws() { App.RunFrames(1); return [.. Taken().Where(l => l.StartsWith("Draw"))]; }
        Assert.Equal(["Draw Cube 0 x 5 Red/Forward _Color=(1, 0, 0, 1)"], Draws());
        renderers[3].Values.SetColour("_Color", Colour.White);      // may differ within a draw
        Assert.Equal(["Draw Cube 0 x 5 Red/Forward _Color=(1, 0, 0, 1)"], Draws());
        // The third cube can no longer join its neighbours, and as the order is kept the five
        // split into 2, 1 and 2.
        renderers[2].Values.SetVector("_MainTex_ST", Vector4.One);  // may not
        Assert.Equal([
            "Draw Cube 0 x 2 Red/Forward _Color=(1, 0, 0, 1)",
            "Draw Cube 0 Red/Forward _Color=(1, 0, 0, 1) _MainTex_ST=(1, 1, 1, 1)",
            "Draw Cube 0 x 2 Red/Forward _Color=(1, 0, 0, 1)",
        ], Draws());
        renderers[2].Enabled = false;
        // Without the third cube and with no material on the second, the first, fourth and fifth
        // become neighbours and join again, although the fourth still has a colour of its own.
        renderers[1].Materials[0] = null;
        Assert.Equal(["Draw Cube 0 x 3 Red/Forward _Color=(1, 0, 0, 1)"], Draws());
    }
}
