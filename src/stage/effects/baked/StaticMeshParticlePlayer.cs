using Engine;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>Baked particles as a mesh for each picture.</summary>
public sealed partial class StaticMeshParticlePlayer : BakedParticlePlayer {
    /// <summary>For each picture its place among <see cref="meshArray"/>, 65535: empty.</summary>
    [Stored] public int[] indexes = [];
    [Stored] public Mesh[] meshArray = [];

    int lastindex = -1;

    public override partial void Renew();

    public override void ApplyIndex(int index, bool playing) {
        if (!isPlaying) return;
        isPlaying = playing;
        if (!meshRenderer.Alive()) return;
        int mesh = (uint)index < (uint)indexes.Length ? indexes[index] : Nothing;
        meshRenderer.Enabled = (uint)mesh < (uint)meshArray.Length;
        if (!meshRenderer.Enabled || mesh == lastindex) return;
        lastindex = mesh;
        meshRenderer.Mesh = meshArray[mesh];
    }
}
