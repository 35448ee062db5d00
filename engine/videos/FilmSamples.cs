using System.Diagnostics;

namespace Engine.Videos;

/// <summary>The sound of a film. It comes up to a second and a half before it is due, and waits here. Any thread.</summary>
sealed unsafe class FilmSamples {
    const int Seconds = 4;                              // room, for what is early and what is late
    const float MostLate = 0.15f, Newest = 0.03f;       // seconds

    readonly Lock gate = new();
    float[] ring = [];
    int start, frames;                                  // in whole frames
    long due, pausedAt;                                 // when the first one is to be heard; 0: not paused
    bool isRunning;

    public int Rate { get; private set; }
    public int Channels { get; private set; }

    public void Shape(int rate, int channels) {
        lock (gate) {
            (Rate, Channels, start, frames, isRunning, pausedAt) = (rate, channels, 0, 0, false, 0);
            ring = new float[rate * Seconds * channels];
        }
    }

    public void Write(short* from, int count, double secondsAhead) {
        lock (gate) {
            int room = Rate * Seconds;
            if (frames == 0) due = Now + (long)(secondsAhead * Stopwatch.Frequency);
            if (frames + count > room) Drop(Math.Min(frames, frames + count - room));
            count = Math.Min(count, room);
            for (int i = 0, at = (start + frames) % room * Channels; i < count * Channels; i++) {
                ring[at] = from[i] / 32768f;
                if (++at == ring.Length) at = 0;
            }
            frames += count;
            if (FramesDue > Rate) Drop(FramesDue - Rate);   // nobody takes them: a second is kept
        }
    }

    /// <summary>Numbers that are due and were not taken.</summary>
    public int Waiting { get { lock (gate) return Math.Min(frames, FramesDue) * Channels; } }

    /// <summary>Takes numbers that are due in so many seconds, whole frames only.</summary>
    public int Take(Span<float> into, float ahead = 0) {
        lock (gate) return Channels == 0 ? 0 : Read(into, Math.Min(frames, FramesIn(ahead))) * Channels;
    }

    /// <summary>
    /// For those who play them at their rate: what is overdue goes, or all that follows would be late as well. Those who begin start with their
    /// picture; others may be a little late, as devices take many at once. Of a film whose sound is always late, the newest is heard.
    /// </summary>
    public void CatchUp(bool begins) {
        lock (gate) if (FramesDue > (begins ? 0 : Rate * MostLate)) Drop(Math.Min(FramesDue, frames - (int)(Rate * Newest)));
    }

    /// <summary>For those who play them at their rate: begins when the first one is due, and then gives as many as are wanted.</summary>
    public int Play(Span<float> into) {
        lock (gate) {
            if (Channels == 0 || pausedAt != 0 || !isRunning && FramesDue <= 0) return 0;
            CatchUp(!isRunning);
            int got = Read(into, frames);
            isRunning = got > 0;
            return got;
        }
    }

    public void Pause() { lock (gate) if (pausedAt == 0) pausedAt = Now; }

    public void Resume() {
        lock (gate) {
            if (pausedAt != 0) due += Now - pausedAt;
            pausedAt = 0;
        }
    }

    /// <summary>After a jump in time.</summary>
    public void Clear() { lock (gate) (start, frames, isRunning) = (0, 0, false); }

    static long Now => Stopwatch.GetTimestamp();

    int FramesDue => FramesIn(0);

    int FramesIn(float seconds) =>
        (int)Math.Clamp(((pausedAt != 0 ? pausedAt : Now) - due) * Rate / Stopwatch.Frequency + (long)(seconds * Rate), 0, int.MaxValue);

    int Read(Span<float> into, int most) {
        int count = Math.Min(most, into.Length / Channels), at = start * Channels;
        for (int i = 0; i < count * Channels; i++) {
            into[i] = ring[at];
            if (++at == ring.Length) at = 0;
        }
        Drop(count);
        return count;
    }

    void Drop(int count) {
        count = Math.Min(count, frames);
        if (count <= 0) return;
        (start, frames) = ((start + count) % (Rate * Seconds), frames - count);
        due += (long)count * Stopwatch.Frequency / Rate;
    }
}
