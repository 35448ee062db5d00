namespace Kestrix.Property.Common;

/// <summary>A nested container's id in its entity, and the flags of the field that holds it. Id 0 means none.</summary>
public record struct PropertyMeta(uint PropertyId, uint PropertyFlag) {
    internal const string PidKey = "pid";

    /// <summary>Where documents keep the id of a container.</summary>
    public const string Key = "$";

    public readonly Dictionary<string, object?> ToDictionary() => new() { [PidKey] = PropertyId };

    public static PropertyMeta FromMetaDict(Dictionary<string, object?> dict) => new((uint)dict[PidKey]!, 0);
}

/// <summary>The head of a change, without its data.</summary>
public record struct PropertyChangeInfo(byte ObjectType, byte OpType, uint PropertyId, uint Flag);
