/*
 * Tests that hills hide a box only if it really cannot be seen, and that they hide enough to be
 * worth asking. A made-up landscape is given to Hills, a camera looks at it from four places, and
 * random boxes are put to the horizon found for each. The answer is checked against a slow search
 * along the lines from the eye to the corners of the box. The hills must have been shown lately,
 * and the eye must be above the ground, for a horizon to exist; the end of the test checks both.
 */
using System.Numerics;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Engine.Tests;

public sealed class HorizonTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 64, Height = 32 }) {
    const int Side = 64;
    const float Cell = 8;
    static readonly Vector3 corner = new(-100, 5, -200);

    // Two rows of hills with a pass between them, and a plain before, between and behind them.
    static float HeightAt(int x, int z) => corner.Y + (z is 20 or 21 && x is < 30 or > 34 ? 40 + x % 7 : z is 45 && x < 50 ? 70 : 0);

    static float HeightAt(Vector3 place) {
        int x = (int)MathF.Floor((place.X - corner.X) / Cell), z = (int)MathF.Floor((place.Z - corner.Z) / Cell);
        // Outside the grid the ground is endlessly low, so it hides nothing. Floor matters here: a
        // plain cast would turn -0.5 into cell 0 and stretch the hills over the edge.
        return x is < 0 or >= Side || z is < 0 or >= Side ? float.MinValue : HeightAt(x, z);
    }

    /// <summary>Nothing that any look from the eye could reach is left out, and most of what none can reach is.</summary>
    [Fact]
    public void Hills_hide_only_what_lies_wholly_behind_them() {
        // A fixed seed, so a failing box comes again in the next run.
        var random = new RandomSource(7);
        var camera = new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>();
        // Hills wants heights above its corner, row by row along X, so the corner's own height is
        // taken off again.
        var hills = new Hills([.. Enumerable.Range(0, Side * Side).Select(static i => HeightAt(i % Side, i / Side) - corner.Y)], Cell, corner);
        Assert.Same(camera, Camera.Main);
        hills.Show();
        int hidden = 0, behind = 0;
        foreach (var (eye, down, turn) in (ReadOnlySpan<(Vector3, float, float)>)[
            (new(150, 8, -180), 4, 0), (new(20, 30, -150), 20, 25), (new(300, 90, -190), -10, -40), (new(100, 12, 60), 0, 170)
        ]) {
            camera.Transform.SetPose(eye, Quaternion.Euler(down, turn, 0));
            var horizon = Hills.From(camera);
            Assert.NotEqual(0, horizon.Mark);
            for (int i = 0; i < 500; i++) {
                var centre = new Vector3(random.Range(-100f, 400), random.Range(0f, 110), random.Range(-190f, 300));
                var half = new Vector3(random.Range(0.5f, 9), random.Range(0.5f, 9), random.Range(0.5f, 9));
                // The three bits of c choose the signs: c = 5 gives +1, -1, +1.
                var corners = Enumerable.Range(0, 8).Select(c => centre + half * new Vector3((c & 1) * 2 - 1, (c & 2) - 1, (c >> 1 & 2) - 1)).ToArray();
                if (!corners.All(IsInPicture)) continue;
                // A corner is behind if any of 600 points on its line from the eye lies under the
                // ground. The steps are about one unit at most, far less than a cell of 8. All
                // eight corners must be behind.
                bool isBehind = corners.All(c => Enumerable.Range(1, 600).Any(n => Vector3.Lerp(eye, c, n / 600f) is var at && at.Y < HeightAt(at)));
                if (isBehind) behind++;
                // Missing a hidden box only costs drawing, so it is merely counted; hiding a
                // visible one fails at once.
                if (!horizon.Hides(centre, half)) continue;
                hidden++;
                Assert.True(isBehind, $"{centre} can be seen from {eye}");
            }
            bool IsInPicture(Vector3 place) => camera.WorldToViewport(place) is { X: >= 0 and <= 1, Y: >= 0 and <= 1, Z: > 0 };
        }
        // At least six in ten of the boxes that are behind must be found.
        Assert.InRange(hidden, behind * 0.6, behind);

        int mark = Hills.From(camera).Mark;
        new Hills([.. Enumerable.Repeat(0f, Side * Side)], Cell, corner).Show();
        Assert.NotEqual(mark, Hills.From(camera).Mark); // who knows what the others hid looks again

        hills.Show();
        camera.Transform.Position = new(150, 3, -180);
        Assert.Equal(0, Hills.From(camera).Mark);       // from below the ground all of it can be seen
        App.RunFrames(3);
        // Above the ground again, so a mark of 0 can only come from the frames that passed without
        // Show.
        camera.Transform.Position = new(150, 8, -180);
        Assert.Equal(0, Hills.From(camera).Mark);       // nobody draws them any more
    }
}
