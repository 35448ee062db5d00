using System.Runtime.InteropServices;
using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>What the vertices of one instance read: its place as four columns of three floats, and its number.</summary>
[StructLayout(LayoutKind.Sequential)]
internal struct InstanceRecord {
    public const int Bytes = 64;

    Vector4 a, b, c;
    uint number, spare1, spare2, spare3;

    public InstanceRecord(in Matrix4 m, int number) {
        (a, b, c) = (new(m.C0.X, m.C0.Y, m.C0.Z, m.C1.X), new(m.C1.Y, m.C1.Z, m.C2.X, m.C2.Y), new(m.C2.Z, m.C3.X, m.C3.Y, m.C3.Z));
        this.number = (uint)number;
    }
}

/// <summary>
/// Places and instance values of all renderers. A place is copied into each draw that shows it. The values lie in arrays
/// by slot in a buffer that stays on the GPU, 16 bytes each; what has changed is sent once a frame. A value that a
/// renderer does not set has the mark for that. A value that materials set, too, has a second array in which theirs stands for each slot that
/// sets none itself: so what differs in nothing else is drawn together, whatever its materials are.
/// </summary>
internal sealed unsafe class SlotData : InstanceData {
    struct Column { public int Name; public bool IsMixed; public int First, Last; }         // the changed slots
    struct UInt4 { public uint X, Y, Z, W; }

    readonly List<Column> columns = [];
    UInt4* values;
    int room;
    uint buffer;
    int generation = -1;
    bool isNew = true;

    /// <summary>The same with the values of the slots' own materials.</summary>
    public InstanceData WithMaterials { get; }

    public SlotData() => WithMaterials = new Mixed(this);

    sealed class Mixed(SlotData data) : InstanceData {
        public override uint Buffer => data.buffer;
        public override uint Places => GlslWriter.NoAddress;
        public override bool HasAny(ShaderFile file) => file.InstanceCount > 0;
        public override uint AddressOf(ShaderValue value) =>
            data.Find(value.Id, true) is >= 0 and var at ? (uint)(at * data.room) | GlslWriter.IsLinear : data.AddressOf(value);
        public void Change() => AddressesChanged();
    }

    /// <summary>The places, by slot.</summary>
    public InstanceRecord* Records { get; private set; }

    public override uint Buffer => buffer;
    public override uint Places => GlslWriter.NoAddress;
    /// <summary>Always, so that no program changes when the first renderer sets a value.</summary>
    public override bool HasAny(ShaderFile file) => file.InstanceCount > 0;
    public override uint AddressOf(ShaderValue value) => Find(value.Id, false) is >= 0 and var at ? (uint)(at * room) : GlslWriter.NoAddress;

    public void SetRoom(int slots) {
        Records = (InstanceRecord*)NativeMemory.AlignedRealloc(Records, (nuint)(slots * sizeof(InstanceRecord)), 64);
        var old = values;
        values = Make(slots, columns.Count);
        for (int i = 0; i < columns.Count; i++) new Span<UInt4>(old + i * room, room).CopyTo(new(values + i * slots, room));
        NativeMemory.AlignedFree(old);
        (room, isNew) = (slots, true);
    }

    public void Forget() {
        NativeMemory.AlignedFree(Records);
        NativeMemory.AlignedFree(values);
        Records = null;
        values = null;
        columns.Clear();
        (room, buffer, generation, isNew) = (0, 0, -1, true);
    }

    public void SetPlace(int slot, in Matrix4 m) => Records[slot] = new(m, slot);

    /// <summary>All instance values that a renderer or its material sets, as its shader takes them; the others are marked as not set.</summary>
    public void SetValues(int slot, ShaderValues? given, Material? material) {
        var file = material?.Shader.File;
        if (given != null)
            foreach (var e in given.Entries)
                if (e.Count is > 0 and <= 4 && file?.Find(e.Id) is { Use: ValueUse.Instance }) Need(e.Id, false);
        if (material != null)
            foreach (var e in material.Entries)
                if (e.Count is > 0 and <= 4 && file!.Find(e.Id) is { MayDiffer: true } known) Need(e.Id, true, known.IsColour);
        for (int i = 0; i < columns.Count; i++) {
            var column = columns[i];
            var value = new UInt4 { X = GlslWriter.NotSet };
            if (given != null && given.TryGet(column.Name, out var e) && e.Count is > 0 and <= 4)
                value = Read(given, e, file?.Find(column.Name), column.IsMixed);
            else if (column.IsMixed && material != null && file!.Find(column.Name) is { MayDiffer: true } known
                && material.TryGet(column.Name, out e) && e.Count is > 0 and <= 4)
                value = Read(material, e, known, true);
            Put(i, slot, value);
        }
    }

    // As linear colours, or as they were set.
    static UInt4 Read(ShaderValues from, in ShaderValues.Entry e, ShaderValue? known, bool isLinear) {
        var value = default(UInt4);
        bool asFloat = known?.Numbers.IsFloat ?? e.Kind != ValueKind.Int;
        var numbers = from.Numbers(e);
        for (int k = 0; k < numbers.Length; k++) {
            float number = ShaderValues.ToFloat(numbers[k], e.Kind);
            if (isLinear && k < 3 && known is { IsColour: true }) number = Colour.ToLinear(number);
            (&value.X)[k] = asFloat ? BitConverter.SingleToUInt32Bits(number) : (uint)ShaderValues.ToInt(numbers[k], e.Kind);
        }
        return value;
    }

    public void Send() {
        if (GlContext.Current is not { } context || columns.Count == 0) return;
        var gl = context.Gl;
        if (isNew || generation != GlContext.Generation) {
            if (buffer != 0 && generation == GlContext.Generation) { context.ForgetBuffer(buffer); gl.DeleteBuffer(buffer); }
            buffer = gl.CreateBuffer();
            int bytes = room * columns.Count * sizeof(UInt4);
            gl.NamedBufferStorage(buffer, BufferTexels.Room(bytes), null, BufferStorageMask.DynamicStorageBit);
            gl.NamedBufferSubData(buffer, 0, (nuint)bytes, values);
            (isNew, generation) = (false, GlContext.Generation);
            AddressesChanged();
            ((Mixed)WithMaterials).Change();
        } else
            for (int i = 0; i < columns.Count; i++) {
                int first = columns[i].First, count = columns[i].Last - first + 1;
                if (count > 0) gl.NamedBufferSubData(buffer, (i * room + first) * sizeof(UInt4), (nuint)(count * sizeof(UInt4)), values + i * room + first);
            }
        foreach (ref var c in CollectionsMarshal.AsSpan(columns)) (c.First, c.Last) = (int.MaxValue, -1);
    }

    void Put(int column, int slot, UInt4 value) {
        ref var to = ref values[column * room + slot];
        if (to.X == value.X && to.Y == value.Y && to.Z == value.Z && to.W == value.W) return;
        to = value;
        ref var c = ref CollectionsMarshal.AsSpan(columns)[column];
        (c.First, c.Last) = (Math.Min(c.First, slot), Math.Max(c.Last, slot));
    }

    int Find(int name, bool isMixed) {
        for (int i = 0; i < columns.Count; i++) if (columns[i].Name == name && columns[i].IsMixed == isMixed) return i;
        return -1;
    }

    void Need(int name, bool isMixed, bool isColour = false) {
        if (Find(name, isMixed) >= 0) return;
        var old = values;
        values = Make(room, columns.Count + 1);
        new Span<UInt4>(old, room * columns.Count).CopyTo(new(values, room * columns.Count));
        NativeMemory.AlignedFree(old);
        if (isMixed && Find(name, false) is >= 0 and var given) TakeOver(values + given * room, values + columns.Count * room, isColour);
        columns.Add(new() { Name = name, IsMixed = isMixed, First = int.MaxValue, Last = -1 });
        isNew = true;
    }

    // What renderers have set until now.
    void TakeOver(UInt4* from, UInt4* to, bool isColour) {
        for (int s = 0; s < room; s++) {
            to[s] = from[s];
            if (!isColour || to[s].X == GlslWriter.NotSet) continue;
            for (int k = 0; k < 3; k++) (&to[s].X)[k] = BitConverter.SingleToUInt32Bits(Colour.ToLinear(BitConverter.UInt32BitsToSingle((&to[s].X)[k])));
        }
    }

    static UInt4* Make(int slots, int columns) {
        var made = (UInt4*)NativeMemory.AlignedAlloc((nuint)Math.Max(16, slots * columns * sizeof(UInt4)), 64);
        new Span<UInt4>(made, slots * columns).Fill(new() { X = GlslWriter.NotSet });
        return made;
    }
}
