using Engine;
using Engine.Assets;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>One draw: everybody whose part has a sheet of the same group.</summary>
sealed class CharacterGpuConfigIndex(int typePart, int index, Mesh mesh, Material mat) {
    static readonly ValueName dataVector = "_DataVector", atlasArray = "_AtlasArray", dataArray = "_DataArray", instances = "CharacterInstances";

    Collection collection = new(typePart, index), other = new(typePart, index);       // the other one may still be the worker's
    GpuBuffer? buffer;

    public Mesh Mesh => mesh;
    public Material Material => mat;

    /// <summary>How many were there when it was last sent.</summary>
    public int Count { get; private set; }

    /// <summary>What was collected last.</summary>
    public ReadOnlySpan<CharacterInstance> Built => collection.Instances.AsSpan(0, collection.Count);

    /// <summary>Collects them, here or on the worker.</summary>
    public Action Rebuild(ArraySegment<CharacterData> characters) {
        collection.Characters = characters;
        return collection.Run;
    }

    /// <summary>The worker is late, and what it still brings isn't wanted any more. It gets nothing new before it is done with that.</summary>
    public void Abandon() => (collection, other) = (other, collection);

    /// <summary>One place to collect in, which nobody else writes to.</summary>
    sealed class Collection {
        readonly int part, group;

        public Collection(int part, int group) {
            (this.part, this.group) = (part, group);
            Run = Collect;
        }

        public readonly Action Run;                     // handed over in each frame that changes somebody
        public ArraySegment<CharacterData> Characters;
        public CharacterInstance[] Instances = new CharacterInstance[64];
        public int Count;

        void Collect() {
            Count = 0;
            foreach (var character in Characters.AsSpan()) {
                if (character.refTextureDict[part] == null) continue;
                var data = character.dataDict.AsSpan(part * CharacterData.Vectors, CharacterData.Vectors);
                int id = (int)data[0].X;
                if (id / Texture2DRenderData.GroupSize != group) continue;
                if (Count == Instances.Length) Array.Resize(ref Instances, Count * 2);
                var m = character.matrix;
                Instances[Count++] = new() {
                    X = new(m.C0.X, m.C1.X, m.C2.X, m.C3.X), Y = new(m.C0.Y, m.C1.Y, m.C2.Y, m.C3.Y), Z = new(m.C0.Z, m.C1.Z, m.C2.Z, m.C3.Z),
                    Data1 = data[0] with { X = id % Texture2DRenderData.GroupSize }, Data2 = data[1], Data3 = data[2], Data4 = data[3]
                };
            }
        }
    }

    /// <summary>Sends what was collected.</summary>
    public void Apply(Texture2DRenderData sheets) {
        var built = Built;
        Count = built.Length;
        if (Count == 0) return;
        if (buffer == null || buffer.Count < Count * CharacterInstance.Vectors) {
            buffer?.DestroyNow();
            buffer = new(collection.Instances.Length * CharacterInstance.Vectors, 16, "CharacterInstances");
            mat.SetBuffer(instances, buffer);
        }
        CommandList.Now.Write<CharacterInstance>(buffer, built);
        mat.SetVector(dataVector, new(typePart, 0, 0, 0));
        mat.SetTexture(atlasArray, sheets.FacadeOf(index));
        mat.SetTexture(dataArray, sheets.AnimOf(index));
    }

    public void Release() {
        buffer?.DestroyNow();
        mat.DestroyNow();
    }
}
