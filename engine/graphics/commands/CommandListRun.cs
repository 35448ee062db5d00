/*
 * Replays the recorded commands of a list as OpenGL calls. Execute writes the memory of the list
 * into the stream as one piece, and Run then walks the commands in order, adding the place of that
 * piece to the offsets they carry. Target, viewport and camera commands only change static state,
 * which UseTarget and SendCamera bring to OpenGL when a later command needs it; it lasts from list
 * to list until EndFrame resets the targets. A draw or blit that answers PutOff makes Translate
 * search the rest of the list first, and is then run again.
 */
using System.Runtime.InteropServices;
using Silk.NET.OpenGL;

namespace Engine.Graphics;

public sealed unsafe partial class CommandList {
    // What stays set from one command to the next, and from one list to another.
    static RenderTexture? colourTarget, depthTarget;
    static int boundMip;
    static RectInt viewport;
    static Matrix4 view = Matrix4.Identity, projection = Matrix4.Identity;
    /// <summary>
    /// Whatever changes the view, projection or viewport must set cameraIsOld, or SendCamera keeps
    /// the constants it wrote before.
    /// </summary>
    static bool cameraIsOld = true, viewIsMirrored;
    static GpuStream.Place camera;                      // its constants

    static readonly Dictionary<string, byte[]> names = [];              // of lists, as graphics debuggers want them
    static GpuStream? stream;
    static GpuShelf? shelf;
    static int streamGeneration;
    static GpuBuffer? nothing;                          // read in place of buffers that were not set

    internal static GpuStream Stream(GlContext context) {
        FollowContext(context);
        return stream!;
    }

    /// <summary>Where constants stay from frame to frame.</summary>
    internal static GpuShelf Shelf(GlContext context) {
        FollowContext(context);
        return shelf!;
    }

    /// <summary>
    /// Stream and shelf belong to one context. When the generation has moved on both are built
    /// anew, and the camera counts as old because its place lay in the former stream.
    /// </summary>
    static void FollowContext(GlContext context) {
        if (streamGeneration == GlContext.Generation) return;
        stream = new(context.Gl, context.Fences);
        shelf = new(context.Gl, context.Fences);
        streamGeneration = GlContext.Generation;
        cameraIsOld = true;
    }

    /// <summary>At the end of a frame: the memory of its commands may be used again, and the next one begins with the screen.</summary>
    internal static void EndFrame() {
        if (GlContext.Current is { } context) {
            Stream(context).EndFrame();
            MeshStretch.EndFrame();
            Look.EndFrame();
            Shelf(context).EndFrame(isAllRun: recorded == 0);
            context.Translations?.EndFrame();
        }
        ViewLight.EndFrame();
        (colourTarget, depthTarget, boundMip, viewport) = (null, null, 0, default);
    }

    /// <summary>
    /// Lets go of the objects held statically. The buffer for missing ones is made again when it is
    /// next asked for.
    /// </summary>
    internal static void Forget() {
        (colourTarget, depthTarget, nothing, Trace) = (null, null, null, null);
        Look.Forget();
    }

    void Execute() {
        // The trace gets its lines even when the list is empty or there is no context to run it.
        if (Trace is { } trace) trace.AddRange(lines);
        if (commands.Count == 0 || GlContext.Current is not { } context) return;
        var gl = context.Gl;
        if (name.Length > 0) {
            if (!names.TryGetValue(name, out var text)) names.Add(name, text = System.Text.Encoding.UTF8.GetBytes(name));
            // The length is passed along, so the text needs no closing zero.
            fixed (byte* from = text) gl.PushDebugGroup(DebugSource.DebugSourceApplication, 0, (uint)text.Length, from);
        }
        // One write serves the whole list. With the piece at 4096, what a command keeps at 64 is
        // read from 4160.
        var place = used > 0 ? Stream(context).Write(memory.AsSpan(0, used)) : default;
        Run(context, place, 0);
        if (name.Length > 0) gl.PopDebugGroup();
    }

    /// <summary>
    /// Starts at any command, so that Translate can search from the one that was put off.
    /// </summary>
    void Run(GlContext context, GpuStream.Place place, int from) {
        var gl = context.Gl;
        for (int i = from; i < commands.Count; i++) {
            var (kind, index) = commands[i];
            if (kind != CommandKind.Draw) context.Values = default;
            // A search touches no contents: clears, copies, buffer writes and dispatches are left
            // out. Target, viewport and camera still count, as the draws after them depend on
            // them.
            if (isSearching && kind is not (CommandKind.Target or CommandKind.Viewport or CommandKind.Camera or CommandKind.Draw or CommandKind.Blit)) continue;
            switch (kind) {
                case CommandKind.Target: {
                    var t = targets[index];
                    (colourTarget, depthTarget, boundMip) = (t.Colour, t.Depth, t.Mip);
                    // At least one of the two must be set. The viewport becomes the whole mip, so
                    // a smaller one has to be recorded after its target.
                    var size = (t.Colour ?? t.Depth)!;
                    viewport = new(0, 0, size.MipWidth(t.Mip), size.MipHeight(t.Mip));
                    cameraIsOld = true;
                    break;
                }
                case CommandKind.Viewport: viewport = targets[index].Viewport; cameraIsOld = true; break;
                // With a positive projection, a turned view of determinant 1 counts as mirrored,
                // and one of determinant -1 or the identity doesn't. A projection that flips one
                // axis turns each answer round; one that flips both changes nothing.
                case CommandKind.Camera:
                    (view, projection, cameraIsOld) = (targets[index].View, targets[index].Projection, true);
                    // A view looks along -Z, which mirrors once. One without any turn shows flat things as they lie.
                    viewIsMirrored = (view.Determinant3 > 0 && view != Matrix4.Identity) != projection[0, 0] * projection[1, 1] < 0;
                    break;
                case CommandKind.Clear: RunClear(context, targets[index]); break;
                case CommandKind.Draw:
                    if (!UseTarget(context)) break;
                    // The result says how many of the following commands were drawn along with
                    // this one. With 3 taken at command 5, the loop goes on at 9.
                    int taken = RunDraw(context, draws[index], place, i + 1);
                    if (taken == PutOff) { Translate(context, place, i); taken = RunDraw(context, draws[index], place, i + 1); }
                    i += taken;
                    break;
                case CommandKind.Blit:
                    if (RunBlit(context, draws[index], place) != PutOff) break;
                    Translate(context, place, i);
                    RunBlit(context, draws[index], place);
                    break;
                case CommandKind.CopyAll: RunCopyAll(gl, copies[index]); break;
                case CommandKind.CopyPart: {
                    var c = copies[index];
                    Copy(gl, c.Source, c.SourceMip, c.SourceLayer, c.Part, c.Target, c.TargetMip, c.TargetLayer, c.X, c.Y, 1);
                    break;
                }
                case CommandKind.CopyBuffer: {
                    var b = buffers[index];
                    context.Fences.Hold();
                    if (b.Source!.GlId != 0 && b.Target.GlId != 0)
                        gl.CopyNamedBufferSubData(b.Source.GlId, b.Target.GlId, b.Offset, b.TargetOffset, (nuint)b.Bytes);
                    break;
                }
                // The bytes were recorded into the memory of the list, so they come out of the
                // stream and are copied on the GPU, in order with the other commands.
                case CommandKind.WriteBuffer: {
                    var b = buffers[index];
                    context.Fences.Hold();
                    if (b.Target.GlId != 0) gl.CopyNamedBufferSubData(place.Buffer, b.Target.GlId, place.Offset + b.Offset, b.TargetOffset, (nuint)b.Bytes);
                    break;
                }
                case CommandKind.Dispatch: RunDispatch(context, draws[index], place); break;
            }
        }
    }

    // Looks ahead for all that the driver will translate, and has it done at once.
    void Translate(GlContext context, GpuStream.Place place, int from) {
        // The search moves the same static state as a real run. It is put back afterwards, so that
        // the command put off meets the targets and camera it had.
        var before = (colourTarget, depthTarget, boundMip, viewport, view, projection, viewIsMirrored);
        isSearching = true;
        // Without the finally, an exception would leave the search on, and runs after it would
        // skip their clears and copies.
        try { Run(context, place, from); } finally { isSearching = false; }
        (colourTarget, depthTarget, boundMip, viewport, view, projection, viewIsMirrored) = before;
        (cameraIsOld, context.Values) = (true, default);
        context.Translations!.Run();
    }

    /// <summary>
    /// False means that there is nothing to draw into, and the callers then leave their command
    /// out. With no target set it takes the whole screen.
    /// </summary>
    static bool UseTarget(GlContext context) {
        if (colourTarget == null && depthTarget == null) {
            colourTarget = RenderTexture.Screen;
            viewport = new(0, 0, colourTarget.Width, colourTarget.Height);
        }
        // The colour target decides when there is one: if it is destroyed nothing is drawn, even
        // with a living depth target.
        if (!(colourTarget ?? depthTarget).Alive()) return false;
        // A search needs only the answer, so no framebuffer is bound for it.
        if (isSearching) return true;
        // A destroyed depth target is left out, and the colour is drawn without it.
        uint framebuffer = RenderTexture.Framebuffer(colourTarget, depthTarget.Alive() ? depthTarget : null, boundMip);
        if (framebuffer == 0) return false;
        context.UseTarget(framebuffer);
        context.UseViewport(viewport.X, viewport.Y, viewport.Width, viewport.Height);
        return true;
    }

    static void RunClear(GlContext context, in TargetCommand clear) {
        if (!UseTarget(context)) return;
        // Clearing obeys the write masks, so one left shut by an earlier draw would keep old
        // contents.
        context.OpenMasks();
        if (clear.ClearColour is { } given && colourTarget != null) {
            var c = colourTarget.IsLinear ? given : given.Linear;
            // OpenGL leaves the result undefined when an integer target is cleared with floats.
            // The casts cut off fractions: 2.7 becomes 2.
            if (colourTarget.Info.IsInteger) {
                var whole = stackalloc uint[] { (uint)c.R, (uint)c.G, (uint)c.B, (uint)c.A };
                context.Gl.ClearBuffer(BufferKind.Color, 0, whole);
            } else {
                var parts = stackalloc float[] { c.R, c.G, c.B, c.A };
                context.Gl.ClearBuffer(BufferKind.Color, 0, parts);
            }
        }
        // Depth and stencil are both set to 0 in one call, also when there is no colour target.
        if (clear.ClearDepth) context.Gl.ClearBuffer(GLEnum.DepthStencil, 0, 0f, 0);
    }

    /// <summary>
    /// Writes the constants once for all commands that share a view, projection and viewport. It
    /// has to come before UseCamera, which binds whatever place was written last.
    /// </summary>
    static void SendCamera(GlContext context) {
        if (!cameraIsOld) return;
        cameraIsOld = false;
        camera = Stream(context).Take(sizeof(CameraConstants), 256, out var to);
        *(CameraConstants*)to = new(view, projection, viewport);
    }

    // As the GPU reads them.
    struct DrawArguments { public uint Indices, Instances, FirstIndex; public int FirstVertex; public uint FirstInstance; }

    /// <summary>
    /// Also counts for the statistics: 36 indices drawn 10 times make 360 vertices and 120
    /// triangles, while lines add vertices only. The first instance is counted in strides from the
    /// start of the buffer: offset 1024 and places at 128 with a stride of 64 give 18. The sum must
    /// be a multiple of the stride, as the division drops the rest.
    /// </summary>
    static DrawArguments Arguments(Mesh mesh, in DrawCommand draw, GpuStream.Place place, int stride) {
        int count = mesh.IndexCount(draw.Part);
        if (!mesh.IsLines(draw.Part)) GpuMemory.Triangles += (long)count / 3 * draw.Count;
        GpuMemory.Vertices += (long)count * draw.Count;
        return new() {
            Indices = (uint)count, Instances = (uint)draw.Count, FirstIndex = (uint)mesh.FirstIndex(draw.Part), FirstVertex = mesh.FirstVertex,
            FirstInstance = stride == 0 ? 0 : (uint)((place.Offset + draw.Places) / stride)
        };
    }

    // Everything but the mesh and the places is the same, and the mesh lies in the same buffers.
    bool Joins(in DrawCommand draw, Mesh mesh, (CommandKind Kind, int Index) command) {
        if (command.Kind != CommandKind.Draw) return false;
        // A reference saves copying a large struct; the list of draws must not grow while it is
        // held.
        ref readonly var other = ref CollectionsMarshal.AsSpan(draws)[command.Index];
        // Such a command was recorded as equal to the one before it, so only what may still differ
        // is compared. That holds only if the one before joined too, so commands have to be tried
        // in order.
        if (other.IsLikeLast) return other.Mirrored == draw.Mirrored && LiesWith(mesh, other, draw);
        // Draws placed by the shader, with arguments from a buffer or with a clip area stay alone.
        // Places and arguments are checked for the other draw only, so the caller must know them
        // for its own.
        return other.Program == draw.Program && other.Values == draw.Values && HasItsData(other, draw)
            && other.IsListed == draw.IsListed && other.Mirrored == draw.Mirrored
            && other.Places >= 0 && other.Arguments == null && other.State.Equals(draw.State)
            && other.Mask.Clip == null && draw.Mask.Clip == null
            && (other.Mask.Step, other.Mask.Level, other.Mask.Hidden) == (draw.Mask.Step, draw.Mask.Level, draw.Mask.Hidden)
            && LiesWith(mesh, other, draw);
    }

    // Instances of batches say themselves where theirs begin, but for values of their own.
    bool HasItsData(in DrawCommand other, in DrawCommand draw) =>
        other.Data == draw.Data
        || other.IsListed && draw.IsListed && (sets[draw.Values].Keywords & ShaderFile.HasValues) == 0 && other.Data!.Buffer == draw.Data!.Buffer;

    /// <summary>
    /// Prepare comes first, and the mesh is looked at further only if it succeeds. Lines and
    /// triangles can't share one draw call.
    /// </summary>
    static bool LiesWith(Mesh mesh, in DrawCommand other, in DrawCommand draw) =>
        other.Mesh!.Prepare() && !other.Mesh.IsBroken
        && other.Part < other.Mesh.PartCount
        && other.Mesh.VertexSource == mesh.VertexSource && other.Mesh.IsLines(other.Part) == mesh.IsLines(draw.Part);

    static void UseCamera(GlContext context) =>
        context.UseConstants(GlslWriter.CameraConstants, camera.Buffer, camera.Offset, sizeof(CameraConstants));

    /// <summary>
    /// Borrows the static target and camera for one draw over the whole of its target, then puts
    /// them back. The camera is marked old both times, since the constants differ inside and after.
    /// Without a usable target the result is 0, so the blit is not tried again.
    /// </summary>
    int RunBlit(GlContext context, in DrawCommand draw, GpuStream.Place place) {
        var before = (colourTarget, depthTarget, boundMip, viewport);
        (colourTarget, depthTarget, boundMip, viewport) = (draw.Target, null, 0, new(0, 0, draw.Target!.Width, draw.Target.Height));
        var eye = (view, projection);
        if (draw.Places >= 0) (view, projection) = (Matrix4.Identity, Matrix4.Identity);        // placed for the error shader
        cameraIsOld = true;
        int taken = UseTarget(context) ? RunDraw(context, draw, place, 0) : 0;
        (colourTarget, depthTarget, boundMip, viewport) = before;
        (view, projection) = eye;
        cameraIsOld = true;
        return taken;
    }

    void RunDispatch(GlContext context, in DrawCommand draw, GpuStream.Place place) {
        var gl = context.Gl;
        SendCamera(context);
        UseCamera(context);
        context.UseProgram(draw.Program!);
        Bind(context, sets[draw.Values], place);
        if (draw.Arguments == null) gl.DispatchCompute((uint)draw.Groups.X, (uint)draw.Groups.Y, (uint)draw.Groups.Z);
        else if (draw.Arguments.GlId != 0) {
            gl.BindBuffer(BufferTargetARB.DispatchIndirectBuffer, draw.Arguments.GlId);
            gl.DispatchComputeIndirect(draw.ArgumentsOffset);
        }
        // OpenGL doesn't order shader writes by itself; without the barrier, later commands could
        // read what was there before.
        gl.MemoryBarrier(MemoryBarrierMask.AllBarrierBits);
    }

    // Constants, textures and buffers of a value set.
    void Bind(GlContext context, in ValueSet set, GpuStream.Place place) {
        var file = set.File;
        if (file.ConstantBytes > 0) {
            var (buffer, offset) = set.Constants < 0 ? (Nothing.GlId, 0)
                : set.Buffer != 0 ? (set.Buffer, set.Constants)
                : (place.Buffer, place.Offset + set.Constants);
            if (GlslWriter.IsLarge(file)) context.UseStorage(GlslWriter.ValueStorage, buffer, offset, file.ConstantBytes);
            else if (context.UseConstants(GlslWriter.ValueConstants, buffer, offset, file.ConstantBytes)) GpuMemory.MaterialChanges++;
        }
        // The bound objects follow the order of the file, one for each value whatever its use, so
        // recording must add them in that order.
        int at = set.Objects, kinds = 0;
        foreach (var v in file.BoundValues) {
            var bound = set.Constants < 0 ? default : boundObjects[at++];
            switch (v.Use) {
                case ValueUse.Texture: {
                    var texture = TextureFor(v, bound.Object);
                    // An array gets the same texture in each slot: length 4 at binding 2 fills 2
                    // to 5. Length 0 is a single value.
                    for (int i = 0; i < Math.Max(1, v.Length); i++) context.UseTexture(v.Binding + i, texture.GlId);
                    // The order counts: kinds 1 and 2 give 33, 2 and 1 give 63.
                    if (context.IsSoftware) kinds = kinds * 31 + texture.Kind;
                    break;
                }
                case ValueUse.Image:
                    // All layers of mip 0 are bound, and binding counts as writing. Without a
                    // usable image the unit is emptied, so the shader can't reach one bound
                    // earlier.
                    if (bound.Object is Texture image && image.Alive() && image.GlId != 0) {
                        context.Gl.BindImageTexture((uint)v.Binding, image.GlId, 0, image.LayerCount > 1, 0, BufferAccessARB.ReadWrite, image.Info.Linear);
                        image.AfterWrite(0);
                    } else context.Gl.BindImageTexture((uint)v.Binding, 0, 0, false, 0, BufferAccessARB.ReadWrite, InternalFormat.Rgba8);
                    break;
                default:
                    var buffer = bound.Object as GpuBuffer;
                    // The range belonged to the missing buffer, so it is dropped as well.
                    if (!buffer.Alive() || buffer.GlId == 0) { buffer = Nothing; bound = default; }
                    // No size means up to the end: 1024 bytes from offset 256 leave 768.
                    int bytes = bound.Bytes > 0 ? bound.Bytes : buffer.Bytes - bound.Offset;
                    if (context.IsSoftware && v.Use == ValueUse.Buffer && file.Kernels.Count == 0 && file.Texels.TryGetValue(v.Binding, out var format))
                        context.UseTexels(v.Binding, buffer.GlId, format, bound.Offset, bytes < buffer.Bytes ? bytes : 0);
                    else if (v.Use == ValueUse.Buffer) context.UseStorage(v.Binding, buffer.GlId, bound.Offset, bytes);
                    else context.UseConstants(v.Binding, buffer.GlId, bound.Offset, Math.Min(bytes, context.ConstantBytes));
                    break;
            }
        }
        context.TextureKinds = kinds;
    }

    /// <summary>
    /// A texture that is missing, destroyed, without storage or of another target than the shader
    /// declares gives way to the fallback, which is kept with the value and made again once
    /// destroyed.
    /// </summary>
    static Texture TextureFor(ShaderValue value, object? given) {
        var texture = given as Texture;
        if (!texture.Alive() || texture.Target != value.Target || texture.GlId == 0)
            texture = value.Fallback.Alive() ? value.Fallback : value.Fallback = BuiltInGraphics.Default(value);
        texture.BeforeRead();
        return texture;
    }

    static GpuBuffer Nothing => nothing.Alive() ? nothing : nothing = new(65536, 1, "Nothing");

    // ---- copies of textures ----

    static void RunCopyAll(GL gl, in CopyCommand c) {
        // Goes by the mips and layers of the source, so the target needs at least as many.
        for (int mip = 0; mip < c.Source.MipCount; mip++)
            Copy(gl, c.Source, mip, 0, new(0, 0, c.Source.MipWidth(mip), c.Source.MipHeight(mip)), c.Target, mip, 0, 0, 0, c.Source.LayerCount);
    }

    static void Copy(
        GL gl, Texture source, int sourceMip, int sourceLayer, RectInt part,
        Texture target, int targetMip, int targetLayer, int x, int y, int layers) {
        if (source.GlId == 0 || target.GlId == 0) return;
        GlContext.Current!.Fences.Hold();
        source.BeforeRead();
        // Between different formats, each pixel of the source holds one whole block of the target.
        // Equal formats take the direct copy below.
        if (target.Format is TextureFormat.Astc5x5 or TextureFormat.Astc6x6 or TextureFormat.Astc8x8 && source.Format != target.Format) {
            CopyBlocks(gl, source, sourceMip, sourceLayer, part, target, targetMip, targetLayer, x, y);
            return;
        }
        gl.CopyImageSubData(source.GlId, (CopyImageSubDataTarget)source.Target, sourceMip, part.X, part.Y, sourceLayer,
            target.GlId, (CopyImageSubDataTarget)target.Target, targetMip, x, y, targetLayer, (uint)part.Width, (uint)part.Height, (uint)layers);
        target.AfterWrite(targetMip);
    }

    // OpenGL doesn't take pixels for blocks of this kind as they are, but reads them out of a buffer.
    static void CopyBlocks(GL gl, Texture source, int sourceMip, int sourceLayer, RectInt part, Texture target, int targetMip, int targetLayer, int x, int y) {
        uint bytes = (uint)source.Info.Size(part.Width, part.Height), buffer = gl.CreateBuffer();
        gl.NamedBufferStorage(buffer, bytes, null, BufferStorageMask.None);
        // While a buffer is bound here, the null given as address means its start, so the pixels
        // stay on the GPU.
        gl.BindBuffer(BufferTargetARB.PixelPackBuffer, buffer);
        gl.GetTextureSubImage(source.GlId, sourceMip, part.X, part.Y, sourceLayer,
            (uint)part.Width, (uint)part.Height, 1, source.Info.Pixels, source.Info.Type, bytes, null);
        gl.BindBuffer(BufferTargetARB.PixelPackBuffer, 0);
        gl.BindBuffer(BufferTargetARB.PixelUnpackBuffer, buffer);
        int block = target.Info.Block;
        // The part is counted in blocks. 26 blocks of 5 make 130 pixels, cut to 128 at the edge of
        // a mip that wide, since OpenGL takes broken blocks only there.
        int width = Math.Min(part.Width * block, target.MipWidth(targetMip) - x);
        int height = Math.Min(part.Height * block, target.MipHeight(targetMip) - y);
        target.Send(new(x, y, width, height), targetMip, targetLayer, null);
        // Left bound, it would make later uploads from memory read their addresses as offsets.
        gl.BindBuffer(BufferTargetARB.PixelUnpackBuffer, 0);
        gl.DeleteBuffer(buffer);
        target.AfterWrite(targetMip);
    }
}
