using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Maths;

namespace Client.Hud;

/// <summary>Sizes and places of what stands over heads, in units of the canvas.</summary>
public sealed partial class HUDConfigScriptObject : Asset {
    [Stored] public Vector2Int HPBarBGSize, MPBarBGSize, ChantBarBGSize, HPBarInnerSize;
    [Stored] public int HPBarExtraOffset, MPBarExtraOffset, NamePlateExtraOffset, ChantBarTopOffset, GuildIconTopOffset, SkillTipTopOffset;
    [Stored] public Vector2Int SkillTipFrameBorderOffset;
    [Stored] public int SkillTipTopFrameExtraOffset;
    [Stored] public string SkillTipSuffix = "";
    [Stored] public int CommanderOrMarkTopOffset;
    /// <summary>How much higher than their place moving pictures stand.</summary>
    [Stored] public int EmojiTopOffset;
    /// <summary>At this many metres, sprites and names of the HUD have their own size.</summary>
    [Stored] public float HUDGlobalScale;
    /// <summary>They grow no larger than so many times their size, however near the eye comes; 0: there is no end.</summary>
    [Stored] public float HUDMostScale;
    /// <summary>The least and the most that distance may change their size.</summary>
    [Stored] public Vector2 HUDPlayerDistanceScaleClamp;
    /// <summary>At this many metres, combat words have their own size.</summary>
    [Stored] public float JumpWordGlobalScale;
    [Stored] public int MaxNameLength = 20, DeathIconAlpha = 100;
    [Stored] public int StallTipsTopOffset, StallTipTopFrameExtraOffset;
    [Stored] public Vector2Int StallTipFrameBorderOffset;
    [Stored] public int StallTipsIconOffset, StallTipsWordsOffset,
        NpcDialogHeightOffset, NpcDialogTextHeightOffset, NpcDialogWidthSize, NpcDialogSurpriseWidthSize, NpcDialogHeightSize;
    [Stored] public int NpcShopNameTopOffset, NpcShopBgFrameExtraOffset;
    [Stored] public Vector2Int NpcShopNameFrameBorderOffset;
    [Stored] public int NpcShopIconOffset, NpcShopNameWordsOffset;
}
