using Engine;
using Engine.Assets;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>One draw: everybody whose part has a sheet of the same group.</summary>
sealed class CharacterGpuConfigIndex(int typePart, int index, Mesh mesh, Material mat) {
    static readonly ValueName dataVector = "_DataVector", atlasArray = "_AtlasArray", dataArray = "_DataArray", instances = "CharacterInstances";

    Collection collection = new(typePart, index), other = new(typePart, index);       // the other one may still be the worker's
    GpuBuffer? buffer;
    int firstMoved = int.MaxValue, lastMoved = -1;

    public Mesh Mesh => mesh;
    public Material Material => mat;

    /// <summary>How many were there when it was last sent.</summary>
    public int Count { get; private set; }

    /// <summary>What was collected last.</summary>
    public ReadOnlySpan<CharacterInstance> Built => collection.Instances.AsSpan(0, collection.Count);

    /// <summary>Collects them, here or on the worker.</summary>
    public Action Rebuild(ArraySegment<CharacterData> characters) {
        collection.Characters = characters;
        (firstMoved, lastMoved) = (int.MaxValue, -1);
        return collection.Run;
    }

    /// <summary>The worker is late, and what it still brings isn't wanted any more. It gets nothing new before it is done with that.</summary>
    public void Abandon() => (collection, other) = (other, collection);

    /// <summary>Somebody stands elsewhere, and nothing else has changed; false when nobody knows where he is drawn. Not while the worker collects.</summary>
    public bool Move(CharacterData character) {
        int at = character.drawnAt[typePart];
        if (at >= collection.Count || collection.Who[at] != character) return false;
        collection.Instances[at].Place(character.matrix);
        (firstMoved, lastMoved) = (Math.Min(firstMoved, at), Math.Max(lastMoved, at));
        return true;
    }

    /// <summary>Sends the places of those who have moved since all were sent.</summary>
    public void SendMoved() {
        if (lastMoved < 0) return;
        CommandList.Now.Write<CharacterInstance>(buffer!, Built[firstMoved..(lastMoved + 1)], firstMoved * CharacterInstance.Vectors * 16);
        (firstMoved, lastMoved) = (int.MaxValue, -1);
    }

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
        public CharacterData[] Who = new CharacterData[64];
        public int Count;

        void Collect() {
            Count = 0;
            foreach (var character in Characters.AsSpan()) {
                if (character.refTextureDict[part] == null) continue;
                var data = character.dataDict.AsSpan(part * CharacterData.Vectors, CharacterData.Vectors);
                if (Texture2DRenderData.GroupOf(character, part) != group) continue;
                if (Count == Instances.Length) {
                    Array.Resize(ref Instances, Count * 2);
                    Array.Resize(ref Who, Count * 2);
                }
                Instances[Count] = new() {
                    Data1 = data[0] with { X = (int)data[0].X % Texture2DRenderData.GroupSize },
                    Data2 = data[1], Data3 = data[2], Data4 = data[3],
                };
                Instances[Count].Place(character.matrix);
                (Who[Count], character.drawnAt[part]) = (character, Count);
                Count++;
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
