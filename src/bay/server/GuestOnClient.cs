using Kestrix.Common;
using Kestrix.Common.Entity;

namespace Bay;

/// <summary>The player's own figure, as its client has it.</summary>
public class GuestOnClient(string? id) : BaseClientAvatar(id) {
    /// <summary>x, y, z and where it looked when it left; empty the first time.</summary>
    public float[] Place { get; private set; } = [];

    public Dictionary<string, int> Deeds { get; } = [];

    /// <summary>Whether the server has let it in.</summary>
    public bool HasArrived { get; private set; }

    /// <summary>The script that the server wants its game to run; -1 before it has named one.</summary>
    public int Hotfix { get; private set; } = -1;

    [RpcMethod(RpcKind.CLIENT_STUB)]
    public void Mend(int hotfix) => Hotfix = hotfix;

    [RpcMethod(RpcKind.CLIENT_STUB)]
    public void Arrive(float[] place, string[] deeds, int[] values) {
        Place = place;
        for (int i = 0; i < deeds.Length; i++) Deeds[deeds[i]] = values[i];
        HasArrived = true;
    }
}
