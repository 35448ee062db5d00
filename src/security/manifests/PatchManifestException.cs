/*
 * Carries a refusal's code apart from the message, which starts with it.
 */
namespace Tq5.Security;

public sealed class PatchManifestException(PatchManifestError code, string detail) : Exception($"{code}: {detail}") {
    public PatchManifestError Code => code;
}
