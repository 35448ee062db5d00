using System.Diagnostics;
using System.Runtime.InteropServices;

namespace Engine.Sounds;

/// <summary>Sums all voices into blocks of stereo. It may run on a thread of its own: it takes no lock and allocates nothing.</summary>
sealed class Mixer {
    /// <summary>The sample rate.</summary>
    public const int Rate = 48_000;
    public const int Block = 512, MostVoices = 1024;
    const int Second = Rate / Block, Quick = 64;
    const float Loudest = 1e6f;

    readonly Voice?[] arriving = new Voice?[MostVoices];
    readonly Voice[] voices = new Voice[MostVoices];
    readonly float[] left = new float[Block], right = new float[Block];
    readonly (float Left, float Right, long Ticks, long EffectTicks)[] blocks = new (float, float, long, long)[Second];
    uint arrived, taken;
    int count;
    long mixed;
    float limit = 1;

    /// <summary>In such an order that each leads into a later one; the last is heard.</summary>
    public volatile Bus[] Buses = [new(Sound.IdOf("Master"))];

    /// <summary>Gets every mixed block, on the mixer's thread.</summary>
    public volatile Action<float[]>? Mixed;

    /// <summary>Blocks since the start.</summary>
    public long Blocks => Volatile.Read(ref mixed);

    /// <summary>Main thread. There must be no more than <see cref="MostVoices"/> that are not over.</summary>
    public void Add(Voice voice) {
        arriving[arrived % MostVoices] = voice;
        Volatile.Write(ref arrived, arrived + 1);
    }

    /// <summary>Writes the next block, left and right beside each other.</summary>
    public void Mix(float[] into) {
        long start = Stopwatch.GetTimestamp(), effects = 0;
        var buses = Buses;
        foreach (var bus in buses) { Array.Clear(bus.Left); Array.Clear(bus.Right); }
        MoveVoices();
        foreach (var bus in buses) {
            if (bus.Reverb is { } reverb) {
                long before = Stopwatch.GetTimestamp();
                reverb.Run(bus.Left, bus.Right);
                effects += Stopwatch.GetTimestamp() - before;
            }
            bus.HandOn();
        }
        var (peakLeft, peakRight) = Finish(buses[^1], into);
        blocks[mixed % Second] = (peakLeft, peakRight, Stopwatch.GetTimestamp() - start, effects);
        Volatile.Write(ref mixed, mixed + 1);
        Mixed.Tell(into);
    }

    /// <summary>As much time goes by, and nothing is heard. All voices must be silent.</summary>
    public void Pass() {
        MoveVoices();
        Volatile.Write(ref mixed, mixed + 1);
    }

    void MoveVoices() {
        for (uint all = Volatile.Read(ref arrived); taken != all; taken++) {
            voices[count++] = arriving[taken % MostVoices]!;
            arriving[taken % MostVoices] = null;
        }
        for (int i = count - 1; i >= 0; i--) {
            var voice = voices[i];
            bool goesOn = voice.Mix(left, right, out bool isHeard);
            if (isHeard) {
                Clean(left);
                Clean(right);
                HandOut(voice);
            }
            if (goesOn) continue;
            voices[i] = voices[--count];
            voices[count] = null!;
            voice.End();
            voice.IsOver = true;
        }
    }

    // What is no sound counts as silence: in an echo it would go round for ever.
    static void Clean(float[] samples) {
        var most = new Vector<float>(Loudest);
        bool isSound = true;
        foreach (var part in MemoryMarshal.Cast<float, Vector<float>>(samples.AsSpan())) isSound &= Vector.LessThanOrEqualAll(Vector.Abs(part), most);
        if (isSound) return;
        foreach (ref float sample in samples.AsSpan()) if (!(MathF.Abs(sample) <= Loudest)) sample = 0;
    }

    void HandOut(Voice voice) {
        if (voice.Bus is { } bus) {
            Add(left, bus.Left, 1, 1);
            Add(right, bus.Right, 1, 1);
        }
        for (int i = 0; i < Sound.MostSends; i++)
            if (voice.SendBuses[i] is { } other && voice.SendLevels[i] is > 0 and var level) other.Send(left, right, level);
    }

    // Too loud a sum is turned down as a whole, and comes back slowly: cut off, it would rattle.
    (float Left, float Right) Finish(Bus last, float[] into) {
        float l = 0, r = 0;
        for (int i = 0; i < Block; i++) { l = Math.Max(l, MathF.Abs(last.Left[i])); r = Math.Max(r, MathF.Abs(last.Right[i])); }
        float loudest = Math.Max(l, r), from = limit;
        limit = Math.Min(Math.Min(1, limit + 0.02f), loudest > 1 ? 1 / loudest : 1);
        int way = limit < from ? Quick : Block;         // at once would click; what is too loud until then is cut
        for (int i = 0; i < Block; i++) {
            float level = from + (limit - from) * Math.Min(i, way) / way;
            (into[i * 2], into[i * 2 + 1]) = (Math.Clamp(last.Left[i] * level, -1, 1), Math.Clamp(last.Right[i] * level, -1, 1));
        }
        return (Math.Min(1, l), Math.Min(1, r));
    }

    /// <summary>Any thread: what the last second was like.</summary>
    public void Measure(ref SoundFigures figures) {
        long all = Math.Min(Blocks, Second), ticks = 0, effects = 0;
        if (all == 0) return;
        for (int i = 0; i < all; i++) {
            var block = blocks[i];
            figures.PeakLeft = Math.Max(figures.PeakLeft, block.Left);
            figures.PeakRight = Math.Max(figures.PeakRight, block.Right);
            ticks += block.Ticks;
            effects += block.EffectTicks;
        }
        float percent = 100f * Rate / (Stopwatch.Frequency * (float)(all * Block));
        figures.Cpu = ticks * percent;
        figures.EffectCpu = effects * percent;
    }

    /// <summary>Adds one block to another, with a loudness that changes evenly.</summary>
    public static void Add(float[] from, float[] to, float level, float toLevel) {
        if (level == toLevel) {
            if (level == 0) return;
            var a = MemoryMarshal.Cast<float, Vector<float>>(from.AsSpan());
            var b = MemoryMarshal.Cast<float, Vector<float>>(to.AsSpan());
            for (int i = 0; i < a.Length; i++) b[i] += a[i] * level;
            return;
        }
        float step = (toLevel - level) / Block;
        for (int i = 0; i < Block; i++, level += step) to[i] += from[i] * level;
    }
}
