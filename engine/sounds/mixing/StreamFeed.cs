namespace Engine.Sounds;

/// <summary>A file that is read while it plays. A thread of its own decodes ahead; without a sound device the mixer waits for the file instead.</summary>
sealed class StreamFeed : Feed {
    const int Ahead = 1 << 15;                          // frames, a power of 2
    const int Piece = 4096;

    static readonly List<StreamFeed> active = [];
    static Thread? thread;

    readonly SampleFile file;
    readonly string path;
    readonly bool loops, waits;
    readonly float[] left = new float[Ahead], right = new float[Ahead], piece;
    long written, taken;                                // each has one writer
    volatile bool isAtEnd, isOver;

    /// <summary>Throws when the file is missing or no sound.</summary>
    public StreamFeed(string path, bool loops, bool waits) {
        (this.path, this.loops, this.waits) = (path, loops, waits);
        var stream = File.OpenRead(path);
        try { file = SampleFile.Open(stream); } catch { stream.Dispose(); throw; }
        Rate = file.Rate;
        piece = new float[Piece * file.Channels];
        Decode(pieces: 1);                              // so that it begins at once
        if (waits) return;
        lock (active) {
            active.Add(this);
            if (thread == null) (thread = new(Run) { IsBackground = true, Name = "Sound files" }).Start();
        }
    }

    public override int Next(float[] intoLeft, float[] intoRight) {
        while (waits && written - taken < Mixer.Block && !isAtEnd) Decode(pieces: 1);       // no more: a frame waits for it
        bool wasAtEnd = isAtEnd;                        // before the count: the end is told after the last samples
        int count = (int)Math.Min(Mixer.Block, Volatile.Read(ref written) - taken);
        if (count == 0) return wasAtEnd ? Ended : 0;
        for (int i = 0; i < count; i++) {
            int at = (int)(taken + i) & (Ahead - 1);
            (intoLeft[i + 1], intoRight[i + 1]) = (left[at], right[at]);
        }
        Volatile.Write(ref taken, taken + count);
        return count;
    }

    public override void End() {
        if (waits && !isOver) file.Dispose();
        isOver = true;
    }

    // Fills what is free, or a part of it; a file that breaks off ends there.
    void Decode(int pieces = int.MaxValue) {
        try {
            bool isEmpty = false;
            while (pieces > 0 && !isAtEnd && Ahead - (written - Volatile.Read(ref taken)) >= Piece) {
                int got = file.Read(piece, piece.Length) / file.Channels;
                if (got == 0) {
                    if (!loops || isEmpty) { isAtEnd = true; return; }
                    file.Rewind();
                    isEmpty = true;
                    continue;
                }
                isEmpty = false;
                pieces--;
                for (int i = 0; i < got; i++) {
                    int at = (int)(written + i) & (Ahead - 1);
                    Samples.Spread(piece, i * file.Channels, file.Channels, out left[at], out right[at]);
                }
                Volatile.Write(ref written, written + got);
            }
        } catch (Exception e) {
            Log.Error($"{path} ends early: {e.Message}");
            isAtEnd = true;
        }
    }

    static void Run() {
        var now = new List<StreamFeed>();
        while (true) {
            lock (active) {
                foreach (var over in active) if (over.isOver) over.file.Dispose();
                active.RemoveAll(static f => f.isOver);
                if (active.Count == 0) { thread = null; return; }
                now.Clear();
                now.AddRange(active);
            }
            foreach (var feed in now) feed.Decode();
            Thread.Sleep(20);
        }
    }
}
