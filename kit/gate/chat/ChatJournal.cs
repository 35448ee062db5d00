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
            note($"{path} can be read up to its entry {all.Count}; what comes after that is forgotten");
        }
        return all;
    }

    /// <summary>Adds what has happened. Everything is what can be read now.</summary>
    public void Add(Ask happened, Func<IEnumerable<Ask>> everything) {
        try {
            long length;
            using (var file = new FileStream(path, FileMode.Append)) {
                happened.WriteDelimitedTo(file);
                length = file.Position;
            }
            if (length > _full) Write(everything());
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            note($"what is said won't be there the next time: {e.Message}");
        }
    }

    /// <summary>Takes the place of the file in one step.</summary>
    public void Write(IEnumerable<Ask> everything) {
        string fresh = path + ".new";
        using (FileStream file = File.Create(fresh)) {
            foreach (Ask one in everything) one.WriteDelimitedTo(file);
            _full = file.Length * 2 + Spare;
        }
        File.Move(fresh, path, true);
    }
}
