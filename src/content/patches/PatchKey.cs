using System.Security.Cryptography;
using Engine;
using Tq5.Security;

namespace Client.Content;

/// <summary>
/// The key that patches and script hotfixes must be signed for. It comes with the game, beside its own digest. The builder
/// puts it there, with the half that signs kept out of the game.
/// </summary>
static class PatchKey {
    public const string FileName = "patch-key.pem", PinFileName = "patch-key.sha256";

    static readonly PerRun<RsaPublicKey> pinned = new(Read);

    /// <summary>Read once a run. Throws when it is missing, or not the one that the digest names.</summary>
    public static RsaPublicKey Get() => pinned.Value;

    /// <summary>The same in its binary form.</summary>
    public static byte[] GetSpki() {
        Get();
        using var key = RSA.Create();
        key.ImportFromPem(File.ReadAllText(Path.Combine(Folders.Shipped, FileName)));
        return key.ExportSubjectPublicKeyInfo();
    }

    static RsaPublicKey Read() {
        var key = RsaPublicKey.FromPem(File.ReadAllText(Path.Combine(Folders.Shipped, FileName)));
        string pin = File.ReadAllText(Path.Combine(Folders.Shipped, PinFileName)).Trim();
        if (Sha256Util.ToHex(key.SpkiSha256!) != pin || key.ModulusBits != PatchManifestVerifier.ModulusBits)
            throw new PatchManifestException(PatchManifestError.KeyInvalid, "pinned key does not match its SPKI hash");
        return key;
    }
}
