namespace Tq5.Security;

/// <summary>Which listed files are right.</summary>
public sealed class MemberCheckResult {
    /// <summary>Another content, or it can't be read.</summary>
    public List<PatchManifestMember> Failed { get; } = [];

    /// <summary>Right once, and gone now.</summary>
    public List<PatchManifestMember> Vanished { get; } = [];

    public List<string> VerifiedPresent { get; } = [];
    public int Hashed { get; internal set; }
    public int SkippedByProof { get; internal set; }
    public int Absent { get; internal set; }

    public bool Ok => Failed.Count == 0 && Vanished.Count == 0;
}
