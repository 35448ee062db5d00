namespace Client.Hud;

// Content files of older games keep these by number.

/// <summary>Which table a mesh of sprites takes them from.</summary>
public enum ESpriteType { None, Normal, Emoji, Npc, TagToSprite }

/// <summary>Who or what a plate belongs to.</summary>
public enum ERoleType { None, EnemyPlayer, Player, TeamMate, SpecialNpc, NormalNpc, Monster, Elite, Boss, Other, CampNpc, StrategicObjects, DroppedItem, Stall }

/// <summary>How somebody stands to the player.</summary>
public enum ECampRelation { FriendActive, FriendPassive, EnemyActive, EnemyPassive }

public enum EMonsterBattleStatus { Normal, Battle }

/// <summary>The sprites of bars, frames and bubbles.</summary>
public enum ESpriteName {
    None = 0,
    Bar_Hp = 1, Bar_HpBg = 2, Bar_Shield = 3, Bar_Fade = 4, Bar_Mp = 5, Bar_MpBg = 6, Bar_MpSplit = 7,
    Bar_Chant = 15,
    SkillNameBg = 20, SelectFrame = 21, SelectFrame_Bar_Single = 22, SelectFrame_Bar_Double = 23,
    Bubble = 100, Icon = 101, Bar_Friend_HP = 102, Bar_Enemy_HP = 103, Bar_Neutral_HP = 104,
    Hud_DialogBg_0 = 105, Hud_DialogBg_1 = 106, Hud_ShopBG = 107, Hud_ShopIcon = 108,
    SelectFrame_Friend = 201, SelectFrame_Enemy = 202, SelectFrame_Neutral = 203,
}
