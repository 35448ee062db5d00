using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>One draw: everybody whose part has a sheet of the same group.</summary>
sealed class CharacterGpuConfigIndex(int typePart, int index, Mesh mesh, Material mat) {
    static readonly ValueName
        dataVector = "_DataVector", atlasArray = "_AtlasArray", dataArray = "_DataArray", instances = "CharacterInstances", order = "CharacterOrder";

    Collection collection = new(typePart, index), other = new(typePart, index);       // the other one may still be the worker's
    GpuBuffer? buffer, orderBuffer;
    ulong[] seen = [];                                  // how far away, and which
    uint[] numbers = [];
    int found;
    bool isSent;                                        // what is collected: else the worker may be writing to it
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
        (firstMoved, lastMoved, isSent) = (int.MaxValue, -1, false);
        return collection.Run;
    }

    /// <summary>The worker is late, and what it still brings isn't wanted any more. It gets nothing new before it is done with that.</summary>
    public void Abandon() => (collection, other, isSent) = (other, collection, false);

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

    /// <summary>
    /// How many are drawn: all of them, or where the shader asks for their order those in view, the nearest first. What they hide costs next to nothing then.
    /// </summary>
    public int Choose(ReadOnlySpan<Vector4> planes, Vector3 eye, CommandList commands) {
        if (Count == 0 || !mat.Has(order)) return Count;
        if (!isSent) return found;                      // the picture of before is drawn once more
        if (numbers.Length < Count) (seen, numbers) = (new ulong[Count * 2], new uint[Count * 2]);
        found = 0;
        for (int i = 0; i < Count; i++) {
            ref readonly var one = ref collection.Instances[i];
            var place = new Vector3(one.X.W, one.Y.W, one.Z.W);
            float reach = CharacterGpuManager.Reach * new Vector3(one.X.Y, one.Y.Y, one.Z.Y).Length();
            bool isSeen = true;
            foreach (var plane in planes) isSeen &= Vector4.Dot(plane, new(place, 1)) > -reach;
            if (isSeen) seen[found++] = (ulong)BitConverter.SingleToUInt32Bits(Vector3.DistanceSquared(place, eye)) << 32 | (uint)i;
        }
        if (found == 0) return 0;
        seen.AsSpan(0, found).Sort();
        for (int i = 0; i < found; i++) numbers[i] = (uint)seen[i];     // the lower half
        if (orderBuffer == null || orderBuffer.Count < found) {
            orderBuffer?.DestroyNow();
            mat.SetBuffer(order, orderBuffer = new(numbers.Length, 4, "CharacterOrder"));
        }
        commands.Write<uint>(orderBuffer, Chosen);
        return found;
    }

    /// <summary>Who was chosen last, by their place among those who are collected.</summary>
    public ReadOnlySpan<uint> Chosen => numbers.AsSpan(0, found);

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
        (Count, isSent) = (built.Length, true);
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
        orderBuffer?.DestroyNow();
        mat.DestroyNow();
    }
}
