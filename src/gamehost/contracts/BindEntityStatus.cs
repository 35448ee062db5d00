namespace Kestrix.GameHost;

/// <summary>What a client hears that wants its entity back.</summary>
public enum BindEntityStatus {
    OK,
    VERIFY_AUTH_FAILED,
    NOT_EXIST,
    DESTROYING,
    SAVING,
}
