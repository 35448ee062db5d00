namespace Client.Content;

/// <summary>Checks the installed content, and remembers that it did.</summary>
public interface IContentVerifier {
    /// <summary>What it found, in one line.</summary>
    string DecisionLine { get; }

    /// <summary>The next start checks everything again.</summary>
    void InvalidateProof();

    /// <summary>The same, because somebody asked for it.</summary>
    void RequestRepair();

    /// <summary>The digest of a content root.</summary>
    string Take(string root);
}
