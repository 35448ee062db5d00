using Kestrix.GameHost;
using Kestrix.Property.Common;
using Kestrix.Property.Server;

namespace Bay;

/// <summary>What the town itself keeps when its server ends: the hour, and which doors stand open.</summary>
public partial class TownNotes(string? id) : ServerEntity(id) {
    [Property(PropertyFlag.PERSISTENT)] public partial float Hour { get; set; }
    [Property(PropertyFlag.PERSISTENT)] public partial PropertyList<int> Doors { get; set; } = [];

    public override uint GetSaveIntervalSeconds() => 10;
}
