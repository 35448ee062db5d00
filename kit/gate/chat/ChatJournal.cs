using Engine;
using GateChat;
using Google.Protobuf;

namespace Gate;

/// <summary>
/// What players have said and cleared, one after the other in a file, so that it is there again when the gate is. It is written beside the gate's loop, on
/// which all the rest of this runs: nobody waits for the disk.
/// </summary>
sealed class ChatJournal(string path, Func<IReadOnlyList<Entry>> everything, Loop loop, Action<string> note) : IDisposable {
    const long Spare = 16 << 20, MostWaiting = 8 << 20;
    const int Calm = 10;                               // times as long as the last one took
    static readonly MessageParser<Entry> entries = Entry.Parser.WithDiscardUnknownFields(true);         // or they would go on to everybody
    static readonly TimeSpan afterFault = TimeSpan.FromSeconds(5);

    List<Entry> waiting = [];                            // until the file has them
    List<TaskCompletionSource> awaited = [];           // whoever waits until it has everything
    long size, length, full = Spare;                 // from that length on the file is written anew, without what nobody can read any more
    bool needsAll, isFailing, isWriting, isWaiting;
    long calmUntil;                                    // whoever wants the whole file written waits so long; it gets what is new all the same
    Task writing = Task.CompletedTask;

    /// <summary>What a gate that was killed has left half written is the end.</summary>
    public List<Entry> Read() {
        var all = new List<Entry>();
        if (!File.Exists(path)) return all;
        using FileStream file = File.OpenRead(path);
        try {
            while (file.Position < file.Length) all.Add(entries.ParseDelimitedFrom(file));
        } catch (InvalidProtocolBufferException) {
            string whole = path + ".damaged";
            File.Copy(path, whole, true);
            note($"{path} can be read up to its entry {all.Count}; what comes after that is forgotten here, and lies in {whole}");
        }
        return all;
    }

    public void Add(Entry happened) {
        size += happened.CalculateSize();
        waiting.Add(happened);
        if (size > MostWaiting) {                      // the disk is slower than they talk: it gets what is left of it
            (size, needsAll) = (0, true);
            waiting.Clear();
        }
        Begin();
    }

    /// <summary>Writes the file anew. Done when nothing of what was there before is left in it.</summary>
    public Task WriteAll() {
        var written = new TaskCompletionSource(TaskCreationOptions.RunContinuationsAsynchronously);
        awaited.Add(written);
        needsAll = true;
        Begin();
        return written.Task;
    }

    void Begin() {
        bool all = needsAll && (isFailing || Loop.Now >= calmUntil);
        if (needsAll && !all && !isWaiting) {
            isWaiting = true;
            loop.PostAt(calmUntil, () => {
                isWaiting = false;
                Begin();
            });
        }
        if (isWriting || !all && waiting.Count == 0) return;
        isWriting = true;
        writing = Work(TakeWork(all));
    }

    Action TakeWork(bool all) {
        List<Entry> news = waiting;
        (waiting, size) = ([], 0);
        if (!all && length <= full) return () => Append(news);
        IReadOnlyList<Entry> state = everything();
        List<TaskCompletionSource> those = awaited;
        (needsAll, awaited) = (false, []);
        return () => {
            try {
                Write(state);
            } catch (Exception e) {
                foreach (TaskCompletionSource one in those) one.SetException(e);
                throw;
            }
            foreach (TaskCompletionSource one in those) one.SetResult();
        };
    }

    async Task Work(Action work) {
        TimeSpan pause = TimeSpan.Zero;
        try {
            await Task.Run(work).ConfigureAwait(false);
            isFailing = false;
        } catch (Exception e) {
            if (!isFailing) note($"what is said can't be saved now, and won't be there the next time: {e.Message}");
            (isFailing, needsAll, pause) = (true, true, afterFault);
        }
        loop.Post(pause, () => {
            isWriting = false;
            Begin();
        });
    }

    /// <summary>When the disk takes only a part of them, none of it stays: whatever came later couldn't be read.</summary>
    void Append(List<Entry> news) {
        using var bytes = new MemoryStream();
        foreach (Entry one in news) one.WriteDelimitedTo(bytes);
        using var file = new FileStream(path, FileMode.Append, FileAccess.Write, FileShare.Read, bufferSize: 0);
        long before = file.Length;
        try {
            file.Write(bytes.GetBuffer(), 0, (int)bytes.Length);
        } catch (IOException) {
            file.SetLength(before);
            throw;
        }
        length = file.Length;
    }

    /// <summary>Takes the place of the file in one step.</summary>
    void Write(IReadOnlyList<Entry> all) {
        long start = Loop.Now;
        WholeFile.Make(path + ".new", path, file => {
            foreach (Entry one in all) one.WriteDelimitedTo(file);
            length = file.Length;
            full = length * 2 + Spare;
        });
        calmUntil = Loop.Now + Calm * (Loop.Now - start);
    }

    /// <summary>The last that was said. The loop has ended by then.</summary>
    public void Dispose() {
        writing.Wait();
        if (needsAll || waiting.Count > 0) Work(TakeWork(needsAll)).Wait();
    }
}
