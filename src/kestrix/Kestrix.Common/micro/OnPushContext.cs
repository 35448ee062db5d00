namespace Kestrix.Common.Micro;

/// <summary>Where a push comes from.</summary>
public readonly record struct OnPushContext(string MessageUUID, string ServiceName, string PushType);

/// <summary>What a push is addressed to.</summary>
public static class PushType {
    public const string PUSH_ORG_TYPE_ENTITY = "ENTITY";
    public const string PUSH_ORG_TYPE_TOPIC = "TOPIC";
    public const string PUSH_ORG_TYPE_CLUSTER = "CLUSTER";
    public const string PUSH_ORG_TYPE_WORLD = "WORLD";
    public const string PUSH_ORG_TYPE_SINGLETON = "SINGLETON";
}
