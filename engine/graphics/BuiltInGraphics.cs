/*
 * Registers the built-in assets by name and keeps the few objects that drawing code asks for again
 * and again. Start has to come first: it hands Asset a function for each colour, mesh and shader,
 * and the materials, Default and ErrorForm look their parts up under those names. Square, the
 * materials and the textures of Default are made on first request and shared from then on, until
 * Stop forgets them.
 */
using System.Runtime.InteropServices;
using Engine.Assets;
using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>Textures, meshes and shaders that are shipped with the engine.</summary>
internal static class BuiltInGraphics {
    /// <summary>
    /// Holds only what Default makes itself; flat 2D textures come from Asset.
    /// </summary>
    static readonly Dictionary<(TextureTarget, string), Texture> defaults = [];
    static Mesh? square;
    static Material? copy, sprite, shadow;

    public static void Start() {
        ReadOnlySpan<(string, Colour32)> colours = [
            ("White", new(255, 255, 255)),
            ("Clear", new(255, 255, 255, 0)),
            ("Black", new(0, 0, 0)),
            ("Grey", new(128, 128, 128)),
            ("Normal", new(128, 128, 255)),
        ];
        // Each function captures its own name and colour. Only Normal is made linear.
        foreach (var (name, colour) in colours) Asset.AddBuiltIn(name, () => Plain(colour, name == "Normal"));
        ReadOnlySpan<(string, Func<Mesh>)> meshes = [
            ("Cube", Shapes.Cube),
            ("Sphere", () => Shapes.Sphere(false)),
            ("SphereInside", () => Shapes.Sphere(true)),
            ("Quad", Shapes.Quad),
            ("Cylinder", Shapes.Cylinder),
        ];
        foreach (var (name, make) in meshes)
            Asset.AddBuiltIn(name, () => {
                var mesh = make();
                mesh.MayShare = true;
                return mesh;
            });
        // Files with neither directive get no name as an asset, but Include can still find them.
        foreach (var file in BuiltInFiles.Below("shaders/")) {
            var text = BuiltInFiles.Text(file);
            // The name is the rest of the line after these 8 characters: "#shader Sprite" gives
            // Sprite. Trim also takes off a carriage return.
            int at = text.IndexOf("#shader ", StringComparison.Ordinal);
            if (at >= 0) Asset.AddBuiltIn(text[(at + 8)..text.IndexOf('\n', at)].Trim(), () => new Shader(Path.GetFileName(file), text, Include));
            else if (text.Contains("\n#kernel "))
                Asset.AddBuiltIn("Shader/" + Path.GetFileNameWithoutExtension(file),
                    () => new ComputeProgram(new(ShaderParser.Parse(Path.GetFileName(file), text, Include))));
        }
    }

    /// <summary>A built-in file that a shader includes; shaders of the game can too.</summary>
    public static (string, string)? Include(string name, string from) {
        // Folders in the name are dropped: "lib/Common.glsl" is looked for as
        // "shaders/Common.glsl", while the result keeps the name as it was asked for.
        var file = "shaders/" + Path.GetFileName(name);
        // Only the exact path counts; null says that there is no such built-in file.
        return BuiltInFiles.Below(file).Any(f => f == file) ? (name, BuiltInFiles.Text(file)) : null;
    }

    public static void Stop() {
        // Drops the references, so that the next request after another Start makes new objects
        // instead of handing out old ones.
        defaults.Clear();
        (square, copy, sprite, shadow) = (null, null, null, null);
    }

    /// <summary>From (0, 0) to (1, 1), for filling a target.</summary>
    public static Mesh Square => square ??= new() {
        Name = "Square",
        Positions = [new(0, 0, 0), new(0, 1, 0), new(1, 1, 0), new(1, 0, 0)],
        Uv = [new(0, 0), new(0, 1), new(1, 1), new(1, 0)],
        Indices = [0, 1, 2, 0, 2, 3],
    };

    /// <summary>Lays the square over a whole picture.</summary>
    public static Matrix4 SquareToClip => Matrix4.Pose(new(-1, -1, 0), Quaternion.Identity, new(2, 2, 1));

    /// <summary>Of sprites that have no other. Pass 1 draws them as masks.</summary>
    public static Material SpriteMaterial => sprite.Alive() ? sprite : sprite = new(Asset.BuiltIn<Shader>("Sprite")) { Name = "Sprite" };

    /// <summary>Of all whose shadow is that of their mesh as it stands.</summary>
    public static Material ShadowMaterial => shadow ??= new(Asset.BuiltIn<Shader>("Shadow")) { Name = "Shadow" };

    /// <summary>
    /// Kept until Stop without asking whether it is still alive, unlike SpriteMaterial, so users
    /// must not destroy it.
    /// </summary>
    public static Material CopyMaterial => copy ??= new(Asset.BuiltIn<Shader>("Copy")) { Name = "Copy" };

    /// <summary>What a shader reads where no texture was set.</summary>
    public static Texture Default(ShaderValue value) {
        // A default name that isn't listed here gives white.
        var flat = Asset.BuiltIn<Texture2D>(value.DefaultTexture switch { "black" => "Black", "grey" => "Grey", "normal" => "Normal", _ => "White" })!;
        // Types that begin with u or i hold whole numbers, which the flat colours can't stand in
        // for.
        bool isWhole = value.Type[0] is 'u' or 'i';
        if (value.Target == TextureTarget.Texture2D && !isWhole) return flat;
        // Whole-number textures ignore the default name, so for one target they share a single
        // entry. Others get one for each target and name.
        var key = (value.Target, isWhole ? "" : value.DefaultTexture);
        if (defaults.TryGetValue(key, out var known)) return known;
        // Asked for while commands run, so it is filled without any.
        Texture made = isWhole ? new Texture2D(1, 1, TextureFormat.Rgba32Uint)
            : value.Target == TextureTarget.Texture2DArray ? new TextureArray(flat.Width, flat.Height, 1, linear: flat.IsLinear)
            : new CubeTexture(flat.Width, TextureFormat.Rgba8, false, flat.IsLinear);
        // Repeats the flat picture for each layer, so that all show the same colour: six layers
        // take six copies in a row.
        if (!isWhole) made.SendAll([.. Enumerable.Repeat(flat.GetBytes(), made.LayerCount).SelectMany(static b => b)]);
        defaults.Add(key, made);
        return made;
    }

    /// <summary>What is drawn in place of a mesh that can't be.</summary>
    public static (Mesh Mesh, ShaderFile File, ShaderProgram? Program, RenderState State) ErrorForm(GlContext context, ulong form) {
        // Program and state both come from pass 0, so they fit together. The program can be null,
        // which callers have to expect.
        var shader = Shader.Error;
        return (Asset.BuiltIn<Mesh>("Cube")!, shader.File, shader.Programs.Find(context, 0, form), shader.File.Passes[0].State.Read(default));
    }

    static Texture2D Plain(Colour32 colour, bool linear) {
        var texture = new Texture2D(4, 4, TextureFormat.Rgba8, false, linear);
        // Views the bytes of the texture as colours and fills them in place, which must happen
        // before Upload sends them.
        MemoryMarshal.Cast<byte, Colour32>(texture.Pixels.Span).Fill(colour);
        texture.Upload();
        return texture;
    }
}
