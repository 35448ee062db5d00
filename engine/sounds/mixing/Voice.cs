using System.Runtime.CompilerServices;

namespace Engine.Sounds;

/// <summary>
/// One of the sounds that play; <see cref="SoundSettings"/> say how many are heard. The main thread says how it is heard, the mixer moves it on
/// and tells when it is over.
/// </summary>
sealed class Voice {
    const int ShortestFade = Mixer.Rate / 200;

    // Set by the main thread at any time.
    volatile float wantedLeft, wantedRight;
    public volatile float Pitch = 1;
    public volatile bool IsPlaced;
    public volatile Bus? Bus;
    public readonly Bus?[] SendBuses = new Bus?[Sound.MostSends];
    public readonly float[] SendLevels = new float[Sound.MostSends];
    volatile int stopWithin = -1;

    /// <summary>Set by the mixer when it has let go of it.</summary>
    public volatile bool IsOver;

    // Only the main thread's.
    public Playing Owner = null!;
    public SoundSource Source = null!;
    public (float Left, float Right) Level;             // heard from the next Show on
    public float Loudness;

    // Only the mixer's.
    Feed? feed;
    float[] left = [], right = [];                      // what came last of the feed
    Samples samples = Samples.None;                     // else all there is
    bool loops;
    int end, rate;
    double at;
    bool hasBegun;
    Glide gainLeft, gainRight, pitch, fade;

    /// <summary>Begins with samples in memory. The mixer must have let go of it.</summary>
    public Voice Begin(Playing owner, SoundSource source, Samples samples, float fadeIn) {
        Begin(owner, source, fadeIn);
        (this.samples, loops, rate) = (samples, source.Loops, samples.Rate);
        end = loops ? samples.Frames : samples.Frames - 1;
        return this;
    }

    /// <summary>Begins with samples that come while it plays.</summary>
    public Voice Begin(Playing owner, SoundSource source, Feed feed, float fadeIn) {
        Begin(owner, source, fadeIn);
        (this.feed, left, right) = (feed, new float[Mixer.Block + 1], new float[Mixer.Block + 1]);
        return this;
    }

    /// <summary>Holds nothing any more, until it begins anew.</summary>
    public void Forget() {
        (Owner, Source, feed, left, right, samples, Bus) = (null!, null!, null, [], [], Samples.None, null);
        Array.Clear(SendBuses);
    }

    void Begin(Playing owner, SoundSource source, float fadeIn) {
        (Owner, Source, Level, Loudness, Pitch, IsPlaced, stopWithin, IsOver) = (owner, source, default, 0, 1, false, -1, false);
        (end, rate, at, loops, hasBegun) = (0, 0, 0, false, false);
        fade = new(fadeIn > 0 ? 0 : 1);
        fade.Aim(1, Frames(fadeIn));
    }

    /// <summary>It was told to stop, and may still be heard for the time of its fade.</summary>
    public bool IsStopping => stopWithin >= 0;

    /// <summary>Stops it within so many seconds; the shortest wish counts.</summary>
    public void Stop(float seconds) {
        int frames = Frames(seconds);
        if (stopWithin < 0 || frames < stopWithin) stopWithin = frames;
    }

    /// <summary>The mixer goes over to its level.</summary>
    public void Show() => (wantedLeft, wantedRight) = Level;

    static int Frames(float seconds) => (int)Math.Clamp((double)seconds * Mixer.Rate, 0, int.MaxValue / 2);

    /// <summary>Writes its next block; false when it is over. Gives whether anything was written.</summary>
    public bool Mix(float[] outLeft, float[] outRight, out bool isHeard) {
        isHeard = false;
        if (!hasBegun) {
            if (stopWithin == 0) return false;          // stopped before it was ever heard
            (hasBegun, gainLeft, gainRight, pitch) = (true, new(wantedLeft), new(wantedRight), new(Pitch));
        }
        if (stopWithin is >= 0 and var within) {
            int frames = Math.Max(within, ShortestFade);
            if (fade.Wanted != 0 || frames < fade.Left) (fade.Wanted, fade.Left) = (0, frames);
        }
        gainLeft.Aim(wantedLeft);
        gainRight.Aim(wantedRight);
        pitch.Aim(Pitch);
        float fadeFrom = fade.Now, l = gainLeft.Now * fadeFrom, r = gainRight.Now * fadeFrom, pitchFrom = pitch.Now;
        float fadeTo = fade.Step(), toLeft = gainLeft.Step() * fadeTo, toRight = gainRight.Step() * fadeTo, pitchTo = pitch.Step();
        isHeard = l != 0 || r != 0 || toLeft != 0 || toRight != 0;
        bool goesOn = Move(outLeft, outRight, isHeard, l, r,
            (toLeft - l) / Mixer.Block, (toRight - r) / Mixer.Block, pitchFrom, (pitchTo - pitchFrom) / Mixer.Block);
        return goesOn && !(fade.Wanted == 0 && fade.Left == 0);
    }

    public void End() => feed?.End();

    unsafe bool Move(float[] outLeft, float[] outRight, bool isHeard, float l, float r, float addLeft, float addRight, float pitchFrom, float addPitch) {
        var course = new Course(l, r, addLeft, addRight, pitchFrom, addPitch);
        for (int i = 0; i < Mixer.Block;) {
            if (at >= end) {
                int more = Continue();
                if (more <= 0) {
                    Array.Clear(outLeft, i, Mixer.Block - i);
                    Array.Clear(outRight, i, Mixer.Block - i);
                    return more == 0;                   // 0: a file that is read too slowly
                }
                continue;                               // a high pitch may leap over all that came
            }
            fixed (float* toLeft = outLeft, toRight = outRight) {
                if (feed != null)
                    fixed (float* fromLeft = left, fromRight = right)
                        i = Write(fromLeft, fromRight, 1, toLeft, toRight, i, isHeard, ref course);
                else
                    fixed (short* fromLeft = samples.Left, fromRight = samples.Right)
                        i = Write(fromLeft, fromRight, samples.Scale, toLeft, toRight, i, isHeard, ref course);
            }
        }
        return true;
    }

    // How loud and how fast it is at a frame of a block, and how both go on.
    record struct Course(float Left, float Right, float AddLeft, float AddRight, float Pitch, float AddPitch);

    // In local variables and without checks of each index: this is where the time goes.
    unsafe int Write<T>(T* fromLeft, T* fromRight, float scale, float* toLeft, float* toRight, int i, bool isHeard, ref Course course) where T : unmanaged {
        double now = at, step = (double)rate / Mixer.Rate * course.Pitch, addStep = (double)rate / Mixer.Rate * course.AddPitch;
        int begin = i, last = end;
        float l = course.Left * scale, r = course.Right * scale, addLeft = course.AddLeft * scale, addRight = course.AddRight * scale;
        bool isPlaced = IsPlaced;
        if (!isHeard && addStep == 0 && step > 0) {     // all in one step
            int steps = (int)Math.Min(Mixer.Block - i, Math.Ceiling((last - now) / step));
            (i, now) = (i + steps, now + steps * step);
        }
        else if (!isHeard) for (; i < Mixer.Block && now < last; i++) { now += step; step += addStep; }
        else if (fromLeft == fromRight) for (; i < Mixer.Block && now < last; i++) {
            int k = (int)now;
            float s = Between(fromLeft, k, (float)(now - k));
            toLeft[i] = s * l;
            toRight[i] = s * r;
            l += addLeft; r += addRight; now += step; step += addStep;
        }
        else for (; i < Mixer.Block && now < last; i++) {
            int k = (int)now;
            float part = (float)(now - k), a = Between(fromLeft, k, part), b = Between(fromRight, k, part);
            if (isPlaced) a = b = (a + b) * 0.5f;
            toLeft[i] = a * l;
            toRight[i] = b * r;
            l += addLeft; r += addRight; now += step; step += addStep;
        }
        at = now;
        int count = i - begin;
        if (isHeard) (course.Left, course.Right) = (course.Left + course.AddLeft * count, course.Right + course.AddRight * count);
        course.Pitch += course.AddPitch * count;
        return i;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static unsafe float Between<T>(T* from, int k, float part) where T : unmanaged {
        float a = typeof(T) == typeof(short) ? ((short*)from)[k] : ((float*)from)[k];
        float b = typeof(T) == typeof(short) ? ((short*)from)[k + 1] : ((float*)from)[k + 1];
        return a + (b - a) * part;
    }

    int Continue() {
        if (feed == null) {
            if (!loops || end <= 0) return Feed.Ended;
            at %= end;
            return 1;
        }
        (left[0], right[0]) = (left[end], right[end]);
        int count = feed.Next(left, right);
        if (count <= 0) return count;
        (at, end, rate) = (Math.Max(0, at - end), count, feed.Rate);
        return count;
    }
}
