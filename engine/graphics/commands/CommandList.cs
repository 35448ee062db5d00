using System.Diagnostics;
using System.Globalization;
using System.Runtime.InteropServices;
using Engine.Assets;

namespace Engine.Graphics;

/// <summary>A command buffer of draws, copies and compute work, which run in order. Each command keeps all values as they are when it is recorded.</summary>
public sealed unsafe partial class CommandList : IDisposable {
    static readonly Stack<CommandList> pool = [];

    readonly bool isImmediate;
    readonly List<(CommandKind Kind, int Index)> commands = [];
    readonly List<TargetCommand> targets = [];
    readonly List<CopyCommand> copies = [];
    readonly List<BufferCommand> buffers = [];
    readonly List<DrawCommand> draws = [];
    readonly List<ValueSet> sets = [];
    readonly List<BoundObject> boundObjects = [];
    readonly List<string> lines = [];                   // for Trace, one for each command
    byte[] memory = new byte[4096];
    int used;
    long recording = ++lastRecording;                   // differs after each run: places in the memory are then old
    static long lastRecording;
    static int recorded;                                // lists with commands that haven't run yet
    bool isPooled;

    CommandList(bool isImmediate) => this.isImmediate = isImmediate;

    /// <summary>Runs each command inside the call.</summary>
    public static CommandList Now { get; } = new(true);

    /// <summary>For tests: gets a line for each command that runs. Set it before commands are recorded.</summary>
    public static List<string>? Trace { get; set; }

    /// <summary>An empty list from a pool. Its name shows in graphics debuggers.</summary>
    public static CommandList Take(string name = "") {
        MainThread.Check();
        var list = pool.Count > 0 ? pool.Pop() : new(false);
        (list.name, list.isPooled) = (name, false);
        return list;
    }
    string name = "";

    /// <summary>Runs all commands in order. The list is empty afterwards.</summary>
    public void Run() {
        MainThread.Check();
        if (isPooled) throw new ObjectDisposedException(nameof(CommandList));
        long start = Stopwatch.GetTimestamp();
        try { Execute(); } finally {
            Gpu.DriverTime += Stopwatch.GetTimestamp() - start;
            Clear();
        }
    }

    /// <summary>Differs as soon as something was recorded or run.</summary>
    internal (long Recording, int Commands) Mark => (recording, commands.Count);

    /// <summary>Forgets all commands.</summary>
    public void Clear() {
        if (commands.Count == 0 && used == 0) return;
        if (commands.Count > 0) recorded--;
        commands.Clear(); targets.Clear(); copies.Clear(); buffers.Clear(); draws.Clear(); sets.Clear(); boundObjects.Clear(); lines.Clear();
        used = 0;
        recording = ++lastRecording;
    }

    /// <summary>Gives the list back to the pool; what did not run is dropped.</summary>
    public void Dispose() {
        if (isImmediate || isPooled) return;
        Clear();
        isPooled = true;
        pool.Push(this);
    }

    // ---- target and camera ----

    /// <summary>Where the next draws go. Without a depth texture it is that of the colour texture; with neither, the screen.</summary>
    public void SetTarget(RenderTexture? colour, RenderTexture? depth = null, int mip = 0) {
        if (colour == null && depth == null) colour = RenderTexture.Screen;
        if (mip < 0 || mip >= (colour ?? depth)!.MipCount) throw new ArgumentException($"\"{(colour ?? depth)!.Name}\" has no mip {mip}");
        if (Trace != null) Line($"SetTarget {Named(colour)}{(depth == null ? "" : $" depth {Named(depth)}")}{(mip == 0 ? "" : $" mip {mip}")}");
        Add(CommandKind.Target, targets, new() { Colour = colour, Depth = depth, Mip = mip });
    }

    /// <summary>The area of the target that is drawn into, from its lower left corner; the whole target until set.</summary>
    public void SetViewport(int x, int y, int width, int height) {
        if (Trace != null) Line($"SetViewport {x} {y} {width} {height}");
        Add(CommandKind.Viewport, targets, new() { Viewport = new(x, y, Math.Max(0, width), Math.Max(0, height)) });
    }

    /// <summary>How the next draws are seen.</summary>
    public void SetCamera(Matrix4 worldToView, Matrix4 viewToClip) {
        if (Trace != null) Line("SetCamera");
        (lastView, lastProjection) = (worldToView, viewToClip);
        Add(CommandKind.Camera, targets, new() { View = worldToView, Projection = viewToClip });
    }

    /// <summary>Fills the viewport. A target that holds numbers takes those of the colour as they are.</summary>
    public void ClearTarget(Colour? colour, bool depth = true) {
        if (Trace != null) Line($"ClearTarget{(colour == null ? "" : " " + colour)}{(depth ? " depth" : "")}");
        Add(CommandKind.Clear, targets, new() { ClearColour = colour, ClearDepth = depth });
    }

    // The camera of the command that was recorded last, in whatever list.
    static Matrix4 lastView = Matrix4.Identity, lastProjection = Matrix4.Identity;

    // ---- draws ----

    /// <summary>Draws the sky of the scene round the camera; nothing when it has none.</summary>
    public void DrawSky() {
        if (!SceneEnvironment.Current.Sky.Alive()) return;
        var (eye, back) = (lastView.Inverse.C3, lastProjection.Inverse * new Vector4(0, 0, 1, 1));
        float far = MathF.Abs(back.Z / back.W);
        Draw(Asset.BuiltIn<Mesh>("SphereInside")!, Matrix4.Pose(new(eye.X, eye.Y, eye.Z), Quaternion.Identity, new(far * 1.9f)), SceneEnvironment.Current.Sky);
    }

    /// <summary>Draws a part of a mesh.</summary>
    public void Draw(Mesh mesh, Matrix4 place, Material material, int part = 0, int pass = 0, ShaderValues? values = null, DrawMask mask = default) {
        var draw = new DrawCommand { Mesh = mesh, Part = part, Count = 1, Mask = mask, Mirrored = place.Determinant3 < 0 };
        if (!Prepare(ref draw, material, pass, new(values, null, material))) return;
        draw.Places = Keep(place);
        if (Trace != null) Line($"Draw {Named(mesh)} {part} {Described(material, pass, values)}");
        Add(CommandKind.Draw, draws, draw);
    }

    /// <summary>Draws a part of what a renderer shows, with its place and its own values.</summary>
    public void Draw(Renderer renderer, Material material, int part = 0, int pass = 0) {
        if (!renderer.Alive()) return;
        collected.Begin(null);
        try {
            renderer.Collect(collected);
            for (int i = 0; i < collected.Count; i++) {
                var e = collected[i];
                if (e.Part == part) Draw(e.Mesh, e.Place, material, part, pass, e.Values, e.Mask);
            }
        } finally { collected.Clear(); }
    }
    static readonly DrawQueue collected = new();

    /// <summary>Draws a part of a mesh at many places, in their order.</summary>
    public void DrawMany(Mesh mesh, Matrix4[] places, int count, Material material, int part = 0, int pass = 0, ShaderValues? values = null) {
        if (count < 0 || count > places.Length) throw new ArgumentException($"{count} of {places.Length} places");
        if (count == 0) return;
        var draw = new DrawCommand { Mesh = mesh, Part = part, Count = count, Mirrored = places[0].Determinant3 < 0 };
        if (!Prepare(ref draw, material, pass, new(values, null, material))) return;
        draw.Places = Room(count * InstanceRecord.Bytes, InstanceRecord.Bytes);
        for (int i = 0; i < count; i++) MemoryMarshal.Write(memory.AsSpan(draw.Places + i * InstanceRecord.Bytes), new InstanceRecord(places[i], i));
        if (Trace != null) Line($"DrawMany {count} {Named(mesh)} {part} {Described(material, pass, values)}");
        Add(CommandKind.Draw, draws, draw);
    }

    /// <summary>Draws a part of a mesh many times; the shader places them.</summary>
    public void DrawMany(Mesh mesh, int count, Material material, int part = 0, int pass = 0, ShaderValues? values = null) {
        if (count <= 0) return;
        var draw = new DrawCommand { Mesh = mesh, Part = part, Count = count, Places = -1 };
        if (!Prepare(ref draw, material, pass, new(values, null, material))) return;
        if (Trace != null) Line($"DrawMany {count} {Named(mesh)} {part} {Described(material, pass, values)}");
        Add(CommandKind.Draw, draws, draw);
    }

    /// <summary>
    /// Draws as a buffer says: five uint32 from the offset on, which are indices, instances, first index in the mesh, first vertex, first instance.
    /// </summary>
    public void DrawMany(Mesh mesh, GpuBuffer arguments, int offset, Material material, int part = 0, int pass = 0, ShaderValues? values = null) {
        CheckRange(arguments, offset, 20);
        if (offset % 4 != 0) throw new ArgumentException("Arguments begin at a multiple of 4 bytes");
        var draw = new DrawCommand { Mesh = mesh, Part = part, Places = -1, Arguments = arguments, ArgumentsOffset = offset };
        if (!Prepare(ref draw, material, pass, new(values, null, material))) return;
        if (Trace != null) Line($"DrawMany {Named(arguments)}+{offset} {Named(mesh)} {part} {Described(material, pass, values)}");
        Add(CommandKind.Draw, draws, draw);
    }

    /// <summary>Fills the whole target. A material draws the square from (0, 0) to (1, 1), which its shader places; the source is its _MainTex.</summary>
    public void Blit(Texture? source, RenderTexture target, Material? material = null, int pass = 0) {
        if (source != null && source == target) throw new ArgumentException($"\"{target.Name}\" can't be read while it is drawn into");
        var values = source == null ? withoutSource : source.AsSource ??= SourceValues(source);
        material ??= BuiltInGraphics.CopyMaterial;
        var draw = new DrawCommand { Mesh = BuiltInGraphics.Square, Count = 1, Places = -1, Target = target };
        if (Prepare(ref draw, material, pass, new(values, null, material))) {
            if (sets[draw.Values].File.IsError) draw.Places = Keep(BuiltInGraphics.SquareToClip);
            if (Trace != null) {
                var look = material == BuiltInGraphics.CopyMaterial ? "" : " " + Described(material, pass, null);
                Line($"Blit {Named(source)} {Named(target)}{look}");
            }
            Add(CommandKind.Blit, draws, draw);
        }
    }
    static readonly ShaderValues withoutSource = new();

    static ShaderValues SourceValues(Texture source) {
        var values = new ShaderValues();
        values.SetTexture("_MainTex", source);
        return values;
    }

    // ---- copies ----

    /// <summary>Copies all mips and layers of a texture to one of the same shape.</summary>
    public void Copy(Texture source, Texture target) {
        if (source.Width != target.Width || source.Height != target.Height || source.LayerCount != target.LayerCount || source.MipCount != target.MipCount)
            throw new ArgumentException($"{Shape(source)} can't be copied to {Shape(target)}");
        CheckFormats(source, target);
        if (Trace != null) Line($"Copy {Named(source)} {Named(target)}");
        Add(CommandKind.CopyAll, copies, new() { Source = source, Target = target });
    }

    /// <summary>Copies a part of a texture into another one. Both have the same format, or pixels and blocks of the same size.</summary>
    public void Copy(
        Texture source, RectInt part, Texture target, int x, int y,
        int sourceMip = 0, int sourceLayer = 0, int targetMip = 0, int targetLayer = 0) {
        CheckFormats(source, target);
        CheckPlace(source, sourceMip, sourceLayer);
        CheckPlace(target, targetMip, targetLayer);
        Texture2D.CheckPart(source, part, sourceMip, "copy");
        // In blocks, since a block of one side may be a pixel of the other.
        int block = target.Info.Block, across = Blocks(part.Width, source.Info.Block), up = Blocks(part.Height, source.Info.Block);
        if (x < 0 || y < 0 || x % block != 0 || y % block != 0
            || x / block + across > Blocks(target.MipWidth(targetMip), block)
            || y / block + up > Blocks(target.MipHeight(targetMip), block))
            throw new ArgumentException($"Can't copy {part.Width} x {part.Height} pixels to ({x}, {y}) of {Shape(target)}, mip {targetMip}");
        if (part.Width == 0 || part.Height == 0) return;
        if (Trace != null)
            Line($"Copy {Named(source)} {part.X} {part.Y} {part.Width} {part.Height} mip {sourceMip} layer {sourceLayer}"
                + $" to {Named(target)} {x} {y} mip {targetMip} layer {targetLayer}");
        Add(CommandKind.CopyPart, copies, new() {
            Source = source, SourceMip = sourceMip, SourceLayer = sourceLayer, Part = part,
            Target = target, TargetMip = targetMip, TargetLayer = targetLayer, X = x, Y = y,
        });
    }

    /// <summary>Copies bytes from one buffer to another, or within one.</summary>
    public void Copy(GpuBuffer source, int offset, GpuBuffer target, int targetOffset, int bytes) {
        CheckRange(source, offset, bytes);
        CheckRange(target, targetOffset, bytes);
        if (source == target && Math.Abs((long)offset - targetOffset) < bytes) throw new ArgumentException("The two places overlap");
        if (bytes == 0) return;
        if (Trace != null) Line($"Copy {Named(source)}+{offset} {Named(target)}+{targetOffset} {bytes}");
        Add(CommandKind.CopyBuffer, buffers, new() { Source = source, Offset = offset, Target = target, TargetOffset = targetOffset, Bytes = bytes });
    }

    /// <summary>Writes bytes into a buffer.</summary>
    public void Write(GpuBuffer target, byte[] data, int offset = 0) => Write<byte>(target, data, offset);

    /// <summary>Writes values into a buffer, from a byte on.</summary>
    public void Write<T>(GpuBuffer target, ReadOnlySpan<T> data, int offset = 0) where T : unmanaged {
        var bytes = MemoryMarshal.AsBytes(data);
        CheckRange(target, offset, bytes.Length);
        if (bytes.Length == 0) return;
        if (Trace != null) Line($"Write {Named(target)}+{offset} {bytes.Length}");
        int at = Room(bytes.Length, 16);
        bytes.CopyTo(memory.AsSpan(at));
        Add(CommandKind.WriteBuffer, buffers, new() { Offset = at, Target = target, TargetOffset = offset, Bytes = bytes.Length });
    }

    // ---- compute work ----

    /// <summary>Runs so many groups of a kernel.</summary>
    public void Dispatch(ComputeProgram program, int kernel, int groupsX, int groupsY = 1, int groupsZ = 1) {
        if (groupsX <= 0 || groupsY <= 0 || groupsZ <= 0) return;
        Dispatch(program, kernel, new DrawCommand { Groups = (groupsX, groupsY, groupsZ) }, Trace == null ? "" : $"{groupsX} {groupsY} {groupsZ}");
    }

    /// <summary>Runs as many groups as a buffer says: three uint32 from the offset on.</summary>
    public void Dispatch(ComputeProgram program, int kernel, GpuBuffer arguments, int offset = 0) {
        CheckRange(arguments, offset, 12);
        if (offset % 4 != 0) throw new ArgumentException("Arguments begin at a multiple of 4 bytes");
        Dispatch(program, kernel, new DrawCommand { Arguments = arguments, ArgumentsOffset = offset }, Trace == null ? "" : $"{Named(arguments)}+{offset}");
    }

    void Dispatch(ComputeProgram program, int kernel, DrawCommand draw, string groups) {
        if ((uint)kernel >= (uint)program.File.Kernels.Count) throw new ArgumentException($"\"{program.Name}\" has no kernel {kernel}");
        var source = new ValueSource(null, null, program);
        ulong keywords = source.Keywords(program.File);
        if (GlContext.Current is { } context && (draw.Program = program.Programs.Find(context, kernel, keywords)) == null) return;
        draw.Values = Values(program.File, keywords, source, false);
        if (Trace != null) Line($"Dispatch {Named(program)} {program.File.Kernels[kernel].Name} {groups}{Described(program)}");
        Add(CommandKind.Dispatch, draws, draw);
    }

    // ---- recording ----

    /// <summary>Finds the program and keeps the values; false when there is nothing to draw.</summary>
    internal bool Prepare(ref DrawCommand draw, Material material, int pass, in ValueSource source, PassState? state = null) {
        MainThread.Check();
        if (isPooled) throw new ObjectDisposedException(nameof(CommandList));
        if (!draw.Mesh.Alive() || (uint)draw.Part >= (uint)draw.Mesh.PartCount) return false;
        var programs = material.Shader.Programs;
        if ((uint)pass >= (uint)programs.File.Passes.Count) {
            if (!programs.File.IsError) { programs.WarnOfPass(pass); return false; }
            pass = 0;
        }
        bool isOfSlots = draw.Data == Drawables.Data.WithMaterials;
        if (source.FindLook(material, isOfSlots) is { } look && Prepare(ref draw, look, programs, pass, source, state)) return true;
        ulong form = (draw.Mask.Clip != null ? ShaderFile.Clipped : 0) | (draw.IsListed ? ShaderFile.Listed : 0);
        ulong keywords = source.Keywords(programs.File) | form | (draw.Data?.Keywords(programs.File) ?? 0);
        if (GlContext.Current is { } context) {
            draw.Program = programs.Find(context, pass, keywords);
            if (draw.Program == null) {                 // its fault was logged: show the error shader
                programs = Shader.Error.Programs;
                pass = 0;
                keywords = form | source.Keywords(programs.File);
                draw.Program = programs.Find(context, 0, keywords);
                if (draw.Program == null) return false;
            }
        }
        var own = programs.File.Passes[pass].State;
        draw.State = (state == null ? own : state.Over(own)).Read(source);
        if (programs.File.Passes[pass].Fragment == null) draw.State.HideColour = true;
        bool isOfMaterial = source is { Draw: null, Renderer: null, Lightmap: null };
        draw.Values = isOfMaterial
            ? MaterialValues(programs.File, keywords, material, source, isOfSlots)
            : Values(programs.File, keywords, source, isOfSlots);
        return true;
    }

    // Program, state and values are all there. False when the program isn't.
    bool Prepare(ref DrawCommand draw, Look look, ProgramSet programs, int pass, in ValueSource source, PassState? state) {
        var file = programs.File;
        if (pass >= file.Passes.Count || !look.Follow()) return false;
        ulong keywords = look.Keywords | file.GlobalKeywords | (draw.Data?.Keywords(file) ?? 0);
        if (draw.Mask.Clip != null) keywords |= ShaderFile.Clipped;
        if (draw.IsListed) keywords |= ShaderFile.Listed;
        if (look.FindProgram(GlContext.Current!, programs, pass, keywords) is not { } program) return false;
        draw.Program = program;
        draw.State = look.State(pass);
        if (state != null) {
            draw.State = state.Over(file.Passes[pass].State).Read(source);
            draw.State.HideColour |= file.Passes[pass].Fragment == null;
        }
        draw.Values = Values(look, keywords);
        return true;
    }

    int Values(Look look, ulong keywords) {
        if (look.KeptKey == (recording, look.Changes)) {
            if (sets[look.KeptSet].Keywords == keywords) return look.KeptSet;
            sets.Add(sets[look.KeptSet] with { Keywords = keywords });
        } else {
            var place = look.PlaceOn(Shelf(GlContext.Current!));
            var set = new ValueSet {
                File = look.File, Keywords = keywords, Buffer = place.Buffer, Constants = place.Offset, Objects = boundObjects.Count, Zeros = look.Zeros
            };
            if (place.Buffer == 0) {
                set.Constants = Room(look.File.ConstantBytes, 256);
                look.Write(memory.AsSpan(set.Constants, look.File.ConstantBytes));
            }
            foreach (ref readonly var bound in look.Objects) boundObjects.Add(bound);
            sets.Add(set);
        }
        (look.KeptKey, look.KeptSet) = ((recording, look.Changes), sets.Count - 1);
        return look.KeptSet;
    }

    // The values of a material alone are kept once, however many draws follow.
    int MaterialValues(ShaderFile file, ulong keywords, Material material, in ValueSource source, bool isOfSlots) {
        var key = (recording, isOfSlots ? -material.Version : material.Version, ShaderValues.Global.Version);
        if (material.KeptKey == key && sets[material.KeptSet].File == file) {
            if (sets[material.KeptSet].Keywords == keywords) return material.KeptSet;
            sets.Add(sets[material.KeptSet] with { Keywords = keywords });
            return material.KeptSet = sets.Count - 1;
        }
        (material.KeptKey, material.KeptSet) = (key, Values(file, keywords, source, isOfSlots));
        return material.KeptSet;
    }

    int Values(ShaderFile file, ulong keywords, in ValueSource source, bool isOfSlots) {
        var set = new ValueSet { File = file, Keywords = keywords, Constants = -1, Objects = boundObjects.Count };
        if (file.ConstantBytes > 0) {
            set.Constants = Room(file.ConstantBytes, 256);
            var to = memory.AsSpan(set.Constants, file.ConstantBytes);
            to.Clear();
            source.Pack(file, to, isOfSlots);
        }
        foreach (var v in file.Values) {
            if (v.Use < ValueUse.Texture) continue;
            source.Find(v.Id, out _, out var e);
            boundObjects.Add(new() { Object = e.Object, Offset = e.Offset, Bytes = e.Bytes });
        }
        if (Gpu.IsSoftware && set.Constants >= 0)
            set.Zeros = ZeroValues.Of(file, memory.AsSpan(set.Constants, file.ConstantBytes), CollectionsMarshal.AsSpan(boundObjects)[set.Objects..]);
        sets.Add(set);
        return sets.Count - 1;
    }

    internal void AddDraw(in DrawCommand draw) => Add(CommandKind.Draw, draws, draw);

    void Add<T>(CommandKind kind, List<T> to, in T command) {
        MainThread.Check();
        if (isPooled) throw new ObjectDisposedException(nameof(CommandList));
        if (commands.Count == 0) recorded++;
        commands.Add((kind, to.Count));
        to.Add(command);
        if (isImmediate) Run();
    }

    /// <summary>A place in the memory of the list, which goes to the GPU when it runs.</summary>
    internal int Room(int bytes, int alignment) {
        int at = (used + alignment - 1) & -alignment;   // a power of two
        if (at + bytes > memory.Length) Array.Resize(ref memory, Math.Max(at + bytes, memory.Length * 2));
        used = at + bytes;
        return at;
    }
    internal Span<byte> Memory(int at, int bytes) => memory.AsSpan(at, bytes);

    // The shader places what is drawn many times at one place.
    int Keep(in Matrix4 place, int count = 1) {
        int at = Room(count * InstanceRecord.Bytes, InstanceRecord.Bytes);
        MemoryMarshal.Cast<byte, InstanceRecord>(memory.AsSpan(at, count * InstanceRecord.Bytes)).Fill(new(place, 0));
        return at;
    }

    // ---- checks and texts ----

    static void CheckRange(GpuBuffer buffer, int offset, int bytes) {
        if (offset < 0 || bytes < 0 || (long)offset + bytes > buffer.Bytes)
            throw new ArgumentException($"{bytes} bytes at {offset}: buffer \"{buffer.Name}\" has {buffer.Bytes}");
    }
    static void CheckFormats(Texture source, Texture target) {
        if (source.Format != target.Format && source.Info.Bytes != target.Info.Bytes)
            throw new ArgumentException($"{Shape(source)} can't be copied to {Shape(target)}: their pixels differ in size");
    }
    static void CheckPlace(Texture texture, int mip, int layer) {
        if ((uint)mip >= (uint)texture.MipCount || (uint)layer >= (uint)texture.LayerCount)
            throw new ArgumentException($"{Shape(texture)} has no mip {mip} of layer {layer}");
    }
    static int Blocks(int pixels, int block) => (pixels + block - 1) / block;
    static string Shape(Texture t) => $"\"{t.Name}\" ({t.Format}, {t.Width} x {t.Height}, {t.LayerCount} layers, {t.MipCount} mips)";

    internal void Line(string text) => lines.Add(text);
    static string Named(Asset? asset) => asset == null ? "none" : asset.Name.Length > 0 ? asset.Name : asset.GetType().Name;

    /// <summary>Material, pass and the given values, for <see cref="Trace"/>.</summary>
    internal static string Described(Material material, int pass, ShaderValues? values) {
        var shader = material.Shader;
        var name = material.Name.Length > 0 ? material.Name : shader.Name;
        var drawn = pass < shader.PassCount ? shader.PassName(pass) : $"{pass}";
        return $"{name}/{drawn}{Described(material)}{(values == null ? "" : Described(values))}";
    }

    static string Described(ShaderValues values) {
        var text = new System.Text.StringBuilder();
        foreach (var e in values.Entries) {
            if (ValueName.TextOf(e.Id).StartsWith("engine_", StringComparison.Ordinal)) continue;
            text.Append(' ').Append(ValueName.TextOf(e.Id)).Append('=');
            if (e.Count == 0) text.Append(Named(e.Object as Asset));
            else if (e.Count == 1) text.Append(CultureInfo.InvariantCulture, $"{(e.Kind == ValueKind.Int ? values.GetInt(e.Id) : values.GetFloat(e.Id))}");
            else if (e.Count > 4) text.Append($"[{e.Count / e.Width}]");
            else text.Append(CultureInfo.InvariantCulture, $"{(Colour)values.GetVector(e.Id)}");
        }
        foreach (var k in values.KeywordList) text.Append(' ').Append(k);
        return text.ToString();
    }
}
