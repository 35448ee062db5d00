using Engine;
using Engine.Assets;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>One draw: everybody whose part has a sheet of the same group.</summary>
sealed class CharacterGpuConfigIndex(int typePart, int index, Mesh mesh, Material mat, List<CharacterData> entitySet) {
    static readonly ValueName dataVector = "_DataVector", atlasArray = "_AtlasArray", dataArray = "_DataArray", instances = "CharacterInstances";

    CharacterInstance[] built = new CharacterInstance[64];
    GpuBuffer? buffer;

    public Mesh Mesh => mesh;
    public Material Material => mat;

    /// <summary>How many were there when it was last sent.</summary>
    public int Count { get; private set; }
    int builtCount;

    /// <summary>What was collected last.</summary>
    public ReadOnlySpan<CharacterInstance> Built => built.AsSpan(0, builtCount);

    /// <summary>Collects them. The worker does that, while nobody changes any of them.</summary>
    public Action Rebuild => rebuild ??= Collect;

    Action? rebuild;                                    // handed over in each frame that changes somebody

    void Collect() {
        builtCount = 0;
        foreach (var character in entitySet) {
            if (character.refTextureDict[typePart] == null) continue;
            var data = character.dataDict.AsSpan(typePart * CharacterData.Vectors, CharacterData.Vectors);
            int id = (int)data[0].X;
            if (id / Texture2DRenderData.GroupSize != index) continue;
            if (builtCount == built.Length) Array.Resize(ref built, builtCount * 2);
            var m = character.matrix;
            built[builtCount++] = new() {
                X = new(m.C0.X, m.C1.X, m.C2.X, m.C3.X), Y = new(m.C0.Y, m.C1.Y, m.C2.Y, m.C3.Y), Z = new(m.C0.Z, m.C1.Z, m.C2.Z, m.C3.Z),
                Data1 = data[0] with { X = id % Texture2DRenderData.GroupSize }, Data2 = data[1], Data3 = data[2], Data4 = data[3]
            };
        }
    }

    /// <summary>Sends what was collected.</summary>
    public void Apply(Texture2DRenderData sheets) {
        Count = builtCount;
        if (Count == 0) return;
        if (buffer == null || buffer.Count < Count * CharacterInstance.Vectors) {
            buffer?.DestroyNow();
            buffer = new(built.Length * CharacterInstance.Vectors, 16, "CharacterInstances");
            mat.SetBuffer(instances, buffer);
        }
        CommandList.Now.Write<CharacterInstance>(buffer, built.AsSpan(0, Count));
        mat.SetVector(dataVector, new(typePart, 0, 0, 0));
        mat.SetTexture(atlasArray, sheets.FacadeOf(index));
        mat.SetTexture(dataArray, sheets.AnimOf(index));
    }

    public void Release() {
        buffer?.DestroyNow();
        mat.DestroyNow();
    }
}
