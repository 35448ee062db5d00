using System.Security.Cryptography;

namespace Kestrix.Rpc;

public static class TLSUtils {
    /// <summary>Reads an RSA public key from its PEM text.</summary>
    public static RSA ImportPublicKey(string text) {
        var rsa = RSA.Create();
        try {
            rsa.ImportFromPem(text);
            return rsa;
        } catch {
            rsa.Dispose();
            throw;
        }
    }
}
