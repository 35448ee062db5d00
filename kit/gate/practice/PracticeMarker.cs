using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Property.Common;

[assembly: EntityDefinition]

namespace Gate;

/// <summary>An entity for the session in the terminal, where nobody sees it. Its sign is replicated.</summary>
public class PracticeMarker(string? entityId) : ClientArenaEntity(entityId) {
    [Property(PropertyFlag.OTHER_CLIENTS)] public string? Sign;

    /// <summary>What happens to any of them.</summary>
    public static event Action<string>? Happened;

    public override void OnCreated() => Happened.Tell("an entity is there");

    public override void OnTransformUpdated() => Happened.Tell($"the entity stands at {Position}");

    public override void OnDestroy() => Happened.Tell("the entity is gone");

    [PropertyCallback(nameof(Sign))]
    void OnSign(PracticeMarker marker, PNotify op, string? old, string? now, string key) => Happened.Tell($"the entity's sign says \"{now}\"");
}
