namespace Tq5.Security;

/// <summary>Something that lies in the patch folder. A link has the size -1, and a mark before its path.</summary>
public readonly record struct TreeEntry(string RelativePath, long Size, long MTimeTicks);
