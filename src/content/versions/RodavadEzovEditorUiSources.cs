namespace Client.Content;

/// <summary>
/// Parts of the user interface that the program itself can carry, for a start on content that lacks them: their names, and the paths that authors know them
/// under.
/// </summary>
public static class RodavadEzovEditorUiSources {
    const string Root = "Assets/Editor/Resources/ArtRes/Bundle/UI/", Template = ".prefab";

    static readonly Dictionary<string, string> sources = new[] {
        "Activity/UI_Sys_ActivityPanel",
        "Pet/PetWidget/UI_Sys_Pet_DetailsWidget",
        "MonsterCrusade/UI_Sys_MonsterCrusade_AreaPanel",
        "Bag/UI_Sys_BagPanel",
        "Wardrobe/UI_Sys_WardrobePanel",
        "Main/MainMenu/UI_Sys_Main_MainMenuWidget",
        "Main/UI_Sys_MainWidget",
        "DamageCount/DamageCountWidget/UI_Sys_ExitMenu_SwitchWidget",
        "Trade_Stall/Stall/StallWidget/UI_Sys_Stall_ShelvesWidget",
        "Dungeon/Dungeon_BattleField/UI_Sys_Dungeon_BattleHeadTopTitleWidget",
        "Main/JoyStickSkill/UI_Sys_Main_JoyStickSkillWidget",
        "ThreeDays/UI_Sys_ThreeDaysPanel",
        "Main/MiniMap/UI_Sys_Main_MiniMapWidget",
        "Chat/ChatWidget/UI_Sys_ChatEmojia_CellWidget",
        "Main/JoyStickSkill/UI_Sys_Main_JoyStickSkillItemWidget",
        "Main/AvatarInfo/UI_Sys_Main_AvatarInfoWidget",
        "Common/Common_Msg/UI_Com_GVEShoutWidget",
        "Main/MainFunction/UI_Sys_MainFunctionMenuWidget",
        "Soul/UI_Sys_SoulPanel",
        "Chat/Chat_BarRoom/UI_Sys_Chat_BarRoom_LanguageWidget",
        "Main/MainWidget/UI_Sys_Main_ChatBoxWidget",
        "Card/UI_Sys_CardPanel",
        "Main/JoyStickMove/UI_Sys_Main_JoyStickMoveWidget",
        "Bag/BagWidget/UI_Sys_EquipInfoWidget",
        "Skill/UI_Sys_Skill_SeasonTalentPanel",
        "Main/MainFunction/UI_Sys_MainFunctionMenu_ListWidget",
        "Common/Common_Btn/UI_Com_GenreManual_Dropdown_BlackWidget"
    }.Select(static path => $"{Root}Prefab/{path}{Template}").Append(Root + "RawImage/Guild_BG/guild_flagnull_01.png")
        .ToDictionary(static path => Path.GetFileName(path).ToLowerInvariant());

    /// <summary>By the name that the game asks for, in any letter case; none for all others.</summary>
    public static string? Find(string name) => sources.GetValueOrDefault(name.ToLowerInvariant());
}
