using System.Security.Cryptography;

namespace Zk;

public static class SHA1Extensions {
    /// <summary>The digest of a stream, worked out on a worker.</summary>
    public static Task<byte[]> ComputeAsync(this SHA1 sha1, Stream stream) => Task.Run(() => sha1.ComputeHash(stream));
}
