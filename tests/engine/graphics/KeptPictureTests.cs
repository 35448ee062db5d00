/*
 * Looks for pictures that go stale because something kept from earlier frames was not renewed. A
 * random scene of 36 squares stands still for some frames, then up to three random things change
 * and a frame is drawn. After that all that was kept is thrown away, the unchanged scene is drawn
 * again, and the two pictures must agree. The local functions share one random source and the
 * lists of meshes, textures, materials and renderers, so the seed settles the whole course of a
 * run.
 */
using System.Numerics;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Engine.Tests;

/// <summary>What stands is drawn from what was found before. Whatever changes, the picture is the one that a first look at everything gives.</summary>
public sealed class KeptPictureTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 96, Height = 96 }) {
    const int Side = 6;

    [Theory]
    [InlineData(1u)]
    [InlineData(2u)]
    [InlineData(3u)]
    public void After_any_change_the_picture_is_as_if_all_were_new(uint seed) {
        // Since every choice comes from this source, adding or moving a call to it changes all
        // that follows for the same seed.
        var random = new RandomSource(seed);
        var eye = new SceneObject("eye").Add<Camera>();
        eye.Orthographic = true;
        eye.HalfHeight = Side / 2f;
        eye.Clear = CameraClear.Colour;
        eye.Background = new Colour(0.2f, 0.2f, 0.2f);
        eye.Smooth = false;
        // All layers but 9, so moving a square to that layer takes it out of the picture.
        eye.Layers = ~(1 << 9);
        eye.Transform.Position = new(Side / 2f, Side / 2f, -5);
        Shader[] shaders = [Shader.Find("Unlit/Texture")!, Shader.Find("Unlit/Colour")!, Shader.Find("Standard")!, Marked()];
        var quad = Asset.BuiltIn<Mesh>("Quad")!;
        // Corners like the built-in quad's, but in a mesh that can be changed. About half of them
        // may share, so both ways of keeping meshes are tried.
        Mesh Own() => new() { Positions = quad.Positions, Uv = quad.Uv, Normals = quad.Normals, Indices = quad.Indices, MayShare = random.Range(0, 2) == 0 };
        Mesh[] meshes = [quad, Own(), Own(), Own()];
        Texture2D[] textures = [.. Enumerable.Range(0, 4).Select(_ => Plain(Any()))];
        List<Material> materials = [.. Enumerable.Range(0, 8).Select(_ => Make())];
        var parents = Enumerable.Range(0, 3).Select(static _ => new SceneObject("parent").Transform).ToArray();
        var shown = new MeshRenderer[Side * Side];
        for (int i = 0; i < shown.Length; i++) shown[i] = Square(i);
        new SceneObject("sun") { Transform = { EulerAngles = new(30, 20, 0) } }.Add<Light>();
        new SceneObject("lamp") { Transform = { Position = new(3, 3, -2) } }.Add<Light>().Kind = LightKind.Point;

        for (int round = 0; round < 200; round++) {
            App.RunFrames(round % 20 == 0 ? 70 : 4);    // until all that draws need is kept, and at times until nobody looks at them any more
            string changes = "";
            // At times the count is 0, which checks that a picture also stays right when nothing
            // has changed.
            for (int count = random.Range(0, 4); count > 0; count--) Change(ref changes);
            App.RunFrames(1);
            var kept = Texture2D.CopyOf(RenderTexture.Screen).GetBytes();
            // These two calls make the next frame look at everything anew. They come after the
            // kept picture was copied, and nothing in the scene changes between the two pictures.
            Drawables.FollowShaders();
            Look.Forget();
            App.RunFrames(1);
            var fresh = Texture2D.CopyOf(RenderTexture.Screen).GetBytes();
            for (int p = 0; p < kept.Length; p++)
                if (Math.Abs(kept[p] - fresh[p]) > 3)
                    Assert.Fail($"round {round}, after{changes}: pixel {p / 4 % 96}, {p / 4 / 96} is {kept[p]}, and {fresh[p]} when all is looked at");
        }

        // Each channel is 0, 0.5 or 1, so two different colours are far enough apart to exceed the
        // allowed difference.
        Colour Any() => new(random.Range(0, 3) / 2f, random.Range(0, 3) / 2f, random.Range(0, 3) / 2f);
        Texture2D Plain(Colour colour) {
            var texture = new Texture2D(1, 1);
            texture.SetPixel(0, 0, colour);
            texture.Upload();
            return texture;
        }
        Material Make() {
            var material = new Material(shaders[random.Range(0, shaders.Length)]);
            material.SetColour("_Color", Any());
            return material;
        }
        // Makes the square for field i, also in place of a destroyed one. The position is set
        // after the parent and in the world, so it lands in its field wherever the parent has
        // moved.
        MeshRenderer Square(int i) {
            var one = new SceneObject("square", random.Range(0, 2) == 0 ? null : parents[random.Range(0, 3)]).Add<MeshRenderer>();
            (one.Mesh, one.Material) = (meshes[random.Range(0, 4)], materials[random.Range(0, materials.Count)]);
            one.Transform.Position = new(i % Side + 0.5f, i / Side + 0.5f, i * 0.1f);          // none lies in another
            return one;
        }
        void Change(ref string changes) {
            // One of 34 numbers; 33 has no case of its own and falls to the default. A new case
            // needs a larger bound here, or it takes the place of the default.
            int i = random.Range(0, shown.Length), what = random.Range(0, 34);
            var (one, material, any) = (shown[i], materials[random.Range(0, materials.Count)], materials[random.Range(0, materials.Count)]);
            // Collects the numbers of the changes, so that a failure names what was done just
            // before.
            changes += $" {what}";
            switch (what) {
                case 0: material.SetColour("_Color", Any()); break;
                case 1: material.SetTexture("_MainTex", random.Range(0, 3) == 0 ? null : textures[random.Range(0, 4)]); break;
                case 2: material.SetKeyword("GREEN", !material.HasKeyword("GREEN")); break;
                case 3: material.SetPass("Forward", random.Range(0, 3) > 0); break;
                case 4: material.Shader = shaders[random.Range(0, shaders.Length)]; break;
                case 5: material.Queue = random.Range(0, 2) == 0 ? 2000 : 3000; break;
                case 6: material.Clear(); break;
                // Both are picked from the same list, so a material may also be copied from
                // itself.
                case 7: material.CopyFrom(any); break;
                case 8: material.SetFloat("_Light", random.Range(0, 3) / 2f); break;
                case 9: one.Values.SetColour("_Color", Any()); break;
                case 10: one.Values.SetTexture("_MainTex", textures[random.Range(0, 4)]); break;
                case 11: one.Values.SetFloat("_Light", random.Range(0, 3) / 2f); break;
                case 12: one.Values.Clear(); break;
                case 13: one.Values.SetKeyword("GREEN", !one.Values.HasKeyword("GREEN")); break;
                case 14: one.Material = material; break;
                case 15: one.Materials = [material]; break;
                case 16: one.Mesh = meshes[random.Range(0, 4)]; break;
                // Leaves out mesh 0, the built-in quad, from which the corners are taken. Each
                // corner is scaled by its own third, so the shape changes and not just the size.
                case 17: meshes[random.Range(1, 4)].Positions = [.. quad.Positions.Select(p => p * (random.Range(1, 4) / 3f))]; break;
                case 18: one.SceneObject.Layer = random.Range(0, 2) * 9; break;
                case 19: one.Enabled = !one.Enabled; break;
                case 20: one.SceneObject.Active = !one.SceneObject.Active; break;
                // A scale of -1 along X mirrors the square, which must not make it disappear as a
                // back would.
                case 21: one.Transform.LocalScale = new(random.Range(0, 2) * 2 - 1, 1, 1); break;
                case 22: one.Transform.EulerAngles = new(0, random.Range(0, 2) * 180, random.Range(0, 4) * 30); break;
                case 23: one.Transform.SetParent(random.Range(0, 2) == 0 ? null : parents[random.Range(0, 3)]); break;
                // Moves all squares below this parent without touching them, so the change has to
                // reach them through it.
                case 24: parents[random.Range(0, 3)].Position = new(random.Range(-1, 2), random.Range(-1, 2), 0); break;
                case 25: one.Shadows = (ShadowMode)random.Range(0, 4); break;
                case 26:
                    one.SceneObject.DestroyNow();
                    shown[i] = Square(i);
                    break;
                case 27: ShaderValues.Global.SetColour("_Color", Any()); break;
                case 28: ShaderValues.Global.SetFloat("_Light", random.Range(0, 3) / 2f); break;
                case 29: ShaderValues.Global.Clear(); break;
                case 30: one.OwnMaterial()?.SetColour("_Color", Any()); break;
                case 31:
                    int at = random.Range(0, 4);
                    // Materials and renderers may still hold the destroyed texture. Both pictures
                    // must then treat it alike.
                    textures[at].DestroyNow();
                    textures[at] = Plain(Any());
                    break;
                case 32:
                    // Renderers may still use the destroyed material. A new one is added so that
                    // the list keeps its eight and can still be picked from.
                    materials.Remove(material);
                    material.DestroyNow();
                    materials.Add(Make());
                    break;
                default: ShaderValues.Global.SetKeyword("GREEN", !ShaderValues.Global.HasKeyword("GREEN")); break;
            }
        }
    }

    // Depends on each kind of value that the changes touch: a colour that may differ within one
    // draw, a plain number, a texture, and a keyword that replaces the result with green.
    // Material, renderer and global values can each set them.
    static Shader Marked() => new("marked.glsl", """
        #shader Marked
        #keyword GREEN
        instance colour _Color = vec4(1);
        uniform float _Light = 1;
        uniform sampler2D _MainTex = white;
        #pass Forward
        #vertex
        void main() { gl_Position = toClip(toWorld(vertexPosition)); }
        #fragment
        void main() {
            pixel = _Color * _Light * texture(_MainTex, vec2(0.5));
        #ifdef GREEN
            pixel = vec4(0, 1, 0, 1);
        #endif
        }
        """);
}
