/*
 * Turns the role type, together with the flags for dead, team and selected, into text styles and
 * into switches for bars, icons and lines. OnUpdateContext calls _execRule before it lays out bars
 * or name plate, since queries such as IsShowNameLine read the fields written here. The switch
 * chooses by role, OnlyName is its shorthand for things that show little but a name, and
 * _afterExecRuleWithName may then replace the name style by that of the camp. A field that a case
 * does not assign keeps its earlier value.
 */
namespace Client.Hud;

// Who shows what, and in which style.
public sealed partial class RoleHUDComponent {
    const string FirstNameStyle = "MonsterName.asset", FirstTitleStyle = "TitleName.asset", FirstGuildStyle = "GuildName.asset";

    string m_kText_Config_Name = FirstNameStyle, m_kText_Config_Title = FirstTitleStyle, m_kText_Config_Guild = FirstGuildStyle;

    void _execRule() {
        // A role type without a case, such as None, changes no style and no switch here.
        switch (m_eRoleType) {
            case ERoleType.EnemyPlayer:
                (m_kText_Config_Name, m_kText_Config_Guild, m_kText_Config_Title) = m_bIsDead
                    ? ("EnemyRoleDeadName.asset", "EnemyGuildDeadName.asset", "EnemyTitleDeadName.asset")
                    : ("EnemyRoleName.asset", "EnemyGuildName.asset", "EnemyTitleName.asset");
                (m_bIsShowHpBar, m_bIsShowMpBar, m_bIsShowChantBar) = (wantsHpBar && !m_bIsDead, false, false);
                break;
            // The HP switch is read in this case and not set. MP follows it: HP on and alive shows
            // MP, while death hides MP and chant whatever HP says.
            case ERoleType.Player:
                (m_kText_Config_Name, m_kText_Config_Guild, m_kText_Config_Title) = (m_bIsTeam, m_bIsDead) switch {
                    (true, false) => ("TeamRoleName.asset", "TeamGuildName.asset", "TeamTitleName.asset"),
                    (true, true) => ("TeamRoleDeadName.asset", "TeamGuildDeadName.asset", "TeamTitleDeadName.asset"),
                    (false, false) => ("RoleName.asset", "GuildName.asset", "TitleName.asset"),
                    _ => ("RoleDeadName.asset", "GuildDeadName.asset", "TitleDeadName.asset")
                };
                (m_bIsShowMpBar, m_bIsShowChantBar) = (m_bIsShowHpBar && !m_bIsDead, !m_bIsDead);
                break;
            case ERoleType.TeamMate:
                (m_kText_Config_Name, m_kText_Config_Guild, m_kText_Config_Title) = m_bIsDead
                    ? ("TeammateRoleDeadName.asset", "TeammateGuildDeadName.asset", "TeammateTitleDeadName.asset")
                    : ("TeammateRoleName.asset", "TeammateGuildName.asset", "TeammateTitleName.asset");
                (m_bIsShowHpBar, m_bIsShowMpBar, m_bIsShowChantBar) = (wantsHpBar && !m_bIsDead, false, false);
                break;
            case ERoleType.Other:
                (m_kText_Config_Name, m_kText_Config_Guild, m_kText_Config_Title) = m_bIsDead
                    ? ("OtherRoleDeadName.asset", "OtherGuildDeadName.asset", "OtherTitleDeadName.asset")
                    : ("OtherRoleName.asset", "OtherGuildName.asset", "OtherTitleName.asset");
                m_bIsShowMpBar = m_bIsShowChantBar = m_bShowStallWords = false;
                break;
            case ERoleType.NormalNpc: OnlyName("Npc1Name.asset", true); m_bShowNameLine = true; break;
            case ERoleType.DroppedItem: OnlyName("DroppedItemName.asset", true); m_bShowNameLine = true; break;
            case ERoleType.Monster:
                (m_kText_Config_Name, m_bShowNamePlate) = ("Npc2Name.asset", true);
                m_bIsShowMpBar = m_bIsShowChantBar = m_bShowRoleIconLeft = m_bShowRoleIconRight = m_bShowGuildIcon = m_bShowStallWords = false;
                break;
            // OnlyName sets m_bShowNamePlate to true, so the selection has to be written after it.
            // Unselected, the name stays hidden.
            case ERoleType.CampNpc: OnlyName("Npc3Name.asset", false); m_bShowNamePlate = m_bSelected; break;
            case ERoleType.StrategicObjects: OnlyName("Npc4Name.asset", false); break;
            // The name line goes off, but wantsNameLine still holds what scripts asked for, and
            // UpdateRoleType restores it from there.
            case ERoleType.Stall: OnlyName("StallName.asset", true); (m_bShowNameLine, m_bShowStallWords) = (false, true); break;
        }
        _afterExecRuleWithName();
    }

    /// <summary>
    /// With hasNoBar false the HP switch stays as it was; it is not turned on.
    /// </summary>
    void OnlyName(string style, bool hasNoBar) {
        (m_kText_Config_Name, m_bShowNamePlate) = (style, true);
        m_bIsShowMpBar = m_bIsShowChantBar = m_bShowRoleIconLeft = m_bShowRoleIconRight = m_bShowGuildIcon = m_bShowTitleLine = m_bShowStallWords = false;
        if (hasNoBar) m_bIsShowHpBar = false;
    }

    // Names have the colour of their side.
    void _afterExecRuleWithName() {
        // Camp beats death for the name alone: a dead EnemyPlayer with EnemyActive ends with
        // Camp2Name.asset, yet keeps EnemyGuildDeadName.asset and EnemyTitleDeadName.asset.
        if (!HasCamp) return;
        m_kText_Config_Name = m_eCacheCampRelation switch {
            ECampRelation.FriendActive or ECampRelation.FriendPassive => "Camp1Name.asset",
            ECampRelation.EnemyActive => "Camp2Name.asset",
            ECampRelation.EnemyPassive => m_eCacheMonsterStatus == EMonsterBattleStatus.Battle ? "Camp2Name.asset" : "Camp3Name.asset",
            _ => m_kText_Config_Name
        };
    }

    bool HasCamp =>
        m_eRoleType is ERoleType.EnemyPlayer or ERoleType.TeamMate or ERoleType.Monster or ERoleType.Other or ERoleType.CampNpc or ERoleType.StrategicObjects;
}
