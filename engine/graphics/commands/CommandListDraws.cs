using System.Runtime.InteropServices;
using Silk.NET.OpenGL;

namespace Engine.Graphics;

public sealed unsafe partial class CommandList {
    // Without a graphics card the driver works out corners on this thread and fills pixels on all others, but only once it is told to begin:
    // after so many corners it is, and does the one beside the other.
    const int CornersAtOnce = 50_000;
    static int waitingCorners;

    // Without a graphics card a draw that the driver would first translate a program for is put off: "Translate" then runs the rest of the list without
    // drawing, to find all such draws in it, has their programs translated at once, and the list goes on with the draw that was put off.
    const int PutOff = -1;
    static bool isSearching;

    // Takes along those of the following commands that one call can draw too, and gives their number.
    int RunDraw(GlContext context, in DrawCommand given, GpuStream.Place place, int next) {
        var draw = given;
        var mesh = draw.Mesh!;
        if (draw.Arguments != null) mesh.StandAlone();  // they count from its first index
        if (!mesh.Prepare()) return 0;
        var (set, key) = (sets[draw.Values], (recording, draw.Values));
        if (mesh.IsBroken) {
            var form = BuiltInGraphics.ErrorForm(context, set.Keywords & (ShaderFile.Clipped | ShaderFile.Listed));
            if (form.Program == null || !form.Mesh.Prepare()) return 0;
            (mesh, draw.Program, draw.Part, draw.Arguments, draw.State) = (form.Mesh, form.Program, 0, null, form.State);
            draw.Count = Math.Max(1, draw.Count);
            (set, key) = (new() { File = form.File, Constants = -1 }, default);
        }
        int count = mesh.IndexCount(draw.Part);
        if (count == 0 && draw.Arguments == null || draw.Part >= mesh.PartCount || draw.Arguments is { GlId: 0 }) return 0;
        SendCamera(context);
        var program = draw.Program!;
        if (ViewLight.Current == null && program is { ReadsLight: true, IsToldDark: false }) {
            program.IsToldDark = true;
            Log.Warning($"\"{set.File.Name}\" reads the light of a view, and \"{name}\" draws it where there is none: it may look like anything");
        }
        int stride = draw.Places < 0 ? 0 : draw.IsListed ? 4 : InstanceRecord.Bytes;
        var kind = mesh.IsLines(draw.Part) ? PrimitiveType.Lines : PrimitiveType.Triangles;
        BindAll(context, draw, set, key, place);
        mesh.VertexSource.Use(context, place, stride);
        var shorter = program;
        if (program.Shorter is { } all && !mesh.IsBroken) shorter = all.Find(context, program, set.Zeros | (ViewLight.Current?.Zeros ?? 0));
        if (context.Translations is { } translations && !set.File.Writes) {
            if (Choose(context, translations, draw, program, shorter, mesh.VertexSource, stride, kind) is not { } chosen) return PutOff;
            program = chosen;
        } else program = shorter;
        if (isSearching) return 0;
        UseProgram(context, draw, program, set);
        GpuMemory.Draws++;
        int others = 0;
        if (draw.Arguments != null) {
            context.Gl.BindBuffer(BufferTargetARB.DrawIndirectBuffer, draw.Arguments.GlId);
            context.Gl.DrawElementsIndirect(kind, DrawElementsType.UnsignedInt, (void*)draw.ArgumentsOffset);
        } else {
            var first = Arguments(mesh, draw, place, stride);
            waitingCorners += count * draw.Count;
            if (stride > 0 && !mesh.IsBroken && !set.File.Writes && next > 0)
                while (next + others < commands.Count && Joins(draw, mesh, commands[next + others])) others++;
            if (others > 0) SubmitAll(context, kind, first, CollectionsMarshal.AsSpan(commands).Slice(next, others), place, stride);
            else context.Gl.DrawElementsInstancedBaseVertexBaseInstance(kind, first.Indices, DrawElementsType.UnsignedInt,
                (void*)(first.FirstIndex * 4L), first.Instances, first.FirstVertex, first.FirstInstance);
        }
        if (set.File.Writes) context.Gl.MemoryBarrier(MemoryBarrierMask.AllBarrierBits);
        if (context.IsSoftware && waitingCorners > CornersAtOnce) {
            context.Gl.Flush();
            context.Fences.Hold();
            waitingCorners = 0;
        }
        return others;
    }

    // A shorter program in place of the whole one, once the driver has translated it for such draws. None: it would translate the whole one now.
    static ShaderProgram? Choose(
        GlContext context, Translations translations, in DrawCommand draw, ShaderProgram whole, ShaderProgram shorter,
        VertexArray vertices, int stride, PrimitiveType shape) {
        var target = RenderTexture.KindOf(colourTarget, depthTarget.Alive() ? depthTarget : null, boundMip);
        int shadow = ViewLight.Current?.ShadowMap?.Kind ?? 0;
        int kind = HashCode.Combine(context.TextureKinds, shadow, context.StateKind, target, vertices.Kind, stride, shape);
        int ofShorter = HashCode.Combine(shorter.Number, kind);
        kind = HashCode.Combine(whole.Number, kind);
        if (shorter != whole) {
            bool isReady = translations.IsReady(ofShorter);
            var (next, number) = isReady ? (whole, kind) : (shorter, ofShorter);          // the whole one, too: with other weather it is needed at once
            if (translations.IsNew(number) && translations.IsFree) translations.Begin(OrderOf(number, next, draw));
            if (isReady) return shorter;
        }
        if (!translations.IsNew(kind)) return whole;
        if (!isSearching) return null;
        translations.Add(OrderOf(kind, whole, draw));
        return whole;

        Translations.Order OrderOf(int number, ShaderProgram program, in DrawCommand draw) {
            var copy = ProgramCache.Copy(context.Gl, context.Awaken(program));
            return new(number, copy, context.Textures, vertices.From(0, 0), stride, shape, draw.State, draw.Mask, target);
        }
    }

    void BindAll(GlContext context, in DrawCommand draw, in ValueSet set, (long, int) key, GpuStream.Place place) {
        UseCamera(context);
        ViewLight.Current?.Use(context);
        if (key == default || context.Values != key) {
            Bind(context, set, place);
            context.Values = key;
        }
        context.UseState(draw.State, draw.Mask, draw.Mirrored != viewIsMirrored && draw.Target == null);
        if (draw.Data is { Buffer: not 0 } data) {
            if (context.IsSoftware) context.UseTexels(GlslWriter.DataStorage, data.Buffer, SizedInternalFormat.Rgba32ui, 0, 0);
            else context.UseStorage(GlslWriter.DataStorage, data.Buffer, 0, 0);
        }
    }

    static void UseProgram(GlContext context, in DrawCommand draw, ShaderProgram program, in ValueSet set) {
        context.UseProgram(program, draws: true);
        if (draw.Mask.Clip is { } clip) program.SetClip(context.Gl, clip);
        if ((set.Keywords & ShaderFile.HasValues) != 0) program.SetAddresses(context.Gl, set.File, draw.Data!);
    }

    void SubmitAll(
        GlContext context, PrimitiveType kind, in DrawArguments first, ReadOnlySpan<(CommandKind Kind, int Index)> others, GpuStream.Place place, int stride) {
        var all = Stream(context).Take((others.Length + 1) * sizeof(DrawArguments), 4, out var to);
        *(DrawArguments*)to = first;
        for (int i = 0; i < others.Length; i++) {
            ref readonly var other = ref CollectionsMarshal.AsSpan(draws)[others[i].Index];
            ((DrawArguments*)to)[i + 1] = Arguments(other.Mesh!, other, place, stride);
            waitingCorners += other.Mesh!.IndexCount(other.Part) * other.Count;
        }
        context.Gl.BindBuffer(BufferTargetARB.DrawIndirectBuffer, all.Buffer);
        context.Gl.MultiDrawElementsIndirect(kind, DrawElementsType.UnsignedInt, (void*)all.Offset, (uint)others.Length + 1, 0);
    }
}
