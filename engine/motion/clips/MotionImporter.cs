/*
 * Samples the keys of each transform at evenly spaced moments and packs the results into the
 * pictures of a clip. Read takes the duration and rate first, as they give the number of pictures
 * that every curve is sampled for. It then sorts the channels into absent, fixed and moving, lets
 * MotionFile.Place give the moving ones their offsets, and fills picture after picture. A fixed
 * channel keeps its one value in the target and takes no room in the pictures. Import passes the
 * result of Read on to be written as bytes.
 */
using System.Buffers.Binary;

namespace Engine.Motion;

/// <summary>Makes clips out of keys that are written as text. Faults are thrown as <see cref="ContentException"/>.</summary>
static class MotionImporter {
    const float UsualRate = 30, LongestSeconds = 3600;

    internal static readonly string[] Names = ["duration", "loops", "rate", "straight", "curves", "events"];
    internal static readonly string[] CurveNames = ["rotation", "position", "scale", "straight"], EventNames = ["time", "call", "argument"];

    public static byte[] Import(ContentNode file) => MotionFile.Write(Read(file));

    public static MotionData Read(ContentNode file) {
        file.Allow(Names);
        var curves = file.Get("curves") ?? throw file.Fault("expected \"curves\": for the path of each transform its keys");
        float duration = (file.Get("duration") ?? throw file.Fault("expected a \"duration\" in seconds")).Number, rate = file.Get("rate")?.Number ?? UsualRate;
        // Written as a range that must match, so that NaN is refused too.
        if (duration is not (>= 0 and <= LongestSeconds)) throw file.Get("duration")!.Fault($"expected 0 to {LongestSeconds} seconds");
        // Without a "rate" the usual one is in range, so the node exists whenever this throws.
        if (rate is not (>= 1 and <= 240)) throw file.Get("rate")!.Fault("expected 1 to 240 pictures a second");
        bool loops = file.Get("loops")?.Bool ?? false, straight = file.Get("straight")?.Bool ?? false;
        // One more picture than there are steps, as both ends are shown: 1.5 s at 30 gives 46. Any
        // duration above 0 gets at least two, or a clip of 0.01 s would have only its beginning.
        // The pictures are spread evenly over the duration, so the true rate can differ a little
        // from the given one.
        int pictures = duration == 0 ? 1 : Math.Max(2, (int)MathF.Round(duration * rate) + 1);

        var targets = new ClipTarget[curves.Members.Count];
        var values = new Channels[targets.Length];
        for (int i = 0; i < targets.Length; i++) {
            var (path, given) = curves.Members[i];
            given.Allow(CurveNames);
            // A transform's own "straight" goes before that of the file.
            bool isStraight = given.Get("straight")?.Bool ?? straight;
            Vector3[]? Sampled(string name) => given.Get(name) is { } keys ? Sample(keys, duration, loops, isStraight, pictures) : null;
            var turns = Sampled("rotation") is { } angles ? Turns(angles) : null;
            var (places, sizes) = (Sampled("position"), Sampled("scale"));
            values[i] = new(turns, places, sizes);
            targets[i] = new() {
                Path = path, Rotation = Kind(turns), Position = Kind(places), Scale = Kind(sizes),
                FixedRotation = turns?[0] ?? Quaternion.Identity, FixedPosition = places?[0] ?? default, FixedScale = sizes?[0] ?? Vector3.One,
            };
        }

        // Turns the 0 that Kind gave to moving channels into offsets, so it must come before the
        // pictures are filled.
        int pictureBytes = MotionFile.Place(targets);
        var memory = new byte[checked(pictures * pictureBytes)];
        for (int p = 0; p < pictures; p++) {
            var picture = memory.AsSpan(p * pictureBytes, pictureBytes);
            for (int i = 0; i < targets.Length; i++) {
                // Fixed and Absent are negative, so this leaves out what has no place in a
                // picture.
                if (targets[i].Rotation >= 0)
                    for (int k = 0; k < 4; k++)
                        BinaryPrimitives.WriteInt16LittleEndian(picture[(targets[i].Rotation + k * 2)..], MotionFile.Packed(values[i].Turns![p][k]));
                if (targets[i].Position >= 0) Write(picture[targets[i].Position..], values[i].Places![p]);
                if (targets[i].Scale >= 0) Write(picture[targets[i].Scale..], values[i].Sizes![p]);
            }
        }
        return new(duration, loops, pictures, pictureBytes, targets, Events(file.Get("events"), duration), memory);
    }

    readonly record struct Channels(Quaternion[]? Turns, Vector3[]? Places, Vector3[]? Sizes);

    /// <summary>
    /// Compares exactly with the first value, which exists because there is at least one picture. A
    /// clip of one picture therefore has no moving channels, and its pictures take 0 bytes.
    /// </summary>
    static int Kind<T>(T[]? values) where T : IEquatable<T> =>
        values == null ? ClipTarget.Absent : values.AsSpan().IndexOfAnyExcept(values[0]) < 0 ? ClipTarget.Fixed : 0;

    static Vector3[] Sample(ContentNode list, float duration, bool loops, bool straight, int pictures) {
        var keys = new List<(float Time, Vector3 Value)>();
        foreach (var key in list.List) {
            var n = key.Numbers(4);
            if (n[0] < 0 || n[0] > duration) throw key.Fault($"this key lies at {n[0]} s of {duration}");
            // Equal times pass, as two keys at one time make a jump: from that moment on the curve
            // starts at the later key.
            if (keys.Count > 0 && n[0] < keys[^1].Time) throw key.Fault("the keys must be in order of time");
            keys.Add((n[0], new(n[1], n[2], n[3])));
        }
        if (keys.Count == 0) throw list.Fault("expected at least one key: a time and three numbers");
        // With a period the curve also looks past its ends, so that a loop goes smoothly from its
        // last key to its first.
        var curve = new KeyCurve(keys, loops ? duration : 0, straight);
        var values = new Vector3[pictures];
        // The last picture takes the duration itself, so rounding can't miss a key at the end, and
        // a single picture doesn't divide 0 by 0. For 2 s in 61 pictures, picture 15 lies at 2 *
        // 15 / 60 = 0.5 s.
        for (int p = 0; p < pictures; p++) values[p] = curve.At(p == pictures - 1 ? duration : duration * p / (pictures - 1));
        return values;
    }

    // Angles are joined as angles, so a full turn is one. Then neighbours are brought to the same side.
    static Quaternion[] Turns(Vector3[] angles) {
        var turns = new Quaternion[angles.Length];
        for (int p = 0; p < turns.Length; p++) {
            turns[p] = Quaternion.Euler(angles[p].X, angles[p].Y, angles[p].Z);
            // A quaternion and its negative are the same rotation, but MotionData.Turn goes
            // straight from one picture to the next and would take the long way between opposite
            // signs. The one before has already been turned, so the choice carries on through the
            // clip.
            if (p > 0 && Quaternion.Dot(turns[p], turns[p - 1]) < 0) turns[p] = -turns[p];
        }
        return turns;
    }

    static ClipEvent[] Events(ContentNode? list, float duration) {
        if (list == null) return [];
        // Events may be written in any order; MotionData sorts them by time and keeps this order
        // among those of the same time.
        var events = new ClipEvent[list.List.Count];
        for (int i = 0; i < events.Length; i++) {
            var e = list.List[i];
            e.Allow(EventNames);
            float time = e.Get("time")?.Number ?? 0;
            if (time < 0 || time > duration) throw e.Fault($"this event lies at {time} s of {duration}");
            string call = (e.Get("call") ?? throw e.Fault("expected the name of a method to \"call\"")).Text;
            events[i] = new(time, call, e.Get("argument") is { } number ? Argument(number) : 0);
        }
        return events;
    }

    // Sounds have numbers without a sign; a method gets the same bits.
    static int Argument(ContentNode number) =>
        number.Whole<long>() is >= int.MinValue and <= uint.MaxValue and var n ? unchecked((int)n) : throw number.Fault("expected a smaller number");

    static void Write(Span<byte> to, Vector3 value) { for (int k = 0; k < 3; k++) BinaryPrimitives.WriteSingleLittleEndian(to[(k * 4)..], value[k]); }
}
