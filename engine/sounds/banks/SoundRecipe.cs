/*
 * Computes a sound from its description and returns it as the bytes of a 16-bit .wav file;
 * SoundProject uses it for sounds written as .json. Make creates one buffer for each side and lets
 * AddLayer add every layer to them. A layer is first made in a buffer of its own, by AddNote for
 * each note from NotesOf, then filtered, swelled and mixed in by Fold. Only when all layers are in
 * does Make find the loudest sample, thin out the samples if a lower rate is wanted, and pass the
 * level to ToFile.
 */
using System.Buffers.Binary;
using System.Globalization;

namespace Engine.Sounds;

/// <summary>Makes a .wav file out of a text: tones and noise with envelopes and filters, in layers.</summary>
static class SoundRecipe {
    const int Rate = Mixer.Rate, Overlap = Rate / 2;

    internal static readonly string[] Names = ["seconds", "loops", "stereo", "volume", "rate", "layers"];
    internal static readonly string[] LayerNames = [
        "wave", "pitch", "slide", "notes", "tempo", "partials", "volume", "side", "at", "attack", "fall", "low", "high", "swell", "seed",
    ];

    /// <summary>
    /// AddNote treats whatever has no arm of its own in its switch as noise, so a new wave needs
    /// one there.
    /// </summary>
    internal enum Wave { Sine, Triangle, Square, Saw, Noise }

    /// <summary>Throws a <see cref="ContentException"/>.</summary>
    public static byte[] Make(ContentNode node) {
        node.Allow(Names);
        int frames = (int)(Within(node, "seconds", 1, 0.01f, 300) * Rate);
        bool loops = node.Get("loops")?.Bool ?? false, stereo = node.Get("stereo")?.Bool ?? false;
        var sides = new float[stereo ? 2 : 1][];
        for (int side = 0; side < sides.Length; side++) sides[side] = new float[frames];
        foreach (var layer in node.Get("layers")?.List ?? throw node.Fault("a sound needs layers")) AddLayer(layer, sides, loops);
        // Scales the loudest sample of either side to the wanted volume, which keeps the balance
        // between the sides. Silence gets 0, as there is nothing to divide by. Thin only averages,
        // so it can't push a sample above this peak.
        float loudest = sides.Max(static s => s.Max(MathF.Abs)), level = loudest > 0 ? Within(node, "volume", 0.8f, 0, 1) / loudest : 0;
        int rate = node.Get("rate")?.Int ?? Rate;
        if (rate is < 8000 or > Rate || Rate % rate != 0) throw node.Get("rate")!.Fault("expected 48000 or a whole part of it, such as 24000");
        return ToFile(rate == Rate ? sides : [.. sides.Select(side => Thin(side, Rate / rate))], level, rate);
    }

    // Long sounds without high tones need fewer samples.
    static float[] Thin(float[] samples, int by) {
        var thin = new float[samples.Length / by];
        // Each result is the mean of a group of samples, and an incomplete group at the end is
        // dropped: 7 samples by 2 give 3, and the loop stops at 6 to stay inside the result.
        for (int i = 0; i < samples.Length / by * by; i++) thin[i / by] += samples[i] / by;
        return thin;
    }

    static void AddLayer(ContentNode node, float[][] sides, bool loops) {
        node.Allow(LayerNames);
        var wave = node.Get("wave")?.Enum<Wave>() ?? Wave.Sine;
        float volume = Within(node, "volume", 1, 0, 10), side = Within(node, "side", 0, -1, 1), at = Within(node, "at", 0, 0, 300);
        float low = Within(node, "low", 0, 0, Rate / 2), high = Within(node, "high", 0, 0, Rate / 2);
        var swell = node.Get("swell")?.Numbers(3);      // seconds, depth, and where in the wave it begins
        if (swell is [<= 0, ..]) throw node.Get("swell")!.Fault("a swell takes some time");
        // Without a seed the line of the layer serves, so the same text gives the same noise again
        // and layers on different lines differ.
        int frames = sides[0].Length, seed = node.Get("seed")?.Int ?? node.Line;
        var notes = NotesOf(node);
        float[] made = [];
        for (int s = 0; s < sides.Length; s++) {
            if (s == 0 || wave == Wave.Noise) {         // noise is wide, a tone the same on both sides
                // A loop gets twice the room: the second half takes what sounds beyond the end,
                // and Fold lays it over the beginning.
                made = new float[loops ? frames * 2 : frames];
                // Each side has its own sequence: seed 3 uses 6 and 7, seed 4 uses 8 and 9.
                var random = new Random(seed * 2 + s);
                foreach (var (start, pitch) in notes) AddNote(node, wave, made, (int)((at + start) * Rate), pitch, random);
                if (high > 0) Filter(made, high, isHigh: true);
                if (low > 0) Filter(made, low, isHigh: false);
                // Swings between full loudness and 1 - depth. With [4, 0.6, 0] the factor is 0.4
                // at the start and 1 after 2 seconds; a third value of 0.5 starts at full loudness
                // instead.
                if (swell != null)
                    for (int i = 0; i < made.Length; i++)
                        made[i] *= 1 - swell[1] * (0.5f + 0.5f * MathF.Cos(MathF.Tau * ((float)i / Rate / swell[0] + swell[2])));
            }
            // Moving to one side only lowers the other: 0.5 leaves the first side at half and the
            // second at full. A single side ignores it.
            float loud = volume * (sides.Length == 1 ? 1 : s == 0 ? Math.Min(1, 1 - side) : Math.Min(1, 1 + side));
            Fold(made, sides[s], loud, loops, wave == Wave.Noise && node.Get("fall") == null);
        }
    }

    // A loop goes on as it ended: notes ring on at its beginning, endless noise passes softly into itself.
    static void Fold(float[] made, float[] into, float loud, bool loops, bool isEndless) {
        int frames = into.Length, overlap = Math.Min(Overlap, frames / 2);
        for (int i = 0; i < frames; i++) {
            float here = made[i], past = loops ? made[frames + i] : 0;
            if (loops && isEndless) {
                // At the first sample only past counts, and that is the one made right after the
                // last sample of the loop, so the seam has no jump. The roots keep the loudness
                // even, because the squares of both shares add up to 1.
                float part = Math.Min(1, (float)i / overlap);
                here = here * MathF.Sqrt(part) + past * MathF.Sqrt(1 - part);
            } else here += past;
            into[i] += here * loud;
        }
    }

    static void AddNote(ContentNode node, Wave wave, float[] into, int start, float pitch, Random random) {
        float attack = Within(node, "attack", 0.002f, 0, 60), fall = Within(node, "fall", 0, 0, 60), slide = Within(node, "slide", pitch, 1, 20_000);
        var partials = node.Get("partials")?.List.ConvertAll(static p => p.Numbers(3)) ?? [[1, 1, 1]];      // pitch, loudness and length beside the first
        foreach (var partial in partials) {
            if (partial[2] <= 0) throw node.Get("partials")!.Fault("each partial has a pitch, a loudness and a length");
            // The factor for one sample, chosen so that the level drops to a thousandth after fall
            // times the length of the partial: 2 seconds and 0.5 make 1 second. Without a fall it
            // stays 1 and the tone lasts to the end of the buffer.
            double phase = 0, falls = fall > 0 ? Math.Pow(0.001, 1 / (fall * partial[2] * Rate)) : 1, level = partial[1];
            for (int i = start; i < into.Length && Math.Abs(level) > 1e-4; i++, level *= falls) {
                float since = (float)(i - start) / Rate;
                // The pitch moves in a straight line and then stays, taking the time of the fall,
                // or one second without one. From 400 to 200 with a fall of 0.5 it is at 300 after
                // 0.25 seconds.
                double now = pitch + (slide - pitch) * Math.Min(1, since / (fall > 0 ? fall : 1));
                // Counted in whole waves and summed up step by step, so a changing pitch never
                // makes the wave jump.
                phase += now * partial[0] / Rate;
                float t = (float)(phase - Math.Floor(phase));
                float value = wave switch {
                    Wave.Sine => MathF.Sin(MathF.Tau * t),
                    Wave.Triangle => 1 - 4 * MathF.Abs(t - 0.5f),
                    Wave.Square => t < 0.5f ? 1 : -1,
                    Wave.Saw => 2 * t - 1,
                    _ => random.NextSingle() * 2 - 1
                };
                into[i] += value * (float)level * (attack > 0 ? Math.Min(1, since / attack) : 1);
            }
        }
    }

    // Twice, for a clear edge.
    static void Filter(float[] samples, float edge, bool isHigh) {
        // The share of the way that slow moves towards each sample; about 0.123 for an edge of
        // 1000 at a rate of 48000. A low edge makes slow lag more.
        float share = 1 - MathF.Exp(-MathF.Tau * edge / Rate);
        for (int pass = 0; pass < 2; pass++) {
            float slow = 0;
            for (int i = 0; i < samples.Length; i++) {
                slow += (samples[i] - slow) * share;
                samples[i] = isHigh ? samples[i] - slow : slow;
            }
        }
    }

    // "A4:1 C5+E5:2 -:1": names and lengths in beats; "+" sounds together, "-" is a rest.
    static List<(float Start, float Pitch)> NotesOf(ContentNode node) {
        if (node.Get("notes") is not { } text) return [(0, Within(node, "pitch", 440, 1, 20_000))];
        // At tempo 120 a beat is 0.5 seconds, and the example above starts A4 at 0, C5 and E5 at
        // 0.5, and the rest at 1.5.
        float beat = 60 / Within(node, "tempo", 100, 1, 1000), at = 0;
        var notes = new List<(float, float)>();
        foreach (string word in text.Text.Split(' ', StringSplitOptions.RemoveEmptyEntries)) {
            int colon = word.IndexOf(':');
            float length = 1;
            if (colon >= 0 && !(float.TryParse(word[(colon + 1)..], NumberStyles.Float, CultureInfo.InvariantCulture, out length) && length > 0))
                throw text.Fault($"\"{word}\" has no length");
            foreach (string name in (colon < 0 ? word : word[..colon]).Split('+'))
                if (name != "-")
                    notes.Add((at, PitchOf(name) ?? throw text.Fault($"\"{name}\" is no note such as A4 or C#5")));
            // The length only moves the start of the next word. How long a note rings depends on
            // "fall".
            at += length * beat;
        }
        return notes;
    }

    static float? PitchOf(string name) {
        // The place in the text is the number of semitones above C: D is 2, F is 5, A is 9. The
        // spaces stand for the black keys, so a space as a name has to be refused below.
        int step = name.Length is 2 or 3 ? "C D EF G A B".IndexOf(name[0]) : -1;
        if (step < 0 || name[0] == ' ' || !char.IsAsciiDigit(name[^1]) || name.Length == 3 && name[1] is not ('#' or 'b')) return null;
        if (name.Length == 3) step += name[1] == '#' ? 1 : -1;
        // Counted from A4 at 440: C5 is 9 semitones down and one octave up, 2 to the power of
        // 0.25, about 523.3. Cb4 has step -1 and correctly lands on B3.
        return 440 * MathF.Pow(2, (step - 9) / 12f + name[^1] - '4');
    }

    /// <summary>
    /// The usual value is returned without a check of the range; a given one may lie on either end.
    /// </summary>
    static float Within(ContentNode node, string name, float usual, float least, float most) =>
        node.Get(name) is not { } value ? usual
        : value.Number is var n && n >= least && n <= most ? n
        : throw value.Fault($"expected a number from {least} to {most}");

    static byte[] ToFile(float[][] sides, float level, int rate) {
        int frames = sides[0].Length, bytes = frames * sides.Length * 2;
        // The header takes 44 bytes. Its sizes count bytes, not samples: one second in stereo at
        // 48000 has 192000 bytes of data.
        var file = new byte[44 + bytes];
        var head = file.AsSpan();
        "RIFF"u8.CopyTo(head);
        BinaryPrimitives.WriteInt32LittleEndian(head[4..], 36 + bytes);
        "WAVEfmt "u8.CopyTo(head[8..]);
        BinaryPrimitives.WriteInt32LittleEndian(head[16..], 16);
        BinaryPrimitives.WriteInt16LittleEndian(head[20..], 1);
        BinaryPrimitives.WriteInt16LittleEndian(head[22..], (short)sides.Length);
        BinaryPrimitives.WriteInt32LittleEndian(head[24..], rate);
        BinaryPrimitives.WriteInt32LittleEndian(head[28..], rate * sides.Length * 2);
        BinaryPrimitives.WriteInt16LittleEndian(head[32..], (short)(sides.Length * 2));
        BinaryPrimitives.WriteInt16LittleEndian(head[34..], 16);
        "data"u8.CopyTo(head[36..]);
        BinaryPrimitives.WriteInt32LittleEndian(head[40..], bytes);
        // The sides alternate within each frame, as the format wants it. The level keeps the peak
        // at 1 or below, so the product fits into a short.
        for (int i = 0, at = 44; i < frames; i++)
            foreach (var side in sides) { BinaryPrimitives.WriteInt16LittleEndian(head[at..], (short)MathF.Round(side[i] * level * 32767)); at += 2; }
        return file;
    }
}
