namespace Client.Content;

public static class JobKindDefine {
    /// <summary>What a file job does.</summary>
    public enum JobKind { Download, MergeDownFile, ReadFile, SaveFile, SaveByteFile, WriteFile, AppendPatchedCache }
}
