/*
 * Lays out the name plate in cells taken beforehand: it wipes them, writes the texts to learn
 * their sizes, then places texts and icons by those sizes and records the room they fill in
 * PlateExtent. The height to start from is the one RefreshBars left. With a name or title line the
 * icons stand beside the text; without either they form a centred row.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Hud;

// Name, guild and title with their icons, above where the bars end. Lengths are units of the canvas.
public sealed partial class RoleHUDComponent {
    const float BetweenLines = 3, BeforeGuild = 8;

    /// <summary>
    /// Wiping comes first because writing adds to a cell: name and guild share one, as do the guild
    /// icon and its ground.
    /// </summary>
    void _refreshNamePlate() {
        _resetNamePlate();
        _setNamePlateSprite(m_fNamePlateBaseOffsetY);
    }

    void _resetNamePlate() {
        if (m_kGuildIconCellIdx >= 0) Display.m_kGuildIconHelper.ResetCellUv(m_kGuildIconCellIdx);
        if (m_kRoleIconCellIdx >= 0) Display.m_kRoleIconHelper.ResetCellUv(m_kRoleIconCellIdx);
        if (m_kWordCellIdx >= 0) Display.m_kTextHelper.ResetCellUv(m_kWordCellIdx);
        if (m_kTitleWordCellIdx >= 0) Display.m_kTitleTextHelper.ResetCellUv(m_kTitleWordCellIdx);
    }

    void _setNamePlateSprite(float baseOffsetY) {
        bool isGvG = m_bIsGvG && m_eRoleType != ERoleType.Player, hasIcons = m_kRoleIconCellIdx >= 0;
        bool hasName = m_kWordCellIdx >= 0 && IsShowNameLine(), hasTitle = m_kTitleWordCellIdx >= 0 && IsShowTitleLine();
        var left = hasIcons && IsShowRoleLeftIcon() ? Display.m_kRoleIconMesh?.GetTagSprite(m_kRoleIconLeft) : null;
        var right = hasIcons && IsShowRoleRightIcon() ? Display.m_kRoleIconMesh?.GetTagSprite(m_kRoleIconRight) : null;
        var guild = m_kGuildIconCellIdx >= 0 && m_bShowGuildIcon && m_kGuildIcon != "" ? Display.m_kGuildIconMesh?.GetTagSprite(m_kGuildIcon) : null;
        // In a guild fight the guild icon of others stands over the head, so it takes no room
        // beside the name.
        Vector2 leftSize = SizeOf(left), rightSize = SizeOf(right), guildSize = isGvG ? default : SizeOf(guild);

        var (name, lineWidth) = hasName ? WriteNames() : default;
        float titleWidth = 0, titleHeight = 0;
        if (hasTitle && m_kTitle != "") {
            Display.m_kTitleTextHelper.SetWordCell(Display.m_kNameHUDMesh, m_kTitleWordCellIdx, "[" + m_kTitle + "]", m_kText_Config_Title,
                ref titleWidth, ref titleHeight, false, 0, false);
        }

        bool hasTwoLines = name.Y > 0 && titleHeight > 0, isRow = !IsShowNameLine() && !IsShowTitleLine();
        float gap = hasTwoLines ? BetweenLines : 0, height = Math.Max(Math.Max(guildSize.Y, leftSize.Y), name.Y + titleHeight + gap);
        // The plate hangs down from its offset: with 60 extra, a base of -20 and a height of 30,
        // its middle is at 25.
        float y = m_kHudConfig!.NamePlateExtraOffset + baseOffsetY - height / 2, widest = Math.Max(lineWidth, titleWidth);
        float half = Math.Max(name.X, titleWidth) / 2, end = Math.Max(lineWidth - name.X / 2, titleWidth / 2);      // icons stand beside the wider line
        // Icons 20, 30 and 10 wide, with no text, begin at -30; their centres come to -20, 5 and
        // 25.
        float halfRow = (leftSize.X + rightSize.X + guildSize.X + widest) / 2, row = -halfRow;      // where the next one of a row of icons begins
        // With two lines the gap between them is centred on y, the name above and the title below;
        // a single line sits on y itself.
        float nameY = y + (hasTwoLines ? gap / 2 + name.Y / 2 : 0), titleY = y - (hasTwoLines ? gap / 2 + titleHeight / 2 : 0);

        if (left != null) {
            float x = isRow ? Next(leftSize.X) : -half - guildSize.X - leftSize.X / 2;
            Display.m_kRoleIconHelper.SetSpriteCell(left, m_kRoleIconCellIdx, x, y, new(1, 1, 1, m_fIconAlpha), false);
        }
        if (guild != null) {
            var at = isGvG
                ? new Vector2(0, guild.Area.Size.Y / 2 + m_kHudConfig.GuildIconTopOffset)
                : new(isRow ? Next(guildSize.X) : -half - guildSize.X / 2, y);
            // The ground goes in before the icon, at the same place and with the same alpha.
            Display.m_kGuildIconHelper.SetSpriteCell(Display.m_kGuildIconMesh!.GetTagSprite(m_kGuildIconBg), m_kGuildIconCellIdx,
                at.X, at.Y, m_kGuildIconBgColor with { A = m_fIconAlpha }, isGvG);
            Display.m_kGuildIconHelper.SetSpriteCell(guild, m_kGuildIconCellIdx, at.X, at.Y, m_kGuildIconColor with { A = m_fIconAlpha }, isGvG);
        }
        if (hasName) Display.m_kTextHelper.WordMove(m_kWordCellIdx, isRow ? row : -name.X / 2, nameY);
        if (hasTitle) Display.m_kTitleTextHelper.WordMove(m_kTitleWordCellIdx, isRow ? row : -titleWidth / 2, titleY);
        if (right != null) {
            float x = (isRow ? row + widest : end) + rightSize.X / 2;
            Display.m_kRoleIconHelper.SetSpriteCell(right, m_kRoleIconCellIdx, x, nameY, Colour.White, false);
        }

        // The right icon counts only here, not in the height that places the plate. No height at
        // all gives an empty extent.
        float room = Math.Max(height, rightSize.Y) / 2;
        PlateExtent = room == 0 ? default : isRow ? new(-halfRow, y - room, halfRow, y + room)
            : new(-half - leftSize.X - guildSize.X, y - room, end + rightSize.X, y + room);

        // Returns the centre of the next icon and moves the row past it, so the calls must come in
        // order from left to right.
        float Next(float width) {
            row += width;
            return row - width / 2;
        }
    }

    // The guild stands behind the name; the name alone is what is centred.
    (Vector2 Name, float LineWidth) WriteNames() {
        var (helper, letters) = (Display.m_kTextHelper, Display.m_kNameHUDMesh);
        float width = 0, height = 0;
        if (m_kName != "") helper.SetWordCell(letters, m_kWordCellIdx, ShownName, m_kText_Config_Name, ref width, ref height, false, m_iColorIndex, m_bShowBg);
        float lineWidth = width;
        if (m_kGuildName != "" && IsShowGuildLine()) {
            float guildHeight = 0;
            // The guild goes on from the width so far: a name of 60, the gap of 8 and a guild of
            // 32 make 100. Its height is not passed on; the name's stands for the line.
            lineWidth += BeforeGuild;
            helper.SetWordCell(letters, m_kWordCellIdx, "[" + m_kGuildName + "]", m_kText_Config_Guild, ref lineWidth, ref guildHeight, false, 0, false);
        }
        return (new(width, height), lineWidth);
    }

    static Vector2 SizeOf(Sprite? sprite) => sprite.Alive() ? sprite.Area.Size : default;
}
