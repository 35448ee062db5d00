namespace Tq5.Security;

/// <summary>Why a list of patched files is refused.</summary>
public enum PatchManifestError {
    None, ManifestMissing, SignatureMissing, SignatureLength, SignatureInvalid, JsonInvalid, SchemaMismatch, VersionInvalid, VersionMismatch,
    Rollback, MemberPathInvalid, MemberOrder, MemberDuplicate, MemberReserved, KeyInvalid, TooLarge, ManifestUnreadable
}
