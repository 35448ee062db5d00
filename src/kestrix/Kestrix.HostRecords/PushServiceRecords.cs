/*
 * Carries requests to the push service and its answers as MessagePack. Requests are arrays, in
 * which a member's number is its place; responses are maps and add no members to MicroResponse.
 */
using Kestrix.Common.Micro.Internal;
using MessagePack;

namespace Kestrix.GameHost;

/// <summary>Tells the push service where pushes for an entity go.</summary>
[MessagePackObject]
public sealed class PushServiceRegisterRequest {
    /// <summary>
    /// Both sides must agree on these numbers; the names don't travel.
    /// </summary>
    [Key(0)] public string? EndpointId;
    [Key(1)] public string? GameServerId;
    [Key(2)] public string?[]? Topics;
    /// <summary>
    /// Null is written as nil and stays distinct from false.
    /// </summary>
    [Key(3)] public bool? IsAvatar;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class PushServiceRegisterResponse : MicroResponse;

[MessagePackObject]
public sealed class PushServiceSubscribeRequest {
    [Key(0)] public string? EndpointId;
    [Key(1)] public string? Topic;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class PushServiceSubscribeResponse : MicroResponse;

[MessagePackObject]
public sealed class PushTestRequest {
    [Key(0)] public string? EntityId;
}

[MessagePackObject(keyAsPropertyName: true)]
public sealed class PushTestResponse : MicroResponse;
