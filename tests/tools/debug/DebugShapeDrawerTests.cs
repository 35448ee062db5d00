/*
 * Draws debug shapes in a small off-screen app and checks the corners they turn into, then one
 * rendered pixel. UT_DebugShapeDrawer keeps the shapes, and the draw action of
 * URP_DebugShapeDrawer turns them into the list that Corners counts.
 */
using System.Numerics;
using Client.Stage;
using Client.Tools;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;

namespace Client.Tests;

public sealed class DebugShapeDrawerTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 64, Height = 64 }) {
    [Fact]
    public void Shapes_become_ribbons_and_faces_that_stay_until_they_are_cleared() {
        // With no camera set and none in the scene, drawing logs an error that names the tag it
        // looked for.
        UT_DebugShapeDrawer.m_kCamera = null;
        UT_DebugShapeDrawer.DrawLine(default, Vector3.One, Colour.White);
        Assert.Contains("MainCamera", TakeError());

        UT_DebugShapeDrawer.m_kCamera = new SceneObject().Add<Camera>();
        var feature = new URP_DebugShapeDrawer();
        RenderPipeline.Current.Paths[0].Features.Add(feature);
        try {
            UT_DebugShapeDrawer.DrawPolygon(default, 1, 1, Colour.White, filled: true);
            Assert.Equal(3 * 3, Corners());
            // The polygon's nine corners are still there. The sector adds five ribbons of four
            // corners, three along the arc and two for its sides: 29 in all.
            UT_DebugShapeDrawer.DrawSector(default, 1, -30, 30, 3, Colour.White);
            Assert.Equal(9 + 5 * 4, Corners());
            UT_DebugShapeDrawer.ClearAll();
            UT_DebugShapeDrawer.DrawRect(default, new(2, 4), Colour.White, filled: true);
            // Called for its effect: the list is filled only when the draw action runs.
            Corners();
            Assert.Equal([new(-1, 0, -2), new(-1, 0, 2), new(1, 0, 2), new(1, 0, -2)], UT_DebugShapeDrawer.Corners);
            UT_DebugShapeDrawer.ClearAll();
            Assert.Equal(0, Corners());
            UT_DebugShapeDrawer.m_kCamera.Target = new(8, 8);
            SceneEnvironment.Current.Sky = new(Shader.Find("Skybox/Panoramic"));
            // The line is nine units wide and crosses the view, so it covers the middle of the 8
            // by 8 target.
            UT_DebugShapeDrawer.DrawLine(new(-9, 0, 5), new(9, 0, 5), new(1, 0, 0), 9);
            UT_DebugShapeDrawer.m_kCamera.Render();
            Assert.Equal(new(1, 0, 0), Texture2D.CopyOf(UT_DebugShapeDrawer.m_kCamera.Target).GetPixel(4, 4));      // before the sky
        } finally { RenderPipeline.Current.Paths[0].Features.Remove(feature); }
    }

    static int Corners() {
        using var commands = CommandList.Take();
        URP_DebugShapeDrawer.m_kDrawAction!(commands);
        return UT_DebugShapeDrawer.Corners.Count;
    }
}
