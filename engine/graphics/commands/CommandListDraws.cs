using System.Runtime.InteropServices;
using Silk.NET.OpenGL;

namespace Engine.Graphics;

public sealed unsafe partial class CommandList {
    // Fewer aren't worth the others' turn. Of what one call could draw, a part for each is left.
    const int WorthHelp = 30_000, MostTogether = 15_000;

    // A draw for which nothing is left to make or to send: any connection can do it.
    struct ReadyDraw {
        public DrawCommand Command;
        public ShaderProgram Program;
        public ValueSet Set;
        public (long Recording, int Values) Key;        // by which a connection knows whether the values are bound
        public VertexArray Vertices;
        public int Stride;                              // of its instances
        public PrimitiveType Kind;
        public DrawArguments First;
        public GpuStream.Place All;                     // of the arguments, when it takes others along
        public int Others, Corners;
    }

    static readonly List<ReadyDraw> ready = [];
    static int turn;                                    // rises when those that are ready have been drawn

    // Takes along those of the following commands that one call can draw too, and gives their number.
    int RunDraw(GlContext context, in DrawCommand draw, GpuStream.Place place, int next) {
        if (!GetReady(context, draw, place, next, int.MaxValue, out var one)) return 0;
        Draw(context, one, place);
        return one.Others;
    }

    bool GetReady(GlContext context, in DrawCommand given, GpuStream.Place place, int next, int most, out ReadyDraw one) {
        one = default;
        var draw = given;
        var mesh = draw.Mesh!;
        if (draw.Arguments != null) mesh.StandAlone();  // they count from its first index
        if (!mesh.Prepare()) return false;
        var (set, key) = (sets[draw.Values], (recording, draw.Values));
        if (mesh.IsBroken) {
            var form = BuiltInGraphics.ErrorForm(context, set.Keywords & (ShaderFile.Clipped | ShaderFile.Listed));
            if (form.Program == null || !form.Mesh.Prepare()) return false;
            (mesh, draw.Program, draw.Part, draw.Arguments, draw.State) = (form.Mesh, form.Program, 0, null, form.State);
            draw.Count = Math.Max(1, draw.Count);
            (set, key) = (new() { File = form.File, Constants = -1 }, default);
        }
        int count = mesh.IndexCount(draw.Part);
        if (count == 0 && draw.Arguments == null || draw.Part >= mesh.PartCount || draw.Arguments is { GlId: 0 }) return false;
        SendCamera(context);
        var program = draw.Program!;
        if (ViewLight.Current == null && program is { ReadsLight: true, IsToldDark: false }) {
            program.IsToldDark = true;
            Log.Warning($"\"{set.File.Name}\" reads the light of a view, and \"{name}\" draws it where there is none: it may look like anything");
        }
        if (program.Shorter is { } shorter && !mesh.IsBroken) program = shorter.Find(context, program, set.Zeros | (ViewLight.Current?.Zeros ?? 0));
        int stride = draw.Places < 0 ? 0 : draw.IsListed ? 4 : InstanceRecord.Bytes;
        one = new() {
            Command = draw, Program = program, Set = set, Key = key, Vertices = mesh.VertexSource, Stride = stride,
            Kind = mesh.IsLines(draw.Part) ? PrimitiveType.Lines : PrimitiveType.Triangles,
        };
        GpuMemory.Draws++;
        if (draw.Arguments != null) return true;
        one.First = Arguments(mesh, draw, place, stride);
        one.Corners = count * draw.Count;
        if (stride == 0 || mesh.IsBroken || set.File.Writes || next <= 0) return true;
        while (next + one.Others < commands.Count && one.Corners < most && Joins(draw, mesh, commands[next + one.Others])) {
            ref readonly var other = ref CollectionsMarshal.AsSpan(draws)[commands[next + one.Others++].Index];
            one.Corners += other.Mesh!.IndexCount(other.Part) * other.Count;
        }
        if (one.Others == 0) return true;
        one.All = Stream(context).Take((one.Others + 1) * sizeof(DrawArguments), 4, out var to);
        *(DrawArguments*)to = one.First;
        for (int i = 0; i < one.Others; i++) {
            ref readonly var other = ref CollectionsMarshal.AsSpan(draws)[commands[next + i].Index];
            ((DrawArguments*)to)[i + 1] = Arguments(other.Mesh!, other, place, stride);
        }
        return true;
    }

    void Draw(GlContext context, in ReadyDraw one, GpuStream.Place place) {
        if (sharing == null) {
            BindAll(context, one, place);
            Submit(context.Gl, one);
        } else {
            // The driver looks through what all connections have bound whenever one binds something, and makes what it needs of a program: both at the
            // draw that comes next. So these come one at a time, and do nearly nothing.
            lock (binding) {
                BindAll(context, one, place);
                var first = one.First with { Indices = Math.Min(3, one.First.Indices), Instances = 1 };
                Submit(context.Gl, one.Kind, first);
            }
            // It notes what is bound only at the first triangle that is seen, which may come later: by then nobody may look there any more.
            inStep.SignalAndWait();
            Submit(context.Gl, one);
            inStep.SignalAndWait();
        }
        if (one.Set.File.Writes) context.Gl.MemoryBarrier(MemoryBarrierMask.AllBarrierBits);
    }

    void BindAll(GlContext context, in ReadyDraw one, GpuStream.Place place) {
        var (gl, program) = (context.Gl, one.Program);
        ref readonly var draw = ref one.Command;
        UseCamera(context);
        ViewLight.Current?.Use(context);
        context.UseProgram(program.Id);
        if (one.Key == default || context.Values != one.Key) {
            Bind(context, one.Set, place);
            context.Values = one.Key;
        }
        context.UseState(draw.State, draw.Mask, draw.Mirrored != viewIsMirrored && draw.Target == null);
        if (draw.Mask.Clip is { } clip) program.SetClip(gl, clip);
        if (draw.Data is { Buffer: not 0 } data) {
            if (context.IsSoftware) context.UseTexels(GlslWriter.DataStorage, data.Buffer, SizedInternalFormat.Rgba32ui, 0, 0);
            else context.UseStorage(GlslWriter.DataStorage, data.Buffer, 0, 0);
        }
        if ((one.Set.Keywords & ShaderFile.HasValues) != 0) program.SetAddresses(gl, one.Set.File, draw.Data!);
        one.Vertices.Use(context, place, one.Stride);
    }

    static void Submit(GL gl, in ReadyDraw one) {
        ref readonly var draw = ref one.Command;
        if (draw.Arguments != null) {
            gl.BindBuffer(BufferTargetARB.DrawIndirectBuffer, draw.Arguments.GlId);
            gl.DrawElementsIndirect(one.Kind, DrawElementsType.UnsignedInt, (void*)draw.ArgumentsOffset);
        } else if (one.Others == 0) Submit(gl, one.Kind, one.First);
        else {
            gl.BindBuffer(BufferTargetARB.DrawIndirectBuffer, one.All.Buffer);
            gl.MultiDrawElementsIndirect(one.Kind, DrawElementsType.UnsignedInt, (void*)one.All.Offset, (uint)one.Others + 1, 0);
        }
    }

    static void Submit(GL gl, PrimitiveType kind, in DrawArguments draw) =>
        gl.DrawElementsInstancedBaseVertexBaseInstance(kind, draw.Indices, DrawElementsType.UnsignedInt,
            (void*)(draw.FirstIndex * 4L), draw.Instances, draw.FirstVertex, draw.FirstInstance);

    // ---- several connections, where there is no graphics card ----

    static readonly Action<DrawHelper> drawShare = static helper => sharing!.DrawShare(helper);
    static readonly Lock binding = new();
    static readonly Barrier inStep = new(0);            // all who draw bind, then all draw
    static readonly SemaphoreSlim shown = new(0);       // the share of the main thread
    static readonly int[] ends = new int[GlContext.MostConnections];
    static CommandList? sharing;
    static GpuStream.Place sharedPlace;

    // All draws from a command on whose order doesn't matter. Gives the number of commands after the first that are done.
    int RunDraws(GlContext context, int first, GpuStream.Place place) {
        int i = first;
        ready.Clear();                                                  // a fault may have left some
        bool hasDepth = DepthOfTarget is { HasDepth: true };            // else the last one stays in the picture
        for (; hasDepth && i < commands.Count && commands[i].Kind == CommandKind.Draw && IsInAnyOrder(draws[commands[i].Index]); i++) {
            if (!GetReady(context, draws[commands[i].Index], place, i + 1, MostTogether, out var one)) continue;
            i += one.Others;
            if ((one.Set.Keywords & ShaderFile.HasValues) != 0) {
                // Where its values lie is told to the program itself, so for all who draw with it.
                if (!one.Program.MayTell(turn, one.Command.Data!)) DrawReady(context, place);
                one.Program.MayTell(turn, one.Command.Data!);
                one.Program.SetAddresses(context.Gl, one.Set.File, one.Command.Data!);
            }
            AddParts(one);
        }
        if (i == first) return RunDraw(context, draws[commands[i].Index], place, i + 1);
        DrawReady(context, place);
        return i - first - 1;
    }

    void DrawReady(GlContext context, GpuStream.Place place) {
        // Ground and grass, which their shaders place, cover much of the picture: pixels are what they cost, and these take longer in several parts.
        long corners = 0;
        foreach (ref readonly var one in CollectionsMarshal.AsSpan(ready)) if (one.Stride > 0) corners += one.Corners;
        if (corners >= WorthHelp && context.Helpers.Length > 0) Share(context, place, corners);
        else foreach (ref readonly var one in CollectionsMarshal.AsSpan(ready)) Draw(context, one, place);
        ready.Clear();
        turn++;
    }

    // Many of a kind are several draws, so that nobody gets them all: some of them each or, in a batch, a part of the triangles.
    static void AddParts(ReadyDraw one) {
        var whole = one.First;
        uint parts = one.Others > 0 || one.Stride == 0 || one.Kind == PrimitiveType.Lines ? 1 : (uint)(one.Corners + MostTogether - 1) / MostTogether;
        bool bringsRecords = one.Stride == InstanceRecord.Bytes;        // numbers of a batch can't leave what stands before them
        uint all = bringsRecords ? whole.Instances : whole.Indices / 3, done = 0;
        if (parts < 2 || all < 2) { ready.Add(one); return; }
        parts = Math.Min(parts, all);
        for (uint i = 0; i < parts; i++) {
            uint next = all * (i + 1) / parts, count = next - done;
            if (bringsRecords) (one.First.FirstInstance, one.First.Instances) = (whole.FirstInstance + done, count);
            else (one.First.FirstIndex, one.First.Indices) = (whole.FirstIndex + done * 3, count * 3);
            one.Corners = (int)(one.First.Instances * one.First.Indices);
            ready.Add(one);
            done = next;
        }
    }

    // Whatever is nearest stays in the picture.
    bool IsInAnyOrder(in DrawCommand draw) =>
        draw.State is { DepthWrite: true, DepthTest: 2 or 4, BlendSource: 1, BlendTarget: 0, StencilTest: 0 }
        && draw.Mask is { Clip: null, Step: MaskStep.None } && draw.Arguments == null
        && !sets[draw.Values].File.Writes;

    void Share(GlContext context, GpuStream.Place place, long corners) {
        var all = CollectionsMarshal.AsSpan(ready);
        var helpers = context.Helpers;
        (sharing, sharedPlace) = (this, place);
        long done = 0;
        int part = 0;
        for (int i = 0; i < all.Length; i++) {
            if (i == 0 || all[i].Key != all[i - 1].Key) MakeBound(all[i].Set);
            if (all[i].Stride > 0) done += all[i].Corners;              // the others aren't among those corners
            while (part < helpers.Length && done >= corners * (part + 1) / (helpers.Length + 1)) ends[part++] = i + 1;
        }
        ends[helpers.Length] = all.Length;
        context.Gl.Finish();                            // what came before lies in the picture
        inStep.AddParticipants(helpers.Length + 1);
        foreach (var helper in helpers) helper.Begin(drawShare);
        try {
            foreach (ref readonly var one in all[..ends[0]]) Draw(context, one, place);
        } finally {                                     // they wait for each other, whatever happens
            inStep.RemoveParticipant();
            context.Gl.Finish();
            shown.Release();
            helpers[^1].WaitUntilShown();
            sharing = null;
        }
    }

    // One after the other they fill in their pixels, for which the driver has all cores: corners are what they do side by side.
    void DrawShare(DrawHelper helper) {
        var context = helper.Context;
        uint target = RenderTexture.MakeFramebuffer(context.Gl, colourTarget, DepthOfTarget, targetMip);
        context.UseTarget(target);
        context.UseViewport(viewport.X, viewport.Y, viewport.Width, viewport.Height);
        try {
            foreach (ref readonly var one in CollectionsMarshal.AsSpan(ready)[ends[context.Number - 1]..ends[context.Number]]) Draw(context, one, sharedPlace);
        } finally {
            inStep.RemoveParticipant();
            if (context.Number == 1) shown.Wait(); else GlContext.Current!.Helpers[context.Number - 2].WaitUntilShown();
            context.Gl.Finish();
            context.UseTarget(0);
            context.Gl.DeleteFramebuffer(target);
        }
    }

    static RenderTexture? DepthOfTarget => depthTarget.Alive() ? depthTarget : targetMip > 0 ? null : colourTarget;

    // So that the others only bind what is there.
    void MakeBound(in ValueSet set) {
        if (set.Constants < 0) { _ = Nothing.GlId; return; }
        int at = set.Objects;
        foreach (var v in set.File.BoundValues) {
            var given = objects[at++].Object;
            if (v.Use == ValueUse.Texture) _ = TextureFor(v, given).GlId;
            else if (given is GpuBuffer buffer && buffer.Alive()) _ = buffer.GlId;
            else _ = Nothing.GlId;
        }
    }
}
