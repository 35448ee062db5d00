using Engine;
using GateChat;
using Google.Protobuf;

namespace Gate;

/// <summary>What players have said and cleared, one after the other in a file, so that it is there again when the gate is.</summary>
sealed class ChatJournal(string path, Action<string> note) {
    const long Spare = 16 << 20;

    long _full = Spare;                                 // from this length on the file is written anew, without what nobody can read any more

    /// <summary>What a gate that was killed has left half written is the end.</summary>
    public List<Ask> Read() {
        var all = new List<Ask>();
        if (!File.Exists(path)) return all;
        using FileStream file = File.OpenRead(path);
        try {
            while (file.Position < file.Length) all.Add(PracticeChat.Asks.ParseDelimitedFrom(file));
        } catch (InvalidProtocolBufferException) {
            string whole = path + ".damaged";
            File.Copy(path, whole, true);
            note($"{path} can be read up to its entry {all.Count}; what comes after that is forgotten here, and lies in {whole}");
        }
        return all;
    }

    /// <summary>Adds what has happened. Everything is what can be read now.</summary>
    public void Add(Ask happened, Func<IEnumerable<Ask>> everything) {
        try {
            if (Append(happened) > _full) Write(everything());
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            note($"what is said won't be there the next time: {e.Message}");
        }
    }

    /// <summary>Gives how long the file is now. When the disk takes only a part of the entry, none of it stays: whatever came later couldn't be read.</summary>
    long Append(Ask happened) {
        using var entry = new MemoryStream();
        happened.WriteDelimitedTo(entry);
        using var file = new FileStream(path, FileMode.Append, FileAccess.Write, FileShare.Read, bufferSize: 0);
        long before = file.Length;
        try {
            file.Write(entry.GetBuffer(), 0, (int)entry.Length);
        } catch (IOException) {
            file.SetLength(before);
            throw;
        }
        return file.Length;
    }

    /// <summary>Takes the place of the file in one step.</summary>
    public void Write(IEnumerable<Ask> everything) {
        string fresh = path + ".new";
        using (FileStream file = File.Create(fresh)) {
            foreach (Ask one in everything) one.WriteDelimitedTo(file);
            _full = file.Length * 2 + Spare;
        }
        WholeFile.Replace(fresh, path);
    }
}
