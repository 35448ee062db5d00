using System.Runtime.InteropServices;
using Engine.Assets;

namespace Engine.Graphics;

/// <summary>Numbers, textures, buffers and keywords by name, for a material, a renderer, a draw or the whole program.</summary>
public partial class ShaderValues : Asset {
    internal struct Entry {
        public int Id, Start, Count, Width, Room;       // numbers in all, and for each element: 1, 4 or 16; how many fit there
        public ValueKind Kind;
        public object? Object;                          // a texture or buffer
        public int Offset, Bytes;                       // of the buffer
    }

    static long lastVersion;

    readonly Dictionary<int, int> places = [];
    readonly List<Entry> entries = [];
    readonly List<string> keywords = [];
    uint[] numbers = [];
    int used;

    /// <summary>For every shader.</summary>
    public static ShaderValues Global { get; } = new GlobalValues { Name = "Global", Anew = static () => null };

    /// <summary>Differs whenever something was set.</summary>
    internal long Version { get; private protected set; } = NextVersion();

    private protected static long NextVersion() => Interlocked.Increment(ref lastVersion);

    internal bool IsEmpty => entries.Count == 0 && keywords.Count == 0;
    internal List<string> KeywordList => keywords;
    internal ReadOnlySpan<Entry> Entries => CollectionsMarshal.AsSpan(entries);
    internal ReadOnlySpan<uint> Numbers(in Entry e) => numbers.AsSpan(e.Start, e.Count);

    // ---- single values ----

    /// <summary>Sets a number.</summary>
    public void SetFloat(ValueName name, float value) => Put(name, ValueKind.Float, 1, MemoryMarshal.Cast<float, uint>(new ReadOnlySpan<float>(in value)));
    /// <summary>A number, 0 when unset.</summary>
    public float GetFloat(ValueName name) { Span<float> f = stackalloc float[1]; Get(name, f); return f[0]; }

    /// <summary>Sets a whole number.</summary>
    public void SetInt(ValueName name, int value) => Put(name, ValueKind.Int, 1, MemoryMarshal.Cast<int, uint>(new ReadOnlySpan<int>(in value)));
    /// <summary>A whole number; what was set as a float loses its fraction.</summary>
    public int GetInt(ValueName name) => TryGet(name, out var e) && e.Count > 0 ? ToInt(numbers[e.Start], e.Kind)
        : Known(name) is { Default.Length: > 0 } known ? ToInt(known.Default[0], known.Kind) : 0;

    /// <summary>Sets a vector.</summary>
    public void SetVector(ValueName name, Vector4 value) => Put(name, ValueKind.Vector, 4, Bits(value));
    /// <summary>A vector; that of a texture's scale and offset is (1, 1, 0, 0) until set.</summary>
    public Vector4 GetVector(ValueName name) {
        Span<float> f = stackalloc float[4];
        if (!Get(name, f) && IsTextureScale(name)) return new(1, 1, 0, 0);
        return new(f);
    }

    /// <summary>Sets a colour, as people see it.</summary>
    public void SetColour(ValueName name, Colour value) => Put(name, ValueKind.Colour, 4, Bits(new(value.R, value.G, value.B, value.A)));
    /// <summary>A colour, as it was set.</summary>
    public Colour GetColour(ValueName name) { Span<float> f = stackalloc float[4]; Get(name, f); return new(f[0], f[1], f[2], f[3]); }

    /// <summary>Sets a matrix.</summary>
    public void SetMatrix(ValueName name, Matrix4 value) =>
        Put(name, ValueKind.Matrix, 16, MemoryMarshal.Cast<Matrix4, uint>(new ReadOnlySpan<Matrix4>(in value)));
    /// <summary>A matrix.</summary>
    public Matrix4 GetMatrix(ValueName name) { var m = new Matrix4(); Get(name, MemoryMarshal.Cast<Matrix4, float>(new Span<Matrix4>(ref m))); return m; }

    /// <summary>Sets a texture; none brings back the default of the shader.</summary>
    public void SetTexture(ValueName name, Texture? texture) {
        ref var e = ref Place(name, ValueKind.Texture, 0);
        if (ReferenceEquals(e.Object, texture)) return;
        e.Object = texture;
        Changed(name);
    }
    /// <summary>A texture; none when it was not set, is destroyed, or the name holds something else.</summary>
    public Texture? GetTexture(ValueName name) => TryGet(name, out var e) && e.Object is Texture t && t.Alive() ? t : null;

    // ---- arrays and buffers ----

    /// <summary>Sets an array of numbers. Entries beyond these stay as they are.</summary>
    public void SetFloats(ValueName name, float[] values) => SetFloats(name, values.AsSpan());
    /// <summary>Sets an array of numbers. Entries beyond these stay as they are.</summary>
    public void SetFloats(ValueName name, ReadOnlySpan<float> values) => Put(name, ValueKind.Float, 1, MemoryMarshal.Cast<float, uint>(values));
    /// <summary>An array of numbers, empty when unset.</summary>
    public float[] GetFloats(ValueName name) {
        if (!TryGet(name, out var e)) return [];
        var all = new float[e.Count];
        Get(name, all);
        return all;
    }

    /// <summary>Sets an array of vectors. Entries beyond these stay as they are.</summary>
    public void SetVectors(ValueName name, Vector4[] values) => SetVectors(name, values.AsSpan());
    /// <summary>Sets an array of vectors. Entries beyond these stay as they are.</summary>
    public void SetVectors(ValueName name, ReadOnlySpan<Vector4> values) => Put(name, ValueKind.Vector, 4, MemoryMarshal.Cast<Vector4, uint>(values));
    /// <summary>An array of vectors, empty when unset.</summary>
    public Vector4[] GetVectors(ValueName name) {
        if (!TryGet(name, out var e)) return [];
        var all = new Vector4[(e.Count + 3) / 4];
        Get(name, MemoryMarshal.Cast<Vector4, float>(all.AsSpan())[..e.Count]);
        return all;
    }

    /// <summary>Sets an array of matrices. Entries beyond these stay as they are.</summary>
    public void SetMatrices(ValueName name, ReadOnlySpan<Matrix4> values) => Put(name, ValueKind.Matrix, 16, MemoryMarshal.Cast<Matrix4, uint>(values));

    /// <summary>Sets a buffer, or a part of it that begins at a byte; 0 bytes mean all the rest.</summary>
    public void SetBuffer(ValueName name, GpuBuffer? buffer, int offset = 0, int bytes = 0) {
        ref var e = ref Place(name, ValueKind.Int, 0);
        if (ReferenceEquals(e.Object, buffer) && e.Offset == offset && e.Bytes == bytes) return;
        (e.Object, e.Offset, e.Bytes) = (buffer, offset, bytes);
        Changed(name);
    }

    // ---- keywords ----

    /// <summary>Switches a keyword. It is on for a draw when any of its values has it on.</summary>
    public void SetKeyword(string keyword, bool on) {
        MainThread.Check();
        if (on == keywords.Contains(keyword)) return;
        Changing(0, keyword);
        if (on) keywords.Add(keyword); else keywords.Remove(keyword);
        Changed(0);
    }
    /// <summary>Whether these values have the keyword on.</summary>
    public bool HasKeyword(string keyword) => keywords.Contains(keyword);
    /// <summary>All keywords that are on.</summary>
    [Stored] public string[] Keywords {
        get => [.. keywords];
        private set { keywords.Clear(); foreach (var k in value ?? []) SetKeyword(k, true); Changed(0); }
    }

    // ---- all of them ----

    /// <summary>It was set or, for a material, its shader knows it.</summary>
    public virtual bool Has(ValueName name) => places.ContainsKey(name);

    /// <summary>Forgets one value: that of the next who has it counts, or the default of the shader.</summary>
    public void Unset(ValueName name) => Take(name, null);

    /// <summary>Makes one value equal to that of others; where they have none, it is unset.</summary>
    internal void Take(int id, ShaderValues? from) {
        if (from == null || !from.TryGet(id, out var e)) e = new() { Kind = ValueKind.Texture };
        if (e.Count > 0) { Put(id, e.Kind, e.Width, from!.Numbers(e)); return; }
        if (e.Object == null && !places.ContainsKey(id)) return;
        ref var own = ref Place(id, e.Kind, 0);
        (own.Object, own.Offset, own.Bytes) = (e.Object, e.Offset, e.Bytes);
        Changed(id);
    }

    /// <summary>Makes these values equal to the others, keywords included.</summary>
    public void CopyFrom(ShaderValues other) {
        if (ReferenceEquals(this, other)) return;
        Clear();
        if (numbers.Length < other.used) numbers = new uint[other.used];
        other.numbers.AsSpan(0, other.used).CopyTo(numbers);
        used = other.used;
        entries.AddRange(other.entries);
        foreach (var (id, at) in other.places) places.Add(id, at);
        keywords.AddRange(other.keywords);
        foreach (var e in entries) Changed(e.Id);
        if (keywords.Count > 0) Changed(0);
    }

    /// <summary>Forgets all values and keywords.</summary>
    public void Clear() {
        MainThread.Check();
        if (IsEmpty) return;
        Changing(0);
        entries.Clear();
        places.Clear();
        keywords.Clear();
        used = 0;
        Changed(0);
    }

    /// <summary>A value or a keyword is about to be set; 0 without one: any of them.</summary>
    private protected virtual void Changing(int id, string? keyword = null) { }

    /// <summary>Something was set; 0: not only one value.</summary>
    private protected virtual void Changed(int id) {
        Version = NextVersion();
        looks?.Clear();
    }

    /// <summary>Something was set that each thing in a slot brings itself: what draws of those have found stays true.</summary>
    private protected void ChangedForSlots() {
        Version = NextVersion();
        looks?.RemoveAll(static known => !known.IsOfSlots);
    }

    // What draws have made of these values, by what else they were drawn with: versions, since no others ever have the same.
    struct KnownLook {
        public (long Material, long Renderer, long Lightmap) With;
        public bool IsOfSlots;
        public ShaderFile File;
        public int Since;
        public Look? Look;
    }
    List<KnownLook>? looks;
    const int MostLooks = 32, RestlessFrames = 2;
    int newIn = -RestlessFrames - 1;                    // the frame in which something was last looked for that wasn't known
    bool isRestless;                                    // so it was shortly before, too: more changes may follow

    /// <summary>
    /// All that a draw takes from its values, of which these are the nearest. None in the first frame after a change that has followed another one.
    /// </summary>
    internal Look? FindLook(in ValueSource source, Material material, bool isOfSlots) {
        var file = material.Shader.File;
        var own = isOfSlots ? material.SharedVersion : material.Version;
        var with = (own, source.Renderer?.Version ?? 0, source.Lightmap?.Version ?? 0);
        looks ??= [];
        foreach (ref var known in CollectionsMarshal.AsSpan(looks)) {
            if (known.With != with || known.IsOfSlots != isOfSlots || known.File != file) continue;
            if (known.Look is { IsOld: false }) return known.Look;
            return known.Look = known.Since == Time.Frame ? null : Look.Of(file, source, material, isOfSlots);
        }
        if (looks.Count == MostLooks) looks.Clear();
        if (newIn != Time.Frame) (isRestless, newIn) = (Time.Frame - newIn <= RestlessFrames, Time.Frame);
        var look = isRestless ? null : Look.Of(file, source, material, isOfSlots);
        looks.Add(new() { With = with, IsOfSlots = isOfSlots, File = file, Since = Time.Frame, Look = look });
        return look;
    }

    internal bool TryGet(int id, out Entry entry) {
        if (places.TryGetValue(id, out int at)) { entry = entries[at]; return entry.Count > 0 || entry.Object is EngineObject o && o.Alive(); }
        entry = default;
        return false;
    }

    /// <summary>The declaration of a value, which has its default. Only a material has a shader.</summary>
    private protected virtual ShaderValue? Known(int id) => null;

    internal static int ToInt(uint bits, ValueKind kind) => kind == ValueKind.Int ? (int)bits : (int)BitConverter.UInt32BitsToSingle(bits);
    internal static float ToFloat(uint bits, ValueKind kind) => kind == ValueKind.Int ? (int)bits : BitConverter.UInt32BitsToSingle(bits);

    bool Get(int id, Span<float> into) {
        if (TryGet(id, out var e) && e.Count > 0) {
            for (int i = 0; i < Math.Min(into.Length, e.Count); i++) into[i] = ToFloat(numbers[e.Start + i], e.Kind);
            return true;
        }
        if (Known(id) is not { Default.Length: > 0 } known) return false;
        for (int i = 0; i < Math.Min(into.Length, known.Default.Length); i++) into[i] = ToFloat(known.Default[i], known.Kind);
        return true;
    }

    void Put(int id, ValueKind kind, int width, ReadOnlySpan<uint> bits) {
        ref var e = ref Place(id, kind, bits.Length);
        if (e.Width > 0 && e.Width != width) e.Count = bits.Length;     // no longer the same array
        var to = numbers.AsSpan(e.Start, bits.Length);
        if (e.Kind == kind && e.Width == width && to.SequenceEqual(bits)) return;
        (e.Kind, e.Width, e.Object) = (kind, width, null);
        bits.CopyTo(to);
        Changed(id);
    }

    // The entry with room for so many numbers. A longer array moves to the end; the old room is lost until the next copy.
    ref Entry Place(int id, ValueKind kind, int count) {
        MainThread.Check();
        Changing(id);
        if (!places.TryGetValue(id, out int at)) {
            places.Add(id, at = entries.Count);
            entries.Add(new() { Id = id, Kind = kind, Start = used, Width = -1 });
        }
        ref var e = ref CollectionsMarshal.AsSpan(entries)[at];
        if (count == 0) {
            if (e.Kind != kind) e.Width = -1;
            (e.Kind, e.Count) = (kind, 0);
        } else if (count > e.Count && count <= e.Room) (e.Count, e.Width) = (count, -1);
        else if (count > e.Count) {
            int start = e.Start + e.Count == used ? e.Start : used;
            if (start + count > numbers.Length) Array.Resize(ref numbers, Math.Max(start + count, numbers.Length * 2));
            numbers.AsSpan(e.Start, e.Count).CopyTo(numbers.AsSpan(start));
            (e.Start, e.Count, e.Room, e.Width) = (start, count, count, -1);
            used = start + count;
        }
        return ref e;
    }

    static ReadOnlySpan<uint> Bits(in Vector4 v) => MemoryMarshal.Cast<Vector4, uint>(new ReadOnlySpan<Vector4>(in v));

    internal static bool IsTextureScale(int id) => ValueName.TextOf(id).EndsWith("_ST", StringComparison.Ordinal);
}
