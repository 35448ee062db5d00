/*
 * Checks that depth is fine enough from a few metres to many kilometres, and that shaders can turn
 * it back into distances. Wall puts up a plate that fills the view at any distance, in front of a
 * camera at the origin. One test looks for pixels of the farther wall; the other adds a Ruler to
 * the pipeline, which draws one pixel with the reader shader and leaves it in Ruler.Seen.
 */
using System.Numerics;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Engine.Tests;

public sealed class DepthTests : EngineTest {
    /// <summary>
    /// Fills the target and reads the depth in the middle of the picture. Red comes from the
    /// distance along the view, green from the place worked out in the world. Both are divided by
    /// twice the expected distance: the right result is 0.5, and one that is too large has room to
    /// show.
    /// </summary>
    const string reader = """
        #shader Reader
        #depth always off
        uniform sampler2D _CameraDepthTexture = black;
        uniform float _Expected;
        #pass Forward
        #vertex
        void main() { gl_Position = vec4(vertexPosition.xy * 2 - 1, 0, 1); }
        #fragment
        void main() {
            float depth = textureLod(_CameraDepthTexture, vec2(0.5), 0).r;
            pixel = vec4(distanceOf(depth), distance(placeOf(vec2(0.5), depth), camera.position), 0, 0) / _Expected / 2;
        }
        """;

    readonly Camera eye;

    public DepthTests() : base(new AppOptions { Mode = AppMode.OffScreen, Width = 64, Height = 64 }) {
        eye = new SceneObject("eye").Add<Camera>();
        (eye.Clear, eye.Far) = (CameraClear.Colour, 60_000);
    }

    /// <summary>
    /// A plate of four times its distance reaches about 63 degrees to each side, so the view stays
    /// filled while the camera turns.
    /// </summary>
    static void Wall(float distance, Colour colour) {
        var wall = new SceneObject("wall").Add<MeshRenderer>();
        (wall.Transform.Position, wall.Transform.LocalScale) = (new(0, 0, distance), new(distance * 4, distance * 4, 1));
        (wall.Mesh, wall.Material) = (Asset.BuiltIn<Mesh>("Quad"), new(Shader.Find("Unlit/Colour")));
        wall.Material.SetColour("_Color", colour);
    }

    [Theory]
    [InlineData(3, 0.0001f)]
    [InlineData(3000, 0.1f)]
    [InlineData(15_000, 4)]
    public void What_is_a_little_nearer_hides_what_is_behind_it_also_far_away(float distance, float apart) {
        Wall(distance, new(0, 1, 0));
        Wall(distance + apart, new(1, 0, 0));
        // The turns go up to 16.1 and 21.7 degrees, so that depth runs aslant over the picture.
        // The gap is only about 1/30,000 of the distance in the first two cases and 1/3750 in the
        // last.
        for (int turn = 0; turn < 8; turn++) {
            eye.Transform.EulerAngles = new(turn * 2.3f, turn * -3.1f, 0);
            App.RunFrames(1);
            foreach (var pixel in Texture2D.CopyOf(RenderTexture.Screen).GetPixels()) Assert.Equal((0, 1), (pixel.R, pixel.G));
        }
    }

    [Theory]
    [InlineData(0.5f)]
    [InlineData(40)]
    [InlineData(5000)]
    public void Shaders_learn_how_far_away_things_are(float distance) {
        Wall(distance, Colour.White);
        // Asks for the depth texture before the pipeline is replaced, so the new one must heed the
        // count too.
        RenderPipeline.DepthReaders++;
        RenderPipeline.Current = new();                 // another takes over
        RenderPipeline.Current.Paths[0].Features.Add(new Ruler(distance));
        App.RunFrames(1);
        // The middle of the picture lies straight ahead, where the distance along the view and the
        // one to the place are the same.
        Assert.Equal((0.5f, 0.5f), (MathF.Round(Ruler.Seen.R, 2), MathF.Round(Ruler.Seen.G, 2)));
    }

    sealed class Ruler : RenderFeature {
        public static Colour Seen;                       // half of what is right
        readonly Material material = new(new Shader("reader.glsl", reader));

        public Ruler(float expected) {
            Position = 500;
            material.SetFloat("_Expected", expected);
        }

        protected internal override void AddPasses(RenderView view) => view.Add(this);

        protected internal override void Draw(RenderView view, CommandList commands) {
            var target = RenderTexture.Rent(1, 1, linear: true);
            // There is no source, as the shader finds the depth by its own name. Run has to come
            // before the copy, or the pixel wouldn't be drawn yet.
            commands.Blit(null, target, material);
            commands.Run();
            Seen = Texture2D.CopyOf(target).GetPixel(0, 0);
        }
    }
}
