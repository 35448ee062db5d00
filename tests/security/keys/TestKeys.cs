using System.Security.Cryptography;
using Tq5.Security;

namespace Security.Tests;

/// <summary>One pair of keys for all tests of a run: making one takes a while.</summary>
static class TestKeys {
    static readonly RSA pair = RSA.Create(3072);

    public static RsaPublicKey Key { get; } = RsaPublicKey.FromSpkiDer(Der);
    public static byte[] Der => pair.ExportSubjectPublicKeyInfo();
    public static string Pem => pair.ExportSubjectPublicKeyInfoPem();
    public static byte[] Sign(byte[] data) => pair.SignData(data, HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1);
}
