using Engine;
using Engine.Assets;
using Engine.Graphics;

namespace Client.Hud;

/// <summary>The pictures of each emoji, in the order in which they are shown.</summary>
public sealed partial class MNameToEmojiList : Asset {
    /// <summary>Drawn with as it is, not with a copy.</summary>
    [Stored] public Material? material;
    [Stored] public List<MNameToEmoj> nameToEmojiList = [];
    Dictionary<string, List<SpriteTypeData>>? dataMap;
    Dictionary<string, List<Sprite?>>? spriteMap;

    /// <summary>A picture; after the last one it begins again.</summary>
    public Sprite? GetSprite(string emojiName, int emojiIndex) => Frame(spriteMap ??= Index(static sprite => sprite), emojiName, emojiIndex);

    /// <summary>The same as what the HUD draws.</summary>
    public SpriteTypeData? GetData(string emojiName, int emojiIndex) => Frame(dataMap ??= Index(static sprite => {
        var data = new SpriteTypeData();
        data.Init(sprite);
        return data;
    }), emojiName, emojiIndex);

    static T? Frame<T>(Dictionary<string, List<T>> map, string name, int index) {
        if (map.TryGetValue(name, out var frames) && frames.Count > 0) return frames[(int)((uint)index % (uint)frames.Count)];
        MDebug.singleton.AddErrorLogF("nameToEmojiList {0}: {1} don't exist ", name, index);
        return default;
    }

    Dictionary<string, List<T>> Index<T>(Converter<Sprite?, T> convert) {
        var map = new Dictionary<string, List<T>>(nameToEmojiList.Count);
        foreach (var emoji in nameToEmojiList) map.TryAdd(emoji.emojName ?? "", (emoji.spriteList ?? []).ConvertAll(convert));
        return map;
    }
}

[Stored]
public partial record struct MNameToEmoj { public string? emojName; public List<Sprite?>? spriteList; }
