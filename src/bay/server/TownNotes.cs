using Kestrix.GameHost;
using Kestrix.Property.Common;
using Kestrix.Property.Server;

namespace Bay;

/// <summary>What the town itself keeps when its server ends: the hour, which doors stand open, and the script that mends players' games.</summary>
public partial class TownNotes(string? id) : ServerEntity(id) {
    [Property(PropertyFlag.PERSISTENT)] public partial float Hour { get; set; }
    [Property(PropertyFlag.PERSISTENT)] public partial PropertyList<int> Doors { get; set; } = [];

    [Property(PropertyFlag.PERSISTENT)] public partial int Hotfix { get; set; }

    public override uint GetSaveIntervalSeconds() => 10;
}
