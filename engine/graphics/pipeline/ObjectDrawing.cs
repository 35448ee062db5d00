/*
 * Turns what a view sees into draw commands, letting neighbours share one where they can. Draw
 * records the renderer batches first, then walks either single items from back to front, with
 * sprite masks switched between them, or ready-made runs of alike slots. Items and runs pass
 * through Begin, which filters them and hands their two-sidedness and lightmap to Joined. Joined
 * gathers slots or draws at once; its Passes and Draw make one command for each wanted pass,
 * unless a run can copy the command before it. Slots still gathered must be closed before anything
 * that cannot join them, and once at the end.
 */
using System.Runtime.InteropServices;
using System.Runtime.Intrinsics.X86;

namespace Engine.Graphics;

public sealed unsafe partial class CommandList {
    static readonly Dictionary<string, PassState> states = [];

    /// <summary>
    /// Draws those of the objects that pass a filter. Neighbours that differ only in instance values become one draw. False when there were none.
    /// </summary>
    public bool Draw(VisibleObjects objects, ObjectFilter filter) {
        var before = Mark;
        PassState? state = null;
        // Each different text is parsed once and then found by its words. An empty text leaves the
        // state null, and so the passes keep their own.
        if (filter.State.Length > 0 && !states.TryGetValue(filter.State, out state)) states.Add(filter.State, state = PassState.Parse(filter.State));
        var items = objects.Items;
        var run = new Joined(this, filter, state);
        // A quick sieve by bits; Passes compares the tag names themselves later. With a material
        // of the filter's own all bits are set, so that the objects' tags no longer matter, though
        // a shader with no tag bits at all still drops out of batches and runs.
        ulong tags = filter.Material is null ? 0 : ulong.MaxValue;
        foreach (string tag in filter.Tags) tags |= ShaderFile.BitOf(tag);
        // Batches come while nothing is gathered yet: DrawBatch overwrites the two-sidedness and
        // lightmap of the gathered slots without closing them first.
        foreach (var batch in objects.Batches) DrawBatches(ref run, batch, filter, tags, objects.IsShadow);
        if (filter.BackToFront) {
            ulong masks = 0;
            foreach (int item in objects.BackToFront(filter.MinQueue, filter.MaxQueue)) {
                // The mask is switched before the item is taken, so that the slots gathered so far
                // are still drawn under the old one.
                if (SpriteMask.AreThere && Drawables.At(items[item].Slot).Owner is { } owner) Mask(ref run, ref masks, SpriteMask.For(owner));
                Take(ref run, objects, items[item], filter);
            }
            // Lowers the mask that the last item left raised, if there is one.
            Mask(ref run, ref masks, 0);
        }
        else {
            var runs = objects.Runs.Of(objects);
            var slots = objects.Runs.Slots;
            foreach (ref readonly var alike in runs) if ((alike.Tags & tags) != 0) Take(ref run, objects, alike, slots, filter);
        }
        // The last slots gathered become a command only here, so this must come before the marks
        // are compared.
        run.Close();
        return Mark != before;
    }

    // From now on things show only inside other sprites.
    void Mask(ref Joined run, ref ulong masks, ulong next) {
        if (next == masks) return;
        // Draw reads Mask when the run is closed, not when a slot is added; slots gathered under
        // the old mask must therefore be drawn before it changes.
        run.Close();
        // The old mask is taken back before the next is raised, so that one at most is up and
        // Level can stay 1. Going from masks 1 to 2 records Lower for 1, then Raise for 2; going
        // from 2 to 0 records only Lower.
        if (masks != 0) SpriteMask.Draw(this, masks, MaskStep.Lower);
        if (next != 0) SpriteMask.Draw(this, next, MaskStep.Raise);
        masks = next;
        run.Mask = next == 0 ? default : new() { Step = MaskStep.Inside, Level = 1 };
    }

    void DrawBatches(ref Joined run, BatchRenderer.Seen seen, ObjectFilter filter, ulong tags, bool isShadow) {
        // The output is what this job writes; it must not be read before the job is done.
        seen.Job.Wait();
        if (!seen.Renderer.HasBatches) return;
        var output = *seen.Output;
        for (int r = 0; r < output.RangeCount; r++) {
            ref var range = ref output.Ranges[r];
            if ((filter.Layers.Bits >> range.Layer & 1) == 0 || (range.RenderLayers & filter.RenderLayers) == 0) continue;
            // A shadow view leaves out what casts none, any other view what is there only for its
            // shadow.
            if (range.Shadows == (isShadow ? ShadowMode.Off : ShadowMode.Only)) continue;
            run.TwoSided = isShadow && range.Shadows == ShadowMode.TwoSided;
            for (int d = range.FirstDraw; d < range.FirstDraw + range.DrawCount; d++) {
                ref var draw = ref output.Draws[d];
                if (draw.VisibleCount <= 0 || seen.Renderer.GetMaterial(draw.Material) is not { } material) continue;
                if (material.Queue < filter.MinQueue || material.Queue > filter.MaxQueue || (tags & material.Shader.File.TagBits) == 0) continue;
                if (seen.Renderer.GetMesh(draw.Mesh) is not { } mesh || seen.Renderer.GetBatch(draw.Batch) is not { IsThere: true } batch) continue;
                // First where their data begin, then their numbers.
                int listed = Room(VertexArray.BatchBytes + draw.VisibleCount * 4, 4);
                // Seen as uints, the two beginnings are at 0 and 1 and the visible numbers follow
                // from 2. With 5 visible, they fill 2 to 6, which is 20 bytes after the
                // beginnings.
                var to = MemoryMarshal.Cast<byte, uint>(Memory(listed, VertexArray.BatchBytes + draw.VisibleCount * 4));
                (to[0], to[1]) = (batch.Places, batch.Probes);
                new ReadOnlySpan<uint>(output.Visible + draw.FirstVisible, draw.VisibleCount).CopyTo(to[2..]);
                var command = new DrawCommand {
                    Mesh = mesh, Part = draw.Part, Count = draw.VisibleCount, Mirrored = draw.Mirrored,
                    Data = batch, Places = listed, IsListed = true,
                };
                run.DrawBatch(command, material, range.TakesShadows ? null : withoutShadows);
            }
        }
    }
    /// <summary>
    /// One set of values serves all ranges without shadows, so changing it would change every one
    /// of them.
    /// </summary>
    static readonly ShaderValues withoutShadows = MakeWithoutShadows();

    static ShaderValues MakeWithoutShadows() {
        var values = new ShaderValues();
        values.SetFloat("engine_TakesShadows", 0);
        return values;
    }

    static void Take(ref Joined run, VisibleObjects objects, in VisibleObjects.Item item, ObjectFilter filter) {
        ref var slot = ref Drawables.At(item.Slot);
        if (!Begin(ref run, objects, slot, item.Queue, filter)) return;
        // A queued entry is drawn by itself. The run is closed first to keep the order from back
        // to front, and because DrawQueued overwrites its two-sidedness and lightmap.
        if (item.Queued < 0) run.Add(item.Slot, slot);
        else { run.Close(); run.DrawQueued(objects.Queue[item.Queued], slot.Owner!.OwnValues); }
    }

    static void Take(ref Joined run, VisibleObjects objects, in SeenRuns.Run alike, ReadOnlySpan<int> slots, ObjectFilter filter) {
        // The first slot answers for the whole run in Begin, so the slots of a run must agree in
        // layers, shadow mode and lightmap.
        ref var slot = ref Drawables.At(slots[alike.First]);
        if (!Begin(ref run, objects, slot, alike.Queue, filter)) return;
        if (alike.Queued >= 0) run.DrawQueued(objects.Queue[alike.Queued], slot.Owner!.OwnValues);
        else if (filter.Material is null) run.DrawAlike(slots, alike, slot);
        else {                                          // it may know values of theirs that their own materials don't
            // Add compares the slots one by one and splits the run where values differ. Closing
            // after it leaves nothing gathered, which DrawQueued and DrawAlike count on for the
            // next run.
            foreach (int s in slots.Slice(alike.First, alike.Count)) run.Add(s, Drawables.At(s));
            run.Close();
        }
    }

    // False when the filter leaves it out.
    static bool Begin(ref Joined run, VisibleObjects objects, in Drawables.Slot slot, int queue, ObjectFilter filter) {
        if (queue < filter.MinQueue || queue > filter.MaxQueue || slot.Owner == null) return false;
        if ((slot.RenderLayers & filter.RenderLayers) == 0 || (filter.Layers.Bits >> slot.Layer & 1) == 0) return false;
        run.IsShadow = objects.IsShadow;
        // These are only wishes for the coming object. Add compares them with what the gathered
        // slots have, and closes those first when they differ.
        run.TwoSided = objects.IsShadow && slot.Shadows == ShadowMode.TwoSided;
        // Shared values go before the scene's lightmap; without them, shadow views and slots with
        // a negative index get none.
        run.Lightmap = slot.SharedValues ?? (objects.IsShadow || slot.LightmapIndex < 0 ? null : SceneEnvironment.Current.LightmapValues(slot.LightmapIndex));
        return true;
    }

    // Slots with the same mesh, part and material, drawn together.
    ref struct Joined(CommandList list, ObjectFilter filter, PassState? state) {
        /// <summary>
        /// The private fields describe the slots gathered so far, the public ones the object that
        /// comes next. Closing resets only the count, so a like slot can start a new run without
        /// setting the rest again.
        /// </summary>
        Mesh? mesh;
        Material? material;
        ShaderValues? values, lightmap;
        int part, count, first;
        bool mirrored, isTwoSided, isWanted;
        int lastEnd;                                    // commands of the list after the last one of things that are alike, if that was a single one
        Look? lastLook;
        ShaderValues? lastLightmap;
        bool wasTwoSided;
        public bool TwoSided, IsShadow;
        public DrawMask Mask;                           // of what brings none
        public ShaderValues? Lightmap;

        public void Add(int number, in Drawables.Slot slot) {
            var own = filter.Material.Alive() ? Drawables.ValuesFor(slot, filter.Material) : slot.OwnValues;
            // Slots join only when neither has values of its own; even two with the same values
            // are drawn apart. Three alike without values make one draw of 3, and a fourth with
            // values closes it and starts another. Materials that are alike may differ, and the
            // first one's passes are used.
            if (slot.Mesh != mesh || slot.Material != material && !IsLike(slot.Material!) || slot.Part != part || slot.Mirrored != mirrored
                || own != values || values != null || TwoSided != isTwoSided || Lightmap != lightmap) {
                Close();
                if (slot.Material != material) isWanted = filter.Material != null || HasPass(slot.Material!);
                (mesh, material, part, mirrored, values, isTwoSided, lightmap) = (slot.Mesh, slot.Material, slot.Part, slot.Mirrored, own, TwoSided, Lightmap);
            }
            // Without a wanted pass nothing is copied and the count stays 0, so Close has nothing
            // to draw.
            if (!isWanted) return;
            // The places of a run lie one after another, since nothing else takes room before it is closed.
            int at = list.Room(InstanceRecord.Bytes, InstanceRecord.Bytes);
            if (count++ == 0) first = at;
            MemoryMarshal.Write(list.Memory(at, InstanceRecord.Bytes), in Drawables.Data.Records[number]);
        }

        public void DrawAlike(ReadOnlySpan<int> slots, in SeenRuns.Run run, in Drawables.Slot slot) {
            var own = (IsShadow ? slot.Caster : slot.Material)!;
            (isTwoSided, lightmap) = (TwoSided, Lightmap);
            const int ahead = 8;                        // places lie all over the memory: they are fetched before their turn
            int at = list.Room(run.Count * InstanceRecord.Bytes, InstanceRecord.Bytes);
            var to = MemoryMarshal.Cast<byte, InstanceRecord>(list.Memory(at, run.Count * InstanceRecord.Bytes));
            var from = Drawables.Data.Records;
            for (int i = 0; i < to.Length; i++) {
                // For a run from 20, step 3 copies slot entry 23 and fetches entry 31. That may
                // already belong to the next run; only the end of all slots is a limit.
                int next = run.First + i + ahead;
                if (Sse.IsSupported && next < slots.Length) Sse.Prefetch0(from + slots[next]);
                to[i] = from[slots[run.First + i]];
            }
            // A copy of the last command skips Passes and Prepare. It is ruled out while tracing,
            // since no line would be written for it. Masks need no comparing, because runs are
            // drawn only when not going back to front, where Mask stays at its default.
            if (IsLikeLast(slot, own)) {
                var shape = slot.Mesh!;
                // Prepare does not see this draw, so the mesh and part are checked here.
                if (shape.Alive() && slot.Part < shape.PartCount)
                    list.AddDraw(list.draws[^1] with {
                        Mesh = shape, Part = slot.Part, Count = run.Count, Mirrored = slot.Mirrored, Places = at, IsLikeLast = true,
                    });
                lastEnd = list.commands.Count;
                return;
            }
            int before = list.commands.Count;
            var draw = new DrawCommand {
                Mesh = slot.Mesh, Part = slot.Part, Count = run.Count, Mirrored = slot.Mirrored,
                Data = Drawables.Data.WithMaterials, Places = at,
            };
            Passes(draw, own, null, slot.OwnValues);
            // Only a single new command may be copied. From 40 commands, one pass gives 41 and the
            // next like run can follow; two passes give 42 and this becomes 0, since copying the
            // last would lose the first pass.
            lastEnd = list.commands.Count == before + 1 && slot.OwnValues == null ? before + 1 : 0;
            (lastLook, lastLightmap, wasTwoSided) = (own.SlotLook, lightmap, isTwoSided);
        }

        // The last command of the list has all that this one needs but the mesh and the places.
        readonly bool IsLikeLast(in Drawables.Slot slot, Material own) =>
            lastEnd > 0 && lastEnd == list.commands.Count && Trace == null && slot.OwnValues == null
            && lastLook is { IsOld: false } && own.SlotLook == lastLook
            && lightmap == lastLightmap && isTwoSided == wasTwoSided;

        public void Close() {
            if (count == 0) return;
            var draw = new DrawCommand {
                Mesh = mesh, Part = part, Count = count, Mirrored = mirrored,
                Data = filter.Material is null ? Drawables.Data.WithMaterials : Drawables.Data, Places = first,
            };
            Passes(draw, material!, null, values);
            count = 0;
        }

        public void DrawQueued(in DrawQueue.Entry e, ShaderValues? ofRenderer) {
            (isTwoSided, lightmap) = (TwoSided, Lightmap);
            // A negative determinant means a mirrored place: a scale of -1 on one axis gives -1,
            // on two axes 1, which is not mirrored.
            var draw = new DrawCommand {
                Mesh = e.Mesh, Part = e.Part, Count = e.Count, Mirrored = e.Place.Determinant3 < 0,
                Places = list.Keep(e.Place, e.Count), Mask = e.Mask,
            };
            Passes(draw, e.Material, e.Values, ofRenderer);
        }

        public void DrawBatch(in DrawCommand draw, Material own, ShaderValues? ofRenderer) {
            (isTwoSided, lightmap) = (TwoSided, null);
            Passes(draw, own, null, ofRenderer);
        }

        readonly bool IsLike(Material other) => filter.Material is not null || other.SlotLook is { IsOld: false } look && look == material?.SlotLook;

        readonly bool HasPass(Material of) {
            // Looks at tags only; a pass that the material has switched off still counts here and
            // is left out in Passes.
            foreach (var pass in of.Shader.File.Passes) if (filter.Tags.Contains(pass.Tag)) return true;
            return false;
        }

        void Passes(in DrawCommand draw, Material own, ShaderValues? given, ShaderValues? ofRenderer) {
            // The filter's material replaces all passes with its one, whatever the tags. If it is
            // no longer alive nothing is drawn, rather than the objects' own passes.
            if (filter.Material is { } other) { if (other.Alive()) Draw(draw, other, filter.Pass, given, ofRenderer); return; }
            var passes = own.Shader.File.Passes;
            // With the tag Forward, a shader whose passes 0 and 2 have it gets two draws of the
            // same places.
            for (int i = 0; i < passes.Count; i++)
                if (filter.Tags.Contains(passes[i].Tag) && own.IsPassOn(passes[i].Name)) Draw(draw, own, i, given, ofRenderer);
        }

        /// <summary>
        /// The command comes by value, so what Prepare and the lines below change for one pass does
        /// not reach the next.
        /// </summary>
        void Draw(DrawCommand draw, Material with, int pass, ShaderValues? given, ShaderValues? ofRenderer) {
            if (!list.Prepare(ref draw, with, pass, new(given, ofRenderer, with, lightmap), state)) return;
            // Set after Prepare, which works on the same command, so that it has the last word on
            // culling.
            if (isTwoSided) draw.State.Cull = 0;
            // A queued entry's own mask wins; the run's mask fills in only where there is none.
            if (draw.Mask.Step == MaskStep.None) (draw.Mask.Step, draw.Mask.Level) = (Mask.Step, Mask.Level);
            if (Trace != null) {
                var times = draw.Count > 1 ? $" x {draw.Count}" : "";
                list.Line($"Draw {Named(draw.Mesh)} {draw.Part}{times} {Described(with, pass, given ?? ofRenderer)}");
            }
            list.AddDraw(draw);
        }
    }
}
