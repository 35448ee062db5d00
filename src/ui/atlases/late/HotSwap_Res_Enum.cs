namespace HotSwap;

/// <summary>What is exchanged while it is shown.</summary>
public enum HotSwap_Res_Enum { None, SpriteAtlas, OneSprite }
