namespace Kestrix.GameHost;

/// <summary>The collections of a host's databases.</summary>
public static class GlobalConst {
    public const string ENTITIES_COLLECTION = "entities";
    public const string ACCOUNT_COLLECTION = "account";
    public const string AVATAR_SUMMARY_COLLECTION = "avatar_summaries";

    /// <summary>Counters that all servers share; in the common database.</summary>
    public const string GLOBALID_COLLECTION = "globalId";
}
