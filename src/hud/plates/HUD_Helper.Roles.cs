using Engine.Maths;
using Engine.Scenes;

namespace Client.Hud;

// Changes of a plate, by its number. One that is no longer there is left out.
public static partial class HUD_Helper {
    /// <summary>1: health, 2: spirit, 3: what was just lost, 4: shield; from 0 to 1.</summary>
    public static void ChangeHUDNumberValue(int hashCode, int type, float fValue) {
        var role = GetRoleHUDComp(hashCode);
        if (type == 1) role?.HPChange(fValue);
        else if (type == 2) role?.MPChange(fValue);
        else if (type == 3) role?.FadeChange(fValue);
        else if (type == 4) role?.ShieldChange(fValue);
    }

    public static RoleHUDComponent? GetRoleHUDComp(int hashCode) => m_kUseBaseHUDDictionary.GetValueOrDefault(hashCode) as RoleHUDComponent;

    public static void HUDSetShowHpBar(int hashCode, bool m_bIsShow) => Role(hashCode)?.SetIsShowHpBar(m_bIsShow);
    public static void HUDSetName(int hashCode, string name) => Role(hashCode)?.SetName(name);
    /// <summary>One of the colours that the style of the name has.</summary>
    public static void HUDSetNameColorIndex(int hashCode, int colorIndex) => Role(hashCode)?.SetNameColor(colorIndex);
    public static void HUDSetTitle(int hashCode, string titleName) => Role(hashCode)?.SetTitle(titleName);
    public static void HUDSetGuildName(int hashCode, string guildName) => Role(hashCode)?.SetGuildName(guildName);
    public static void HUDSetGuildPost(int hashCode, string guildPost) => Role(hashCode)?.SetGuildPost(guildPost);
    public static void HUDSetDeath(int hashCode, bool death) => Role(hashCode)?.SetDeath(death);
    /// <summary>What the player is busy with, over a bar; nothing ends it.</summary>
    public static void HUDSetChantString(int hashCode, string chantString) => Role(hashCode)?.SetChantString(chantString);
    /// <summary>How far the player has come with it, from 0 to 1.</summary>
    public static void HUDChantProgressChange(int hashCode, float change) => Role(hashCode)?.ChantProgressChange(change);
    /// <summary>With a frame of this size, so far above its place.</summary>
    public static void HUDSetIsSelected(int hashCode, bool selected, float length, float width, float offset) =>
        Role(hashCode)?.SetIsSelected(selected, length, width, offset);
    public static void HUDSetIsTeam(int hashCode, bool isteam) => Role(hashCode)?.SetIsTeam(isteam);
    public static void HUDSetIsGvG(int hashCode, bool isGvg) => Role(hashCode)?.SetIsGvG(isGvg);
    /// <summary>How many metres from the player names can be read; 0 is no end.</summary>
    public static void HUDSetNameDistance(float metres) => HUD_DisplayMgr.singleton.Room.NameDistance = metres;
    /// <summary>Shows nothing behind walls and hills, nor names, signs and pictures that the edge of the screen would cut.</summary>
    public static void HUDShowOnlyWhole(bool isSo) => HUD_DisplayMgr.singleton.Room.OnlyWhole = isSo;
    public static void HUDShowNameLine(int hashCode, bool bShow) => Role(hashCode)?.SetIsShowNameLine(bShow);
    public static void HUDShowTitleLine(int hashCode, bool bShow) => Role(hashCode)?.ShowTitle(bShow);
    /// <summary>What somebody is doing right now, in a frame over the head; nothing takes it away.</summary>
    public static void HUDSetSkillDisplayText(int hashCode, string skillName) => Role(hashCode)?.SetSkillDisplayText(skillName);
    /// <summary>What somebody says; the number is that of another sprite behind it, or 0.</summary>
    public static void HUDSetBubbleText(int hashCode, string text, int bgIndex = 0) => Role(hashCode)?.SetBubbleText(text, bgIndex);
    public static void HUDClearBubbleTexts(int hashCode) => Role(hashCode)?.ClearBubbleTexts();
    /// <summary>An empty bubble, unless the status is 0.</summary>
    public static void HUDSetBubble(int hashCode, int status) => Role(hashCode)?.SetBubble(status != 0);
    /// <summary>The sign of somebody who sells something. The function hears taps.</summary>
    public static void ShowNpcShopHUD(int hashCode, string kName, string? shopIcon = null, Action? clickHandler = null) =>
        Role(hashCode)?.ShowNpcShopHUD(kName, shopIcon, clickHandler);
    /// <summary>The sign of a stall. The function hears taps.</summary>
    public static void HUDSetStallDisplayText(int hashCode, string stallName, string? bgName, string? iconName, Action? clickHandler = null) =>
        Role(hashCode)?.SetStallDisplayText(stallName, bgName, iconName, clickHandler);
    public static void HUDSetStallDisplayTextColorIndex(int hashCode, int colorIndex) => Role(hashCode)?.SetStallDisplayTextColor(colorIndex);

    /// <summary>The mark of who leads in a fight between guilds, and an effect that goes along.</summary>
    public static void HUDSetCommanderOrMarkIcon(int hashCode, string? iconName, string? effectResName = null) {
        if (Role(hashCode) is not { } role) return;
        role.SetCommanderOrMarkIcon(iconName, effectResName);
        if (string.IsNullOrEmpty(effectResName)) m_kPostLateUpdateBaseHUDList.Remove(role);
        else if (!m_kPostLateUpdateBaseHUDList.Contains(role)) m_kPostLateUpdateBaseHUDList.Add(role);
    }

    /// <summary>What signs and bubbles hang at; without it they aren't shown.</summary>
    public static void HUDSetHeadHudTransform(int hashCode, Transform? transform) { if (Role(hashCode) is { } role) role.HeadHUDTransform = transform; }
    public static void HUDChangeGuildIcon(int hashCode, string iconName, string iconBgName, Colour guildIconColor, Colour guildIconBgColor) =>
        Role(hashCode)?.ChangeGuildIcon(iconName, iconBgName, guildIconColor, guildIconBgColor);
    public static void HUDChangeTitleIcon(int hashCode, string iconName) => Role(hashCode)?.ChangeRoleIconLeft(iconName);
    public static void HUDChangeNewbieIcon(int hashCode, string iconName) => Role(hashCode)?.ChangeRoleIconRight(iconName);
    public static void HUDSetShowRoleIconRight(int hashCode, bool b) => Role(hashCode)?.ShowIconRight(b);
    public static void HUDSetShowRoleIconLeft(int hashCode, bool b) => Role(hashCode)?.ShowIconLeft(b);
    public static void HUDSetIsShowGuildInfo(int hashCode, bool bShowGuildIcon, bool bShowGuildLine) =>
        Role(hashCode)?.ShowGuild(bShowGuildIcon, bShowGuildLine);
    public static void HUDSetIsShowTitleInfo(int hashCode, bool bShowTitleIcon, bool bShowTitleLine) =>
        Role(hashCode)?.ShowTitle(bShowTitleLine, bShowTitleIcon);
    public static void HUDUpdateRoleType(int hashCode, ERoleType t) => Role(hashCode)?.UpdateRoleType(t);
    public static void HUDUpdateByMonsterStatus(int hashCode, EMonsterBattleStatus monsterStatus) => Role(hashCode)?.ChangeHpBarByMonsterStatus(monsterStatus);
    public static void HUDUpdateByCampRelation(int hashCode, ECampRelation campRelation) => Role(hashCode)?.UpdateCampRelation(campRelation);

    // None when there is no such number; one of the other kind is told.
    static RoleHUDComponent? Role(int number) => Find<RoleHUDComponent>(number, "a plate");
    static RoleEmojiComponent? Emoji(int number) => Find<RoleEmojiComponent>(number, "an emoji");

    static T? Find<T>(int number, string kind) where T : BaseHUDComponent {
        if (!m_kUseBaseHUDDictionary.TryGetValue(number, out var one)) return null;
        if (one is not T) MDebug.singleton.AddErrorLog($"HUD {number} is not {kind}");
        return one as T;
    }
}
