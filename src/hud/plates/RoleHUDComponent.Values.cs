/*
 * Keeps what scripts say of a role and notes what has to be laid out again. The setters store a
 * value and raise dirty flags; OnUpdateContext later reads the flags, runs _execRule and redraws.
 * SetIsShowNameLine also empties the name's cell at once when it hides the line. The queries
 * combine switches that both scripts and _execRule write, so their answer can change with role,
 * death or selection without a further call from a script.
 */
using System.Numerics;
using Engine.Maths;

namespace Client.Hud;

// What scripts say of somebody. It is kept, and shown with the next picture.
public sealed partial class RoleHUDComponent {
    const string NoGuild = "Guild1", NoIconLeft = "0", NoIconRight = "Icon1";

    string m_kName = "", m_kTitle = "", m_kGuildName = "", m_kGuildPost = "", m_kChantString = "", m_kGuildIcon = "";
    string m_kRoleIconLeft = NoIconLeft, m_kRoleIconRight = NoIconRight, m_kGuildIconBg = NoGuild;
    Colour m_kGuildIconColor = Colour.White, m_kGuildIconBgColor = Colour.White;
    int m_iColorIndex;
    bool m_bIsDead, m_bIsTeam, m_bIsGvG, m_bShowBg, m_bSelected;
    bool m_bShowNamePlate = true, m_bShowNameLine = true, m_bShowGuildLine = true, m_bShowRoleIconLeft = true,
        m_bShowRoleIconRight = true, m_bShowGuildIcon = true, m_bShowTitleLine = true, m_bShowStallWords = true;
    bool m_bShowBar = true, m_bIsShowHpBar, m_bIsShowMpBar, m_bIsShowChantBar;
    bool wantsHpBar, wantsNameLine = true;              // as scripts said last; death and stalls only hide them
    Vector2 m_fSelectFrameSize;
    float m_fSelectFrameOffset;
    Vector3 m_kUIPosOffset;

    /// <summary>
    /// The config gives percent: 60 makes 0.6 for the dead. Without a config the icon stays opaque.
    /// </summary>
    float m_fIconAlpha => m_bIsDead ? (m_kHudConfig?.DeathIconAlpha ?? 100) / 100f : 1;

    public bool IsShowRoleLeftIcon() => m_bShowRoleIconLeft && m_bShowNamePlate;
    public bool IsShowRoleRightIcon() => m_bShowRoleIconRight && m_bShowNamePlate;
    public bool IsShowRoleIcon() => IsShowRoleLeftIcon() || IsShowRoleRightIcon();
    /// <summary>
    /// Does not look at m_bShowNamePlate as the other icons and lines do. An unselected CampNpc
    /// shows no guild icon because OnlyName turns this switch off.
    /// </summary>
    public bool IsShowGuildIcon() => m_bShowGuildIcon;
    public bool IsShowNameLine() => m_bShowNameLine && m_bShowNamePlate;
    public bool IsShowGuildLine() => m_bShowGuildLine && m_bShowNamePlate;
    public bool IsShowTitleLine() => m_bShowTitleLine && m_bShowNamePlate;
    /// <summary>
    /// Two switches must agree: one for the bars together, and one that the role rules set for this
    /// bar.
    /// </summary>
    public bool IsVisibleHp() => m_bShowBar && m_bIsShowHpBar;
    public bool IsVisibleMp() => m_bShowBar && m_bIsShowMpBar;
    public bool IsVisibleChant() => m_bShowBar && m_bIsShowChantBar;

    /// <summary>
    /// The whole name is stored, and ShownName cuts it on reading. With a limit of 5 and a
    /// surrogate pair at indexes 4 and 5, it gives 4 units and not half a character.
    /// </summary>
    public void SetName(string name) => Set(ref m_kName, name);

    /// <summary>A name that is too long is cut, but never within a character.</summary>
    string ShownName => m_kHudConfig?.MaxNameLength is not { } most || m_kName.Length <= most ? m_kName
        : m_kName[..(most > 0 && char.IsHighSurrogate(m_kName[most - 1]) ? most - 1 : most)];

    public void SetNameColor(int colorIndex) => (m_iColorIndex, m_bIsDirtyNamePlate) = (colorIndex, true);
    public void SetTitle(string title) => Set(ref m_kTitle, title);
    public void SetGuildName(string guildName) => Set(ref m_kGuildName, guildName);
    public void SetGuildPost(string postName) => Set(ref m_kGuildPost, postName);
    public void ChangeRoleIconLeft(string roleIconLeft) => Set(ref m_kRoleIconLeft, roleIconLeft);
    public void ChangeRoleIconRight(string roleIconRight) => Set(ref m_kRoleIconRight, roleIconRight);

    /// <summary>Colours count together with another icon only.</summary>
    public void ChangeGuildIcon(string guildIcon, string guildIconBg, Colour guildIconColor, Colour guildIconBgColor) {
        if (m_kGuildIcon == guildIcon) return;
        m_kGuildIcon = guildIcon;
        m_kGuildIconBg = guildIconBg;
        m_kGuildIconColor = guildIconColor;
        m_kGuildIconBgColor = guildIconBgColor;
        m_bIsDirtyNamePlate = true;
    }

    public void SetDeath(bool isDead) {
        if (m_bIsDead == isDead) return;
        m_bIsDead = isDead;
        // Death changes text styles, icon alpha and the visible bars, so bars, name plate and
        // frame are laid out together.
        m_bIsDirtyBar = m_bIsDirtyNamePlate = m_bSelectedFrameDirty = true;
    }

    public void SetIsGvG(bool b) => (m_bIsGvG, m_bIsDirtyNamePlate) = (b, true);
    public void SetIsTeam(bool b) => (m_bIsTeam, m_bIsDirtyNamePlate) = (b, true);

    public void SetIsSelected(bool b, float length, float width, float offset) {
        // Size and offset are taken over only together with a change of selection; a call with the
        // same b returns before they are stored.
        if (m_bSelected == b) return;
        (m_bSelected, m_fSelectFrameSize, m_fSelectFrameOffset) = (b, new(length, width), offset);
        // The name plate is included because that of a CampNpc is shown by selection.
        m_bSelectedFrameDirty = m_bIsDirtyBar = m_bIsDirtyNamePlate = true;
    }

    public void UpdateRoleType(ERoleType t) {
        // Must run while m_eRoleType still holds the old role. The rule for Stall has switched the
        // name line off, and no later rule would restore it for a role such as Player.
        if (m_eRoleType == ERoleType.Stall) m_bShowNameLine = wantsNameLine;
        m_eRoleType = t;
        m_bIsDirtyBar = m_bIsDirtyNamePlate = m_bSelectedFrameDirty = m_bIsDirtySkillChant = true;
    }

    public void SetIsShowNameLine(bool b) {
        // For a Stall the next _execRule hides the line again, but wantsNameLine keeps the wish
        // until the role changes.
        m_bShowNameLine = wantsNameLine = b;
        // Hidden at once, without waiting for the next layout. The cell is emptied but stays
        // taken; a negative index means that there is none.
        if (!b && m_kWordCellIdx >= 0) Display.m_kTextHelper.ResetCellUv(m_kWordCellIdx);
        m_bIsDirtyBar = m_bIsDirtyNamePlate = true;
    }

    /// <summary>
    /// Leaving out hasIcon keeps the left icon as it is.
    /// </summary>
    public void ShowTitle(bool hasLine, bool? hasIcon = null) {
        m_bShowTitleLine = hasLine;
        m_bShowRoleIconLeft = hasIcon ?? m_bShowRoleIconLeft;
        m_bIsDirtyNamePlate = true;
    }
    public void ShowGuild(bool hasIcon, bool hasLine) => (m_bShowGuildIcon, m_bShowGuildLine, m_bIsDirtyNamePlate) = (hasIcon, hasLine, true);
    public void ShowIconLeft(bool b) => (m_bShowRoleIconLeft, m_bIsDirtyNamePlate) = (b, true);
    public void ShowIconRight(bool b) => (m_bShowRoleIconRight, m_bIsDirtyNamePlate) = (b, true);

    /// <summary>
    /// Null counts as empty. An equal value raises no flag, so scripts may repeat a call without
    /// causing a new layout.
    /// </summary>
    void Set(ref string value, string? to) {
        to ??= "";
        if (value == to) return;
        (value, m_bIsDirtyNamePlate) = (to, true);
    }
}
