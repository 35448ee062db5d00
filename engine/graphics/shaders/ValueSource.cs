using System.Runtime.InteropServices;

namespace Engine.Graphics;

/// <summary>Where a draw takes its values from: the first of these that has one.</summary>
internal readonly struct ValueSource(ShaderValues? draw, ShaderValues? renderer, ShaderValues? material, ShaderValues? lightmap = null) {
    public readonly ShaderValues? Draw = draw, Renderer = renderer, Material = material, Lightmap = lightmap;

    public bool Find(int id, out ShaderValues from, out ShaderValues.Entry entry) {
        if (FindOwn(id, out from, out entry)) return true;
        from = ShaderValues.Global;
        return from.TryGet(id, out entry);
    }

    /// <summary>What is kept of all this, if it has stayed the same since an earlier frame.</summary>
    public Look? FindLook(Material material, bool isOfSlots) {
        if (GlContext.Current == null) return null;
        if ((Draw ?? Renderer) is { } nearest) return nearest.FindLook(this, material, isOfSlots);
        var look = material.FindLook(this, material, isOfSlots);
        if (isOfSlots) material.SlotLook = look;
        return look;
    }

    /// <summary>The same without those for every shader.</summary>
    public bool FindOwn(int id, out ShaderValues from, out ShaderValues.Entry entry) {
        if (Draw != null && Draw.TryGet(id, out entry)) { from = Draw; return true; }
        if (Renderer != null && Renderer.TryGet(id, out entry)) { from = Renderer; return true; }
        if (Material != null && Material.TryGet(id, out entry)) { from = Material; return true; }
        if (Lightmap != null && Lightmap.TryGet(id, out entry)) { from = Lightmap; return true; }
        (from, entry) = (ShaderValues.Global, default);
        return false;
    }

    public int Int(int id, int missing) => Find(id, out var from, out var e) && e.Count > 0 ? ShaderValues.ToInt(from.Numbers(e)[0], e.Kind) : missing;

    /// <summary>Keywords that are on in any of them, as bits of this shader.</summary>
    public ulong Keywords(ShaderFile file) => file.GlobalKeywords | OwnKeywords(file);

    /// <summary>The same without those for every shader.</summary>
    public ulong OwnKeywords(ShaderFile file) => Bits(file, Draw) | Bits(file, Renderer) | Bits(file, Material) | Bits(file, Lightmap);

    static ulong Bits(ShaderFile file, ShaderValues? values) => values == null || values.KeywordList.Count == 0 ? 0 : file.KeywordBits(values.KeywordList);

    /// <summary>
    /// Writes the constant block of a shader. Things in slots bring themselves what they may differ in, also when these are the values
    /// of the first of several.
    /// </summary>
    public void Pack(ShaderFile file, Span<byte> to, bool isOfSlots) {
        foreach (var v in file.Values) {
            if (!v.IsConstant) continue;
            bool found = Find(v.Id, out var from, out var e) && e.Count > 0;
            if (found && isOfSlots && v.MayDiffer && e.Count <= 4) found = (from = ShaderValues.Global).TryGet(v.Id, out e) && e.Count > 0;
            Pack(v, found ? from : null, e, to);
        }
    }

    /// <summary>Writes one value to its place in the constant block; without a giver its default.</summary>
    public static void Pack(ShaderValue v, ShaderValues? from, in ShaderValues.Entry e, Span<byte> to) {
        var type = v.Numbers;
        int length = Math.Max(1, v.Length), stride = v.Length > 0 ? (type.Size + 15) / 16 * 16 : 0;
        var bits = from != null ? from.Numbers(e) : v.Default;
        int width = from != null ? Math.Max(1, e.Width) : v.Default.Length;
        var kind = from != null ? e.Kind : type.IsFloat ? ValueKind.Float : ValueKind.Int;
        if (type.Base == 'f' && kind != ValueKind.Int && type.Columns == 1 && !v.IsColour && v.Length == 0 && width >= type.Rows) {         // most of them
            MemoryMarshal.AsBytes(bits[..type.Rows]).CopyTo(to[v.Offset..]);
            return;
        }
        int first = 0;
        // They lie there as they are given.
        if (from != null && v.Length > 0 && type.Base == 'f' && kind != ValueKind.Int && !v.IsColour && type.Rows == 4 && width == type.Count) {
            first = Math.Min(length, bits.Length / width);
            MemoryMarshal.AsBytes(bits[..(first * width)]).CopyTo(to[v.Offset..]);
        }
        if (v.Default.Length == 0) length = Math.Min(length, (bits.Length + width - 1) / Math.Max(1, width));         // beyond lies nothing
        for (int i = first; i < length; i++) {
            // Beyond the entries that were set, arrays have the default.
            var element = from == null ? bits : i * width < bits.Length ? bits.Slice(i * width, Math.Min(width, bits.Length - i * width)) : v.Default;
            Write(v, type, element, i * width < bits.Length ? kind : type.IsFloat ? ValueKind.Float : ValueKind.Int, to[(v.Offset + i * stride)..]);
        }
    }

    static void Write(ShaderValue v, NumberType type, ReadOnlySpan<uint> from, ValueKind kind, Span<byte> to) {
        int side = from.Length == 16 ? 4 : type.Rows;   // matrices are given as 4 x 4, defaults as they are
        for (int column = 0; column < type.Columns; column++)
            for (int row = 0; row < type.Rows; row++) {
                int at = type.Columns > 1 ? column * side + row : row;
                if (at >= from.Length) continue;
                uint bits = from[at];
                if (type.IsFloat) {
                    float f = ShaderValues.ToFloat(bits, kind);
                    if (v.IsColour && row < 3) f = Colour.ToLinear(f);
                    bits = BitConverter.SingleToUInt32Bits(f);
                } else {
                    int i = ShaderValues.ToInt(bits, kind);
                    bits = type.Base == 'b' ? i != 0 ? 1u : 0 : (uint)i;
                }
                MemoryMarshal.Write(to[(column * 16 + row * 4)..], bits);
            }
    }
}
