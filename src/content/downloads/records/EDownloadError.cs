namespace Client.Content;

/// <summary>What became of a file that was to be fetched.</summary>
public enum EDownloadError {
    /// <summary>It is there.</summary>
    NoError,
    /// <summary>A piece of a large file failed, or the pieces don't fit together.</summary>
    MergeError,
    /// <summary>Other bytes came than the record says.</summary>
    ChecksumError,
    /// <summary>It could not be written, read or moved.</summary>
    IOError,
    /// <summary>The disk is full.</summary>
    InsufficientDisk,
    PermissionError,
    /// <summary>Nobody wanted it any more.</summary>
    Abort,
    /// <summary>No server gave it, however often they were asked.</summary>
    RetryFailed,
    /// <summary>It came, and then it was gone.</summary>
    FileMissing,
    Unknown
}
