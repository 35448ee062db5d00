/*
 * Decides whether a patch list is accepted, and returns the parsed manifest only when all checks
 * pass. VerifyAndParse checks key, presence, sizes and signature on the raw bytes before it calls
 * the parser, so text whose signature fails is never parsed here. The version and rollback checks
 * need parsed values and come last. Nothing is stored: the rollback counter comes in as an
 * argument, and NextRollbackCounter works out the next one, which is never lower.
 */
using System.Globalization;

namespace Tq5.Security;

/// <summary>Accepts the list of a patch layer: first its signature, then what it says.</summary>
public static class PatchManifestVerifier {
    /// <summary>
    /// 384 bytes are 3072 bits: a signature is as long as the modulus.
    /// </summary>
    public const int ModulusBits = 3072, SignatureLength = 384;

    /// <summary>Throws with the reason when anything is wrong. Without an expected version, any is accepted.</summary>
    public static PatchManifest VerifyAndParse(byte[]? json, byte[]? signature, RsaPublicKey? key, ExpectedPatchVersion? expected, long lastAcceptedPatch) {
        if (key == null) throw Refused(PatchManifestError.KeyInvalid, "no key");
        if (key.ModulusBits != ModulusBits) throw Refused(PatchManifestError.KeyInvalid, $"modulus bits {key.ModulusBits}");
        if (json == null) throw Refused(PatchManifestError.ManifestMissing, "manifest absent");
        if (signature == null) throw Refused(PatchManifestError.SignatureMissing, "signature absent");
        if (json.Length > PatchManifestParser.MaxManifestBytes) throw Refused(PatchManifestError.TooLarge, "manifest");
        if (signature.Length != SignatureLength) throw Refused(PatchManifestError.SignatureLength, signature.Length.ToString(CultureInfo.InvariantCulture));
        if (!RsaPkcs1Sha256.Verify(key, json, signature)) throw Refused(PatchManifestError.SignatureInvalid, "signature does not verify");

        var manifest = PatchManifestParser.Parse(json);
        if (expected != null) {
            if ((manifest.VersionEngine, manifest.VersionGame) != (expected.Engine, expected.Game))
                throw Refused(PatchManifestError.VersionMismatch, $"{manifest.Version} vs binary {expected.Engine}.{expected.Game}");
            // An expected patch of -1 fails here, since the parser only lets patch numbers above
            // zero through.
            if (manifest.Patch != expected.Patch || manifest.Version != expected.Version)
                throw Refused(PatchManifestError.VersionMismatch, $"{manifest.Version} vs local {expected.Version}");
        }
        // Compares what PatchRound.Of makes of both numbers, and equal results pass. This also
        // runs when no version is expected.
        if (PatchRound.Of(manifest.Patch) < PatchRound.Of(lastAcceptedPatch))
            throw Refused(PatchManifestError.Rollback, $"{manifest.Patch} < last accepted {lastAcceptedPatch}");
        return manifest;
    }

    /// <summary>What no later list may fall below.</summary>
    public static long NextRollbackCounter(long lastAcceptedPatch, PatchManifest accepted) => Math.Max(lastAcceptedPatch, PatchRound.Of(accepted.Patch));

    static PatchManifestException Refused(PatchManifestError code, string detail) => new(code, detail);
}
