using System.Text;

namespace Client.Content;

/// <summary>Reads files of the content by their path there, and nothing else.</summary>
public interface IRecoveryContentReader {
    bool Exists(string logicalPath);
    long GetLength(string logicalPath);
    byte[] ReadAllBytes(string logicalPath);
    string ReadAllText(string logicalPath, Encoding encoding);

    /// <summary>In lower-case letters.</summary>
    string ComputeSha256(string logicalPath);

    /// <summary>Where the file lies, which must exist.</summary>
    string GetPhysicalPath(string logicalPath);
}
