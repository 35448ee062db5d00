using Vexmoor;

namespace Client.Content;

/// <summary>An open file, or a part of a pack, whose handle stands at its first byte.</summary>
public sealed class FilePtrInfo {
    public readonly nint FilePtr;
    public readonly int StartOffset, FileSize;

    /// <summary>With size 0 it is the whole file.</summary>
    public FilePtrInfo(nint filePtr, int startOffset, int fileSize) {
        (FilePtr, StartOffset, FileSize) = (filePtr, startOffset, fileSize);
        Reset();
        if (fileSize == 0) FileSize = FileStreamNI.GetFilesize(filePtr);
    }

    FilePtrInfo(nint filePtr, int startOffset) {
        (FilePtr, StartOffset) = (filePtr, startOffset);
        Reset();
    }

    /// <summary>A part of a pack with no bytes in it.</summary>
    internal static FilePtrInfo Empty(nint filePtr, int startOffset) => new(filePtr, startOffset);

    /// <summary>Goes back to the first byte of a part; a whole file stays where it is.</summary>
    public void Reset() { if (FilePtr != 0 && StartOffset > 0) FileStreamNI.SeekTo(FilePtr, StartOffset, 0); }

    public void CloseFile() => FileStreamNI.CloseFile(FilePtr);
}
