/*
 * Finds icons by their tag, either as plain sprites or as cut data ready for drawing. Each of the
 * two ways builds its own dictionary from TagSpriteList at its first lookup and keeps it, so the
 * list must be complete by then. They treat flawed entries differently: GetSprite keeps an entry
 * without a sprite, while GetSpriteData leaves it out and logs it.
 */
using Engine;
using Engine.Assets;
using Engine.Graphics;

namespace Client.Hud;

/// <summary>Icons by a free word: of guilds, roles, stalls and shops.</summary>
public sealed partial class MTagToSprite : Asset {
    [Stored] Material? material;
    [Stored] public SpriteAtlas? spriteAtlas;
    [Stored] public List<TagToSprite> TagSpriteList = [];
    internal Material? m_kRuntimeMaterial;
    internal Texture? m_kMainTex;
    Dictionary<string, SpriteTypeData>? m_kSpriteConfigDict;
    Dictionary<string, Sprite?>? m_kSpriteMap;

    /// <summary>A copy of the template with the texture of the atlas.</summary>
    public Material? GetMaterial() {
        if (!m_kRuntimeMaterial.Alive()) m_kRuntimeMaterial = material?.Copy();
        // The atlas is asked for a sprite with the first icon's name; if it has none, the icon's
        // own texture is taken.
        if (spriteAtlas.Alive() && TagSpriteList is [{ InnerSprite: { } first }, ..])
            m_kRuntimeMaterial?.SetTexture("_MainTex", m_kMainTex = (spriteAtlas.Find(first.Name) ?? first).Texture);
        return m_kRuntimeMaterial;
    }

    public Sprite? GetSprite(string spriteName) {
        if (m_kSpriteMap == null) {
            m_kSpriteMap = new(TagSpriteList.Count);
            // The first of several equal tags wins, even if its sprite is null; that tag then
            // gives null without an error in the log.
            foreach (var entry in TagSpriteList) m_kSpriteMap.TryAdd(entry.Tag ?? "", entry.InnerSprite);
        }
        if (m_kSpriteMap.TryGetValue(spriteName, out var sprite)) return sprite;
        MDebug.singleton.AddErrorLogF("MTagToSprite {0} {1} don't exist ", Name, spriteName);
        return null;
    }

    /// <summary>False leaves the given data as they were.</summary>
    public bool GetSpriteData(string tag, ref SpriteTypeData? spriteDataRef) {
        if ((m_kSpriteConfigDict ??= Index()).TryGetValue(tag, out var data)) {
            // The caller gets the very object kept in the dictionary, so a change to it shows in
            // every later lookup of the tag.
            spriteDataRef = data;
            return true;
        }
        Log.Error("Wrong Tag :" + tag);
        return false;
    }

    Dictionary<string, SpriteTypeData> Index() {
        var map = new Dictionary<string, SpriteTypeData>(TagSpriteList.Count);
        foreach (var entry in TagSpriteList) {
            string tag = entry.Tag ?? "";
            // A skipped entry doesn't occupy its tag: if the first "shop" has no sprite and the
            // second has one, the second is used.
            if (map.ContainsKey(tag)) Log.Error("Repeate Tag :" + tag);
            else if (!entry.InnerSprite.Alive()) Log.Error("Sprite is Null With Tag :" + tag);
            else (map[tag] = new()).Init(entry.InnerSprite);
        }
        return map;
    }
}

[Stored]
public partial record struct TagToSprite { public string? Tag; public Sprite? InnerSprite; }
