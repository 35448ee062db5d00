using Engine;
using Engine.Assets;
using Engine.Graphics;

namespace Client.Hud;

/// <summary>The letters of combat words, each a sprite.</summary>
public sealed partial class FontCell : Asset {
    [Stored] public CharToFontSprite[]? fontSprites;
    /// <summary>Has the letters that no sprite is given for, each under its own name.</summary>
    [Stored] public SpriteAtlas? letters;
    Dictionary<char, Sprite?>? charToSpriteMap;

    /// <summary>None when it has no such letter.</summary>
    public Sprite? GetSpriteByChar(char cha) {
        if (charToSpriteMap == null) {
            charToSpriteMap = new(fontSprites?.Length ?? 0);
            foreach (var entry in fontSprites ?? []) if (entry.letter is [var letter]) charToSpriteMap.TryAdd(letter, entry.sprite);
        }
        if (!charToSpriteMap.TryGetValue(cha, out var sprite)) charToSpriteMap.Add(cha, sprite = letters?.Find(cha.ToString()));
        return sprite;
    }
}

/// <summary>One letter.</summary>
[Stored]
public sealed partial class CharToFontSprite { public string letter = ""; public Sprite? sprite; }
