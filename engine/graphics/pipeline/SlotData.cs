using System.Runtime.InteropServices;
using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>
/// Places and instance values of all renderers: arrays by slot in one buffer that stays on the GPU. What has changed is
/// sent once a frame. Places take 48 bytes a slot, a value 16; a value that a renderer does not set has the mark for that.
/// </summary>
internal sealed unsafe class SlotData : InstanceData {
    const int PlaceUnits = 3, Gap = 32;                 // smaller gaps between changed slots are sent with them

    struct Column { public int Name; public int First, Last; }      // the changed slots

    readonly List<Column> columns = [new() { First = int.MaxValue, Last = -1 }];      // the first one holds the places
    readonly List<(int First, int Last)> moved = [];
    UInt4* memory;
    int room;
    uint buffer;
    int generation = -1;
    bool isNew = true;

    struct UInt4 { public uint X, Y, Z, W; }

    public override uint Buffer => buffer;
    public override uint Places => 0;
    public override uint AddressOf(ShaderValue value) {
        for (int i = 1; i < columns.Count; i++) if (columns[i].Name == value.Id) return (uint)Start(i);
        return GlslWriter.NoAddress;
    }

    static readonly int lightmapScale = ValueName.IdOf("engine_LightmapST"), lightmapIndex = ValueName.IdOf("engine_LightmapIndex"), takesShadows = ValueName.IdOf("engine_TakesShadows");

    // In units of 16 bytes.
    int Start(int column) => column == 0 ? 0 : room * (PlaceUnits + column - 1);

    public void SetRoom(int slots) {
        int old = room, wanted = slots * (PlaceUnits + columns.Count - 1);
        var from = memory;
        memory = (UInt4*)NativeMemory.AlignedAlloc((nuint)(wanted * sizeof(UInt4)), 64);
        room = slots;
        for (int i = 0; i < columns.Count; i++) {
            int units = i == 0 ? PlaceUnits : 1, oldStart = i == 0 ? 0 : old * (PlaceUnits + i - 1);
            new Span<UInt4>(memory + Start(i), slots * units).Fill(new() { X = i == 0 ? 0 : GlslWriter.NotSet });
            if (from != null) new Span<UInt4>(from + oldStart, old * units).CopyTo(new(memory + Start(i), old * units));
        }
        NativeMemory.AlignedFree(from);
        isNew = true;
    }

    public void Forget() {
        NativeMemory.AlignedFree(memory);
        memory = null;
        columns.RemoveRange(1, columns.Count - 1);
        moved.Clear();
        (room, buffer, generation, isNew) = (0, 0, -1, true);
    }

    public void SetPlace(int slot, in Matrix4 m) {
        var to = (float*)(memory + slot * PlaceUnits);
        (to[0], to[1], to[2], to[3]) = (m.C0.X, m.C0.Y, m.C0.Z, m.C1.X);
        (to[4], to[5], to[6], to[7]) = (m.C1.Y, m.C1.Z, m.C2.X, m.C2.Y);
        (to[8], to[9], to[10], to[11]) = (m.C2.Z, m.C3.X, m.C3.Y, m.C3.Z);
        if (moved.Count > 0 && slot >= moved[^1].First && slot - moved[^1].Last <= Gap) moved[^1] = (moved[^1].First, Math.Max(slot, moved[^1].Last));
        else moved.Add((slot, slot));
    }

    /// <summary>All instance values that a renderer sets; the others are marked as not set.</summary>
    public void SetValues(int slot, Renderer renderer) {
        var values = renderer.GivenValues;
        if (values != null)
            foreach (var e in values.Entries) if (e.Count is > 0 and <= 4 && Find(e.Id) < 0) AddColumn(e.Id);
        bool hasLightmap = renderer.LightmapIndex >= 0 || renderer.LightmapScaleOffset != new Vector4(1, 1, 0, 0);
        if (!renderer.TakesShadows && Find(takesShadows) < 0) AddColumn(takesShadows);
        if (hasLightmap && Find(lightmapScale) < 0) { AddColumn(lightmapScale); AddColumn(lightmapIndex); }
        for (int i = 1; i < columns.Count; i++) {
            int name = columns[i].Name;
            var value = new UInt4 { X = GlslWriter.NotSet };
            if (values != null && values.TryGet(name, out var e) && e.Count > 0) {
                value = default;
                values.Numbers(e)[..Math.Min(4, e.Count)].CopyTo(new(&value, 4));
            } else if (hasLightmap && name == lightmapScale) {
                var scale = renderer.LightmapScaleOffset;
                value = *(UInt4*)&scale;
            } else if (hasLightmap && name == lightmapIndex) value = new() { X = BitConverter.SingleToUInt32Bits(renderer.LightmapIndex) };
            else if (!renderer.TakesShadows && name == takesShadows) value = default;
            Put(i, slot, value);
        }
    }

    public void Send() {
        if (GlContext.Current is not { } context || room == 0) { moved.Clear(); return; }
        var gl = context.Gl;
        if (isNew || generation != GlContext.Generation) {
            if (buffer != 0 && generation == GlContext.Generation) { context.ForgetBuffer(buffer); gl.DeleteBuffer(buffer); }
            buffer = gl.CreateBuffer();
            gl.NamedBufferStorage(buffer, (nuint)(room * (PlaceUnits + columns.Count - 1) * sizeof(UInt4)), memory, BufferStorageMask.DynamicStorageBit);
            (isNew, generation) = (false, GlContext.Generation);
            AddressesChanged();
        } else {
            foreach (var (first, last) in moved) Send(gl, first * PlaceUnits, (last - first + 1) * PlaceUnits);
            for (int i = 1; i < columns.Count; i++) if (columns[i].Last >= 0) Send(gl, Start(i) + columns[i].First, columns[i].Last - columns[i].First + 1);
        }
        moved.Clear();
        foreach (ref var c in CollectionsMarshal.AsSpan(columns)) (c.First, c.Last) = (int.MaxValue, -1);
    }

    void Send(GL gl, int start, int units) => gl.NamedBufferSubData(buffer, start * sizeof(UInt4), (nuint)(units * sizeof(UInt4)), memory + start);

    void Put(int column, int slot, UInt4 value) {
        ref var to = ref memory[Start(column) + slot];
        if (to.X == value.X && to.Y == value.Y && to.Z == value.Z && to.W == value.W) return;
        to = value;
        ref var c = ref CollectionsMarshal.AsSpan(columns)[column];
        (c.First, c.Last) = (Math.Min(c.First, slot), Math.Max(c.Last, slot));
    }

    int Find(int name) {
        for (int i = 1; i < columns.Count; i++) if (columns[i].Name == name) return i;
        return -1;
    }

    void AddColumn(int name) {
        columns.Add(new() { Name = name, First = int.MaxValue, Last = -1 });
        // The columns before it keep their places, so only the end is new.
        int units = room * (PlaceUnits + columns.Count - 1);
        memory = (UInt4*)NativeMemory.AlignedRealloc(memory, (nuint)(units * sizeof(UInt4)), 64);
        new Span<UInt4>(memory + units - room, room).Fill(new() { X = GlslWriter.NotSet });
        isNew = true;
    }
}
