/*
 * Turns a clip into bytes and back. Write and Read go through the same fields in the same order,
 * and nothing in the bytes names a field, so a change to one needs the same change in the other.
 * Offsets within a picture are not written: the bytes tell for each channel whether it is absent,
 * fixed or moving, and Read has Place work the offsets out again. The importer lays out its
 * pictures with Place and Packed too, which is why they can be written as they lie in memory.
 */
using System.Buffers.Binary;
using System.Text;

namespace Engine.Motion;

/// <summary>The binary form of clips: a header of 32 bytes, the transforms, the events, and from the next multiple of 16 the pictures.</summary>
static class MotionFile {
    static ReadOnlySpan<byte> Mark => "EMOT"u8;
    /// <summary>
    /// Read accepts this version alone, so a new layout needs a new number. The flag is one bit of
    /// an int, whose other bits Read ignores.
    /// </summary>
    const int Version = 1, LoopsFlag = 1;

    public static bool Is(ReadOnlySpan<byte> data) => data.StartsWith(Mark);

    public static byte[] Write(MotionData clip) {
        var file = new MemoryStream();
        using var to = new BinaryWriter(file);
        to.Write(Mark);
        to.Write(Version);
        to.Write(clip.Duration);
        to.Write(clip.Loops ? LoopsFlag : 0);
        to.Write(clip.PictureCount);
        to.Write(clip.PictureBytes);
        to.Write(clip.Targets.Length);
        to.Write(clip.Events.Length);
        // A fixed channel has its value here, right after the three kinds; a moving one has its
        // values in the pictures, and an absent one has none.
        foreach (var t in clip.Targets) {
            WriteText(to, t.Path);
            foreach (int place in (ReadOnlySpan<int>)[t.Rotation, t.Position, t.Scale])
                to.Write((byte)(place == ClipTarget.Absent ? 0 : place == ClipTarget.Fixed ? 1 : 2));
            if (t.Rotation == ClipTarget.Fixed) for (int i = 0; i < 4; i++) to.Write(Packed(t.FixedRotation[i]));
            if (t.Position == ClipTarget.Fixed) for (int i = 0; i < 3; i++) to.Write(t.FixedPosition[i]);
            if (t.Scale == ClipTarget.Fixed) for (int i = 0; i < 3; i++) to.Write(t.FixedScale[i]);
        }
        foreach (var e in clip.Events) {
            to.Write(e.Time);
            WriteText(to, e.Method);
            to.Write(e.Argument);
        }
        while (file.Length % 16 != 0) to.Write((byte)0);
        // The array is 16 bytes longer than its pictures, so the length comes from the counts and
        // the spare room stays out of the file.
        to.Write(clip.Pictures, 0, clip.PictureCount * clip.PictureBytes);
        return file.ToArray();
    }

    /// <summary>Checks everything, so that sampling needs no more checks. Throws <see cref="InvalidDataException"/>.</summary>
    public static MotionData Read(ReadOnlySpan<byte> data) {
        var from = new Reader(data);
        from.At = Mark.Length;
        if (from.Int() is not Version and var version) throw new InvalidDataException($"a motion clip of version {version}; this program reads {Version}");
        float duration = from.Float();
        bool loops = (from.Int() & LoopsFlag) != 0;
        int pictures = from.Int(), pictureBytes = from.Int(), targetCount = from.Int(), eventCount = from.Int();
        // A transform takes at least 5 bytes and an event at least 10, so a count above the length
        // of the data can't be true. It is refused before arrays of that size are made.
        if (!float.IsFinite(duration) || duration < 0 || pictures < 1 || targetCount < 0 || eventCount < 0
            || targetCount > data.Length || eventCount > data.Length)
            throw new InvalidDataException($"{duration} seconds in {pictures} pictures of {targetCount} transforms, {eventCount} events");

        var targets = new ClipTarget[targetCount];
        for (int i = 0; i < targetCount; i++) {
            ref var t = ref targets[i];
            t.Path = from.Text();
            (t.Rotation, t.Position, t.Scale) = (Kind(from.Byte()), Kind(from.Byte()), Kind(from.Byte()));
            // The four shorts are up to 32767 in size; normalizing brings them back to length 1
            // without a division by One.
            if (t.Rotation == ClipTarget.Fixed) t.FixedRotation = Quaternion.Normalize(new(from.Short(), from.Short(), from.Short(), from.Short()));
            if (t.Position == ClipTarget.Fixed) t.FixedPosition = from.Vector();
            if (t.Scale == ClipTarget.Fixed) t.FixedScale = from.Vector();
        }
        // Needs the kinds of all transforms, as positions begin only behind the last rotation.
        // Comparing the sizes ensures that the offsets stay within a picture.
        int needed = Place(targets);
        if (pictureBytes != needed) throw new InvalidDataException($"pictures of {pictureBytes} bytes; what moves takes {needed}");
        var events = new ClipEvent[eventCount];
        for (int i = 0; i < eventCount; i++) events[i] = new(from.Float(), from.Text(), from.Int());

        // Rounds up to a multiple of 16, as the padding in Write does: 45 becomes 48, and 48
        // stays.
        int at = (from.At + 15) / 16 * 16;
        // As a long, since two large ints from the header could overflow and slip past the check
        // below.
        long bytes = (long)pictures * pictureBytes;
        if (at + bytes > data.Length) throw new InvalidDataException($"{data.Length} bytes, {at + bytes} are needed");
        return new(duration, loops, pictures, pictureBytes, targets, events, data.Slice(Math.Min(at, data.Length), (int)bytes));
    }

    /// <summary>Gives everything that moves its place in a picture: all rotations, then positions and scales. Gives the bytes of a picture.</summary>
    public static int Place(ClipTarget[] targets) {
        // Expects 0 or more for what moves, and overwrites it. Two transforms that turn, the first
        // of which also moves its position, get rotations at 0 and 8 and the position at 16, 28
        // bytes in all. This order is part of the file format: pictures written under another
        // order could have the same size and be misread.
        int at = 0;
        foreach (ref var t in targets.AsSpan()) if (t.Rotation >= 0) { t.Rotation = at; at += MotionData.RotationBytes; }
        foreach (ref var t in targets.AsSpan()) if (t.Position >= 0) { t.Position = at; at += MotionData.VectorBytes; }
        foreach (ref var t in targets.AsSpan()) if (t.Scale >= 0) { t.Scale = at; at += MotionData.VectorBytes; }
        return at;
    }

    /// <summary>
    /// Clamping keeps a part that rounding has pushed slightly past 1 from overflowing the short.
    /// 0.5 becomes 16384.
    /// </summary>
    public static short Packed(float part) => (short)MathF.Round(Math.Clamp(part, -1, 1) * MotionData.One);

    /// <summary>
    /// The 0 for a moving channel only marks it, until Place puts in the offset.
    /// </summary>
    static int Kind(byte kind) => kind switch {
        0 => ClipTarget.Absent, 1 => ClipTarget.Fixed, 2 => 0,
        _ => throw new InvalidDataException($"a transform with movement of kind {kind}"),
    };

    static void WriteText(BinaryWriter to, string text) {
        var bytes = Encoding.UTF8.GetBytes(text);
        // Counts bytes, not characters. A text of more than 65535 bytes throws an
        // OverflowException instead of being written with a wrong length.
        to.Write(checked((ushort)bytes.Length));
        to.Write(bytes);
    }

    ref struct Reader(ReadOnlySpan<byte> data) {
        readonly ReadOnlySpan<byte> data = data;
        public int At;

        public byte Byte() => Take(1)[0];
        public short Short() => BinaryPrimitives.ReadInt16LittleEndian(Take(2));
        public int Int() => BinaryPrimitives.ReadInt32LittleEndian(Take(4));
        public float Float() => BinaryPrimitives.ReadSingleLittleEndian(Take(4));
        public Vector3 Vector() => new(Float(), Float(), Float());
        /// <summary>
        /// The inner Take runs first and gives the length; the outer one then takes that many
        /// bytes.
        /// </summary>
        public string Text() => Encoding.UTF8.GetString(Take(BinaryPrimitives.ReadUInt16LittleEndian(Take(2))));

        ReadOnlySpan<byte> Take(int count) {
            // Compares with what is left, since At + count could overflow for an At near the
            // largest int.
            if (count > data.Length - At) throw new InvalidDataException("the clip ends too early");
            At += count;
            return data.Slice(At - count, count);
        }
    }
}
