using Engine;
using Engine.Assets;
using Engine.Graphics;
using Vexmoor;

namespace Client.Stage;

/// <summary>The sheets of one part of flat people. Each gets a number and a layer; 64 of them lie in one texture.</summary>
sealed class Texture2DRenderData {
    public const int GroupSize = 64, MostTextures = 800;
    const int FirstLayers = 8;                          // a group has room for all only when it needs it

    sealed class Sheet { public int Id, References; }

    readonly Dictionary<string, Sheet> textureIndex = [];
    readonly Queue<int> lastFreeNodeList = new();       // numbers that wait for their next sheet
    readonly List<(TextureArray? Facade, TextureArray? Anim)> groups = [];
    int refCount;                                       // the next number that nobody has had

    /// <summary>In which texture somebody's sheet of a part lies.</summary>
    public static int GroupOf(CharacterData character, int part) => (int)character.dataDict[part * CharacterData.Vectors].X / GroupSize;

    /// <summary>As many as were ever needed.</summary>
    public int GroupCount => groups.Count;

    public TextureArray? FacadeOf(int group) => groups[group].Facade;
    public TextureArray? AnimOf(int group) => groups[group].Anim;

    /// <summary>The number of a sheet, which is copied when it is new; -1 when there is no room.</summary>
    public int RefTexture(string key, Texture? facade, Texture? animation) {
        if (textureIndex.TryGetValue(key, out var known)) {
            known.References++;
            return known.Id;
        }
        int id = GetNextTextureId();
        if (id < 0) return -1;
        textureIndex.Add(key, new() { Id = id, References = 1 });
        int group = id / GroupSize;
        while (groups.Count <= group) groups.Add(default);
        var (facades, anims) = groups[group];
        groups[group] = (Copy(key, facade, facades, id % GroupSize), Copy(key, animation, anims, id % GroupSize));
        return id;
    }

    public void UnRefTexture(string? key) {
        if (key == null || !textureIndex.TryGetValue(key, out var sheet) || --sheet.References > 0) return;
        textureIndex.Remove(key);
        lastFreeNodeList.Enqueue(sheet.Id);
    }

    public void Release() {
        foreach (var (facade, anim) in groups) {
            facade?.DestroyNow();
            anim?.DestroyNow();
        }
        groups.Clear();
        textureIndex.Clear();
        lastFreeNodeList.Clear();
        refCount = 0;
    }

    int GetNextTextureId() => lastFreeNodeList.TryDequeue(out int free) ? free : refCount < MostTextures ? refCount++ : -1;

    // The first sheet says what all of a group are like.
    static TextureArray? Copy(string key, Texture? from, TextureArray? to, int layer) {
        if (!from.Alive()) return to;
        to ??= new(from.Width, from.Height, FirstLayers, from.Format, from.MipCount > 1, from.IsLinear) {
            Name = "Sheets", Filter = from.Filter, Wrap = TextureWrap.Clamp,
        };
        if ((from.Width, from.Height, from.Format, from.MipCount) != (to.Width, to.Height, to.Format, to.MipCount)) {
            GS_Debug.LogError("{0} isn't like the other sheets: {1} x {2} {3} in place of {4} x {5} {6}",
                key, from.Width, from.Height, from.Format, to.Width, to.Height, to.Format);
            return to;
        }
        if (layer >= to.LayerCount) to.Grow(Math.Min(GroupSize, Math.Max(layer + 1, to.LayerCount * 2)));
        for (int mip = 0; mip < to.MipCount; mip++)
            CommandList.Now.Copy(from, new(0, 0, Math.Max(1, from.Width >> mip), Math.Max(1, from.Height >> mip)), to, 0, 0, mip, 0, mip, layer);
        return to;
    }
}
