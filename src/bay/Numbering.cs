namespace Client.Bay;

/// <summary>
/// How far the changes of one game have come. Each goes the same way, in the order of their numbers: it gets one, is written to her disk, told to the town, and
/// kept there.
/// </summary>
sealed class Numbering {
    int beingWritten, written, told;

    /// <summary>This game knows all changes with a higher number.</summary>
    public int First { get; private set; }

    /// <summary>The number that was given last.</summary>
    public int Last { get; set; }

    /// <summary>Up to which the town has all on its own disk.</summary>
    public int Kept { get; set; }

    /// <summary>What her disk has from another day.</summary>
    public void Load(int last, int kept) => (First, Last, Kept) = (kept, last, kept);

    public void BeginWriting() => beingWritten = Last;
    public void EndWriting() => written = beingWritten;

    /// <summary>The next one for the town to hear, if her disk has it.</summary>
    public int? Next(int most = int.MaxValue) => told < Math.Min(written, most) ? ++told : null;

    /// <summary>The town has heard so many, and gets the others again. With "knowsMore" it has some that this game doesn't know.</summary>
    public void Confirm(int heard, bool knowsMore = false) {
        if (knowsMore || heard > Last) First = Math.Max(First, heard);
        Last = Math.Max(Last, First);
        Kept = Math.Min(Kept, heard);
        told = written = beingWritten = heard;          // what is to be told again isn't on her disk as it is now
    }

    /// <summary>The changes that this game knows count from 1, and the town has heard none.</summary>
    public void Renumber() {
        (First, Last) = (0, Last - First);
        Confirm(0);
    }
}
