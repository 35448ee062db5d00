/*
 * Tests a camera's arithmetic and the order in which cameras draw, with no GPU, for a screen of
 * 400 by 200. Eye makes the cameras, and the first tests turn points into screen places and back
 * and hold them against the frustum planes. The later ones count and list what Camera.Drawing
 * reports while frames run.
 */
using System.Numerics;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Engine.Tests;

public sealed class CameraTests() : EngineTest(new AppOptions { Mode = AppMode.Headless, Width = 400, Height = 200 }) {
    static Camera Eye(Action<Camera>? change = null) {
        var camera = new SceneObject("eye").Add<Camera>();
        // Turned about all three axes and away from the origin, so that a mixed-up axis or a
        // forgotten position shows in the results.
        camera.Transform.SetPose(new(1, 2, 3), Quaternion.Euler(10, 30, 5));
        change?.Invoke(camera);
        return camera;
    }

    public static TheoryData<string> Kinds => ["perspective", "orthographic", "part", "texture", "mirrored"];

    [Theory, MemberData(nameof(Kinds))]
    public void Points_come_back_from_the_screen(string kind) {
        var camera = Eye(c => {
            c.Orthographic = kind == "orthographic";
            if (kind == "part") c.Viewport = new(0.5f, 0.25f, 0.5f, 0.5f);
            if (kind == "texture") c.Target = new(64, 64);
            // Multiplying from the left flips x after the projection, so left and right change
            // places on the screen.
            if (kind == "mirrored") c.Projection = Matrix4.Pose(default, Quaternion.Identity, new(-1, 1, 1)) * c.Projection;
        });
        var point = camera.Transform.ToWorld(new(0.4f, -0.3f, 7));
        var screen = camera.WorldToScreen(point);
        // Z is the distance ahead of the camera, here the 7 of the local point, not a depth
        // between 0 and 1.
        Assert.Equal(7, screen.Z, 0.001f);
        Assert.True(Vector3.Distance(point, camera.ScreenToWorld(screen)) < 0.001f);
        Assert.True(Vector3.Distance(point, camera.ViewportToWorld(camera.WorldToViewport(point))) < 0.001f);
        var ray = camera.ScreenRay(new(screen.X, screen.Y));
        // The cross product with a direction of length 1 is the distance of the point from the
        // ray.
        Assert.True(Vector3.Cross(point - ray.Origin, ray.Direction).Length() < 0.001f);
        Assert.Equal(camera.Near, camera.WorldToScreen(ray.Origin).Z, 0.001f);
        // Half of 400 by 200, begun at 0.5 and 0.25, is the area from 200, 50 with a size of 200
        // by 100.
        var area = kind switch { "part" => new Rect(200, 50, 200, 100), "texture" => new(0, 0, 64, 64), _ => new(0, 0, 400, 200) };
        var middle = camera.WorldToScreen(camera.Transform.ToWorld(new(0, 0, 5)));
        Assert.True(Vector2.Distance(area.Centre, new(middle.X, middle.Y)) < 0.01f);
        Assert.True(camera.WorldToScreen(camera.Transform.ToWorld(new(0, 0, -5))).Z < 0);
    }

    [Fact]
    public void Planes_look_inwards_in_their_order() {
        var camera = Eye();
        var planes = new Vector4[6];
        camera.GetPlanes(planes);
        // A little outside of one side after another.
        var outside = new Vector3[] { new(-6, 0, 5), new(6, 0, 5), new(0, -3, 5), new(0, 3, 5), new(0, 0, 0.2f), new(0, 0, 1001) };
        for (int i = 0; i < 6; i++) {
            var p = new Vector4(camera.Transform.ToWorld(outside[i]), 1);
            // Point i must be behind plane i and no other, which fixes the order: left, right,
            // bottom, top, near, far.
            Assert.Equal([i], Enumerable.Range(0, 6).Where(k => Vector4.Dot(planes[k], p) < 0));
        }
        var oblique = camera.ObliqueProjection(new(0, 0, -1, -5));          // begins 5 metres ahead
        // The point at z -5 lies on the given plane. Its w is 5, so dividing by 5 gives -1, the
        // near end of the depth range.
        Assert.Equal(-1, (oblique * new Vector4(0, 0, -5, 1)).Z / 5, 0.001f);
    }

    [Fact]
    public void A_mirror_that_is_drawn_with_each_camera_is_not_drawn_within_itself() {
        Eye();
        var mirror = Eye(static c => (c.Enabled, c.Target) = (false, new(8, 8)));
        int drawn = 0;
        // The handler is also called for the mirror's own drawing and asks for it again there.
        // That inner call has to do nothing, or it would never end; so two frames count 2.
        Camera.Drawing += camera => { if (camera == mirror) drawn++; mirror.Render(); };
        App.RunFrames(2);
        Assert.Equal(2, drawn);
    }

    [Fact]
    public void Cameras_are_listed_in_drawing_order() {
        var window = Eye(c => c.Order = -5);
        var first = Eye(c => c.Target = new(8, 8));
        var top = Eye(c => (c.Order, c.SceneObject.Tag) = (3, "MainCamera"));
        var same = Eye(c => (c.Order, c.SceneObject.Tag) = (-5, "MainCamera"));
        // Cameras with a target come first despite their Order, the rest by Order, and equals by
        // age: window was made before same.
        Assert.Equal([first, window, same, top], Camera.All);
        Assert.Same(top, Camera.Main);
        top.Enabled = false;
        // Of the two tagged cameras the one with the higher Order was chosen; once it is off, the
        // other takes its place.
        Assert.Same(same, Camera.Main);
        var drawn = new List<Camera>();
        Camera.Drawing += drawn.Add;
        App.RunFrames(1);
        Assert.Equal([first, window, same], drawn);
    }
}
