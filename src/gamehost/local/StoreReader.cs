using System.Text;
using MongoDB.Bson;

namespace Kestrix.GameHost.Fake;

/// <summary>
/// Goes through the text of a store, part by part: first the state, then each change. A part is a document of collections, and each of these has records, of
/// which one at a time needs memory.
/// </summary>
sealed class StoreReader(TextReader file) {
    const int End = -1;

    readonly StringBuilder text = new();
    int next = file.Read();
    bool isAtChange;

    /// <summary>Whether something stands behind the last document that was read, such as what a machine that went down has left there.</summary>
    public bool HasRest { get; private set; }

    /// <summary>Whether another change follows, which is read next.</summary>
    public bool GoesOn() {
        bool goesOn = isAtChange;
        isAtChange = false;
        if (goesOn) Take(); // the "+"
        return goesOn;
    }

    /// <summary>Leaves out the rest of this part, and says whether it was the last one.</summary>
    public bool IsLast() {
        while (Take() != End) { }
        return !isAtChange;
    }

    public void Read(Action<string, string, BsonValue> told) {
        string collection = "";
        int depth = 0, letter;
        text.Clear();
        do {
            letter = Take();
            if (letter == End) throw new FormatException("it ends in the middle");
            if (depth == 2 && letter is ',' or '}') {
                if (TakeText() is { } one && StoreText.ReadOne(one) is var record) told(collection, record.Name, record.Value);
            } else if (depth == 1 && letter == '{') {
                collection = StoreText.ReadOne(TakeText() + "{}").Name;
            } else if (depth < 2 && letter is '{' or ',' or '}') {
                if (depth == 0 && letter != '{' || TakeText() != null) throw new FormatException("it has no collections of records");
            } else {
                text.Append((char)letter);
                if (letter is '"' or '\'') TakeQuoted(letter);
            }
            if (letter is '{' || depth > 1 && letter is '[' or '(') depth++;
            if (letter is '}' || depth > 2 && letter is ']' or ')') depth--;
        } while (depth > 0 || letter != '}');
        LookBehind();
    }

    void TakeQuoted(int quote) {
        for (int letter = Take(); letter != End; letter = Take()) {
            text.Append((char)letter);
            if (letter == quote) return;
            if (letter == '\\') text.Append((char)Take());
        }
    }

    void LookBehind() {
        HasRest = false;
        for (int letter = Take(); letter != End; letter = Take()) {
            HasRest = true;
            if (letter == '\0') IsLast();               // the disk had only its length
            else if (!char.IsWhiteSpace((char)letter)) throw new FormatException("there is more than one document");
        }
    }

    /// <summary>What has been taken since the last time; none when it is blank.</summary>
    string? TakeText() {
        string taken = text.ToString();
        text.Clear();
        return string.IsNullOrWhiteSpace(taken) ? null : taken;
    }

    /// <summary>The next letter of this part.</summary>
    int Take() {
        if (isAtChange) return End;
        int letter = next;
        if (letter != End) next = file.Read();
        isAtChange = letter == '\n' && next == '+';
        return isAtChange ? End : letter;
    }
}
