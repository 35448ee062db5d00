/*
 * Checks the way of textures and meshes from pictures and JSON descriptions through the importers
 * and their binary form to objects of the engine. Node turns JSON text into the options or the
 * description, Png paints a source picture, and Pixels reads a mip or a side back from the GPU.
 * The later tests feed in wrong descriptions and damaged files, and expect an error that names the
 * line, or a refusal with InvalidDataException.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using System.Text;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;

namespace Engine.Tests;

/// <summary>Pictures and meshes on their way from source files through the binary forms into the engine.</summary>
public sealed class ContentTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 16, Height = 16 }) {
    // Stands in for a real block compressor: it fills the right number of bytes, 8 or 16 for each
    // begun block of 4 x 4, with 10 * w + h. So a test can tell from one byte which mip it sees:
    // 84 for 8 x 4, 42 for 4 x 2 and 11 for 1 x 1.
    static readonly TextureImporter importer = new((pixels, w, h, format) =>
        [.. Enumerable.Repeat((byte)(10 * w + h), (w + 3) / 4 * ((h + 3) / 4) * (format == TextureFormat.Bc1 ? 8 : 16))]);

    static ContentNode Node(string text) => ContentNode.Read("file.json", Encoding.UTF8.GetBytes(text));

    static byte[] Png(int width, int height, Func<int, int, Colour> colour) {
        var picture = new Texture2D(width, height);
        for (int y = 0; y < height; y++) for (int x = 0; x < width; x++) picture.SetPixel(x, y, colour(x, y));
        return picture.ToPng();
    }

    static byte[] Pixels(Texture texture, int mip = 0, int layer = 0) {
        var read = texture.ReadAsync(mip, layer);
        read.Finish();
        return read.Result!;
    }

    [Theory]
    [InlineData(TextureFormat.Rgba8, 700, 901)]
    [InlineData(TextureFormat.Bc1, 1002, 1999)]
    public void A_large_texture_comes_to_the_GPU_in_the_time_that_loads_have(TextureFormat format, int width, int height) {
        var info = FormatInfo.Of(format);
        // Room for both mips, one behind the other. The sizes are no multiples of 4, or are odd,
        // so rounding to blocks and halving are tried as well.
        byte[] pixels = new byte[info.Size(width, height) + info.Size(width / 2, height / 2)];
        new Random(1).NextBytes(pixels);
        var file = new TextureFile { Width = width, Height = height, Mips = 2, Format = format, IsLinear = true, Pixels = pixels };
        var texture = (Texture2D)file.Begin();
        // With no time to spend, a load must still get on a little in each step, or the loop below
        // would never end. At least 2 steps show that the work was spread over pictures, and at
        // most 30 that it doesn't crawl.
        Asset.LoadBudget = 0;
        int steps = 1;
        for (; !LoadTime.Run(false, time => file.Send(texture, time)); steps++) App.RunFrames(1);
        Assert.InRange(steps, 2, 30);
        texture.FetchPixels();
        Assert.Equal(pixels[..texture.GetBytes().Length], texture.GetBytes());
    }

    [Fact]
    public void A_picture_becomes_a_texture_with_mips_of_light() {
        // Columns 0 and 2 are white; the others are black below and a wholly clear red above. In
        // the smaller mip the red must not tint anything, as a clear pixel adds no light. 2/3 of
        // linear light is about 0.836 in sRGB, hence 213, where a plain mean of the stored bytes
        // would give 170.
        var png = Png(4, 2, (x, y) => x % 2 == 0 ? new(1, 1, 1) : y == 0 ? new(0, 0, 0) : new(1, 0, 0, 0));
        var texture = (Texture2D)TextureFile.Read(importer.Import("a.png", png, Node("""{ "readable": true, "wrap": "Clamp" }"""))).Create();
        Assert.Equal((4, 2, 3, false, true, TextureWrap.Clamp, TextureFilter.Trilinear),
            (texture.Width, texture.Height, texture.MipCount, texture.IsLinear, texture.IsReadable, texture.WrapV, texture.Filter));
        Assert.Equal(new Colour(1, 1, 1), texture.GetPixel(0, 1));
        // Two white, one black, one clear: 2/3 of the light, 3/4 solid.
        Assert.Equal([(byte)213, 213, 213, 191], Pixels(texture, 1)[..4]);

        var blocks = (Texture2D)TextureFile.Read(importer.Import("a.png", Png(8, 4, (_, _) => default), Node("""{ "format": "Bc3" }"""))).Create();
        Assert.Equal((false, 4), (blocks.IsReadable, blocks.MipCount));
        Assert.Equal((84, 42, 11), (Pixels(blocks)[0], Pixels(blocks, 1)[0], Pixels(blocks, 3)[0]));
    }

    [Fact]
    public void The_sides_of_a_cube_stand_as_they_were_painted() {
        // The brightness of a side is its number, and its upper right corner is green.
        byte[] Side(string name) => Png(4, 4, (x, y) => new(int.Parse(name) / 10f, x > 1 && y > 1 ? 1 : 0, 0));
        // Linear values and point filtering bring the painted numbers back unbent and unmixed, so
        // that a side can be known by its red.
        var pictures = Node("""{ "type": "CubeTexture", "images": ["1", "2", "3", "4", "5", "6"], "mips": false, "linear": true, "filter": "Point" }""");
        var cube = TextureFile.Read(importer.ImportMany(pictures, Side)).Create();
        var program = new ComputeProgram(new(ShaderParser.Parse("look.glsl", """
            uniform samplerCube _Cube;
            uniform vec4 _Directions[12];
            buffer Result { vec2 seen[]; };
            #kernel Look 12
            void Look() { seen[gl_LocalInvocationIndex] = texture(_Cube, _Directions[gl_LocalInvocationIndex].xyz).rg; }
            """)));
        // Towards each side, then to its upper right and lower left. Looking up, the upper edge is behind; looking down, ahead.
        (Vector3 Ahead, Vector3 Right, Vector3 Up)[] sides = [
            (Vector3.UnitX, -Vector3.UnitZ, Vector3.UnitY), (-Vector3.UnitX, Vector3.UnitZ, Vector3.UnitY), (Vector3.UnitY, Vector3.UnitX, -Vector3.UnitZ),
            (-Vector3.UnitY, Vector3.UnitX, Vector3.UnitZ), (Vector3.UnitZ, Vector3.UnitX, Vector3.UnitY), (-Vector3.UnitZ, -Vector3.UnitX, Vector3.UnitY)];
        var result = new GpuBuffer(12, 8);
        program.SetTexture("_Cube", cube);
        // Half a unit from the middle towards a corner lies at 3/4 or 1/4 of the side, well inside
        // the green quarter or the one opposite. Side i takes the entries i * 2 (upper right) and
        // i * 2 + 1 (lower left), in the order of the images.
        program.SetVectors("_Directions", [.. sides.SelectMany(s => new[] { 0.5f, -0.5f }.Select(k => new Vector4(s.Ahead + (s.Right + s.Up) * k, 0)))]);
        program.SetBuffer("Result", result);
        CommandList.Now.Dispatch(program, 0, 1);
        var read = result.ReadAsync();
        read.Finish();
        var seen = MemoryMarshal.Cast<byte, Vector2>(read.Result);
        for (int i = 0; i < 6; i++) {
            // The PNG holds 8 bits for each channel, so 0.1 comes back only roughly.
            Assert.Equal((i + 1) / 10f, seen[i * 2].X, 0.01f);
            Assert.Equal((1f, 0f), (seen[i * 2].Y, seen[i * 2 + 1].Y));
        }
    }

    [Fact]
    public void Meshes_come_back_from_their_binary_form() {
        var mesh = MeshImporter.Read(Node("""
            { "skin": { "bones": [ { "name": "Hips", "position": [0, 1, 0] }, { "name": "Leg", "position": [0, 0.5, 0] } ] },
              "shapes": [ { "shape": "Box", "size": [1, 2, 3], "position": [0, 1, 0], "colour": "#FF0000" },
                          { "shape": "Cone", "part": 2, "bone": "Leg" }, { "shape": "Grid", "size": [4, 4], "squares": [3, 2], "part": 1 } ] }
            """));
        var read = MeshFile.Create(MeshFile.Read(MeshFile.Write(mesh)));
        Assert.Equal((3, 36, 36), (read.PartCount, read.IndexCount(0), read.IndexCount(1)));
        Assert.Equal(mesh.Positions, read.Positions);
        Assert.Equal(mesh.Colours, read.Colours);
        Assert.Equal(mesh.IndicesOf(2), read.IndicesOf(2));
        Assert.Equal(mesh.Bounds, read.Bounds);
        // The leg is given in the space of the mesh and not relative to the hips: its bind pose
        // moves the origin by -0.5, not by -1.5.
        Assert.Equal(new Vector3(0, -0.5f, 0), read.Skin!.BindPoses[1].Point(default));
        // A vertex has four bone slots. The box has 24 vertices and names no bone, so it goes with
        // bone 0; slot 24 * 4 is the first of the cone, which follows the leg with full weight.
        Assert.Equal((0, 1, 255), (read.Skin.Indices[0], read.Skin.Indices[24 * 4], read.Skin.Weights[24 * 4]));

        var lists = MeshImporter.Read(Node("""{ "positions": [[0, 0, 0], [0, 1, 0], [1, 0, 0]], "uv": [[0, 0], [0, 1], [1, 0]], "triangles": [[0, 1, 2]] }"""));
        // No normals are given, so they come from the triangle. Its corners run clockwise for
        // someone who looks along +Z, and the normal points back at him.
        Assert.Equal(-Vector3.UnitZ, lists.Normals[2]);
    }

    [Fact]
    public void Cloth_between_two_legs_goes_with_the_nearer_one_and_is_held_by_the_hips() {
        var mesh = MeshImporter.Read(Node("""
            { "skin": { "bones": [ { "name": "Hips" }, { "name": "Left", "position": [-0.1, 0, 0] }, { "name": "Right", "position": [0.1, 0, 0] } ] },
              "shapes": [ { "shape": "Grid", "size": [0.4, 0.4], "squares": [4, 1], "bone": "Left", "beside": "Right", "holds": "Hips" } ] }
            """));
        // The shares of the right leg for vertices at x = -0.2, -0.1, 0, 0.1 and 0.2. The hips
        // hold half of each; the legs at -0.1 and 0.1 divide the other half, evenly in the middle,
        // and beyond a leg its neighbour has no part.
        float[] right = [0, 0, 0.25f, 0.5f, 0.5f];
        for (int v = 0; v < right.Length; v++) {
            Assert.Equal(0.5f, PartOf(mesh, 0, v), 0.01f);
            Assert.Equal(0.5f - right[v], PartOf(mesh, 1, v), 0.01f);
            Assert.Equal(right[v], PartOf(mesh, 2, v), 0.01f);
        }
    }

    [Fact]
    public void Cloth_that_hangs_moves_above_with_the_shape_before_it_and_is_held_behind() {
        var mesh = MeshImporter.Read(Node("""
            { "skin": { "bones": [ { "name": "Hips" }, { "name": "Knee" } ] },
              "shapes": [ { "shape": "Box", "bone": "Hips" }, { "shape": "Cylinder", "sides": 4, "open": true, "bone": "Knee", "holds": "Hips", "hangs": 0 } ] }
            """));
        // The box takes vertices 0 to 23; the open cylinder follows with two rings of 5, as the
        // seam is there twice. Its upper ring leaves the knee out. Below, the knee has 1 in front
        // (z = 0.5), 0.75 at the sides and 0.5 behind (z = -0.5), where the hips hold on.
        for (int v = 24; v < 34; v++) {
            var at = mesh.Positions[v];
            Assert.Equal(at.Y > 0 ? 0 : 0.75f + at.Z / 2, PartOf(mesh, 1, v), 0.01f);
        }
    }

    // Adds up the slots that name the bone, so it doesn't matter in which of the four it stands.
    // Weights are bytes, with 255 for the whole.
    static float PartOf(Mesh mesh, int bone, int vertex) =>
        Enumerable.Range(vertex * 4, 4).Where(i => mesh.Skin!.Indices[i] == bone).Sum(i => mesh.Skin!.Weights[i] / 255f);

    [Theory]
    [InlineData("{\n \"formt\": \"Bc3\" }", 2, "there is no \"formt\" here; there are format, mips")]
    [InlineData("{\n\n \"format\": \"Bc9\" }", 3, "expected one of R8, Rg8")]
    [InlineData("{ \"mips\": 1 }", 1, "expected true or false")]
    [InlineData("{ \"mips\": true,\n \"linear\" }", 2, "invalid after a property name")]
    public void Wrong_options_of_a_picture_are_named(string text, int line, string expected) {
        // Node is called inside the lambda, so that an error in the JSON itself counts as well as
        // a wrong option.
        var error = Assert.Throws<ContentException>(() => importer.Import("a.png", Png(2, 2, (_, _) => default), Node(text)));
        Assert.Equal(line, error.Line);
        Assert.Contains(expected, error.Message, StringComparison.OrdinalIgnoreCase);
    }

    [Theory]
    [InlineData("{ \"positions\": [[0, 0, 0]],\n \"triangles\": [[0, 0, 1]] }", 2, "there is no vertex 1")]
    [InlineData("{ \"positions\": [[0, 0]], \"triangles\": [] }", 1, "expected 3 numbers")]
    [InlineData("{ \"shapes\": [\n { \"shape\": \"Bax\" } ] }", 2, "expected Box, ")]
    [InlineData("{ \"shapes\": [\n { \"shape\": \"Box\", \"bone\": \"Tail\" } ] }", 2, "no bone \"Tail\"")]
    public void Wrong_meshes_are_named(string text, int line, string expected) {
        var error = Assert.Throws<ContentException>(() => MeshImporter.Read(Node(text)));
        Assert.Equal(line, error.Line);
        Assert.Contains(expected, error.Message);
    }

    [Fact]
    public void Broken_files_are_refused_wherever_they_end() {
        var texture = importer.Import("a.png", Png(4, 4, (_, _) => default), null);
        var mesh = MeshImporter.Import(Node("""{ "skin": { "bones": [ { "name": "A" } ] }, "shapes": [ { "shape": "Quad", "bone": "A" } ] }"""));
        // Steps of 7 let the cuts fall inside numbers as well as between them.
        for (int length = 0; length < texture.Length; length += 7) Assert.Throws<InvalidDataException>(() => TextureFile.Read(texture.AsMemory(0, length)));
        for (int length = 0; length < mesh.Length; length += 7) Assert.Throws<InvalidDataException>(() => MeshFile.Read(mesh.AsMemory(0, length)));
        for (int at = 4; at < 64; at += 4) {                // no number in the header can do harm
            foreach (var file in (byte[][])[texture, mesh]) {
                var changed = file.ToArray();
                // A number just below the largest int, which overflows easily when sizes are
                // multiplied. The file may still be read or be refused with InvalidDataException;
                // any other exception fails the test. The first four bytes stay as they are.
                BitConverter.TryWriteBytes(changed.AsSpan(at), 0x7FFFFFF1);
                // Compares references, not contents, to choose the reader that belongs to the
                // file.
                try { if (file == texture) TextureFile.Read(changed); else MeshFile.Read(changed); } catch (InvalidDataException) { }
            }
        }
    }
}
