using Engine;
using Engine.Assets;
using Engine.Graphics;

namespace Client.Hud;

/// <summary>The letters of combat words, each a sprite.</summary>
public sealed partial class FontCell : Asset {
    [Stored] public CharToFontSprite[]? fontSprites;
    Dictionary<char, Sprite?>? charToSpriteMap;

    /// <summary>None when it has no such letter.</summary>
    public Sprite? GetSpriteByChar(char cha) {
        if (charToSpriteMap == null) {
            charToSpriteMap = new(fontSprites?.Length ?? 0);
            foreach (var entry in fontSprites ?? []) if (entry.letter is [var letter]) charToSpriteMap.TryAdd(letter, entry.sprite);
        }
        return charToSpriteMap.GetValueOrDefault(cha);
    }
}

/// <summary>One letter.</summary>
[Stored]
public sealed partial class CharToFontSprite { public string letter = ""; public Sprite? sprite; }
