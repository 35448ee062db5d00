/*
 * Turns the list of game states into two texts: Lua source with the settings of each state, and
 * JSON with the buttons of each group. Both generators only read AllStatus and return a string.
 * The Lua text is a fixed head, one table entry per state, and a fixed tail that attaches
 * metatables and returns the table. The position of an ability in its list decides which of its
 * fields are exported.
 */
using Client.UI;
using System.Globalization;
using System.Text;
using Engine;
using Engine.Assets;
using Engine.Scenes;

namespace Client.Game;

/// <summary>What a figure can do in one state of the game.</summary>
[Stored]
public sealed partial class AbilityData {
    /// <summary>
    /// The Lua export takes these two and m_kEnterAnim from a state's first ability, and the
    /// remaining fields from its second.
    /// </summary>
    public int m_iChange3CID, m_iChange3CID_PC;
    public string m_kEnterAnim = "";
    public bool m_bCanPitch, m_bHideOcclusionNPC;
    public float m_fDetectDistanceOffset;
    /// <summary>
    /// A layer's name; the export writes it as the number of its mask bits.
    /// </summary>
    public string m_sTargetLayerMask = "Monster";
    public int m_iCrossHairType = 1;
}

/// <summary>One state of the game.</summary>
[Stored]
public sealed partial class StatusData {
    public int ConfigID, BigID;
    public string Remark = "";
    public List<AbilityData> m_kAbilities = [];
    public List<int> m_kButtons = [];
}

/// <summary>The states of the game as their makers edit them, and the texts that scripts read of them.</summary>
public sealed partial class StatusSOEditorData : Asset {
    [Stored] public List<StatusData> AllStatus { get; set; } = [];

    public string GenerateLuaCode() {
        var text = new StringBuilder("""
            ---@class GamePlayStatusExtraConfig
            ---@field m_kAbilities table<enum_GamePlayStatusAbility, GamePlayStatusAbilityConfig>
            ---@field m_kButtons number[]

            ---@class GamePlayStatusAbilityConfig
            ---@field m_iChange3CID number
            ---@field m_iChange3CID_PC number
            ---@field m_kEnterAnim string
            ---@field m_bCanPitch number
            ---@field m_bHideOcclusionNPC boolean
            ---@field m_fDetectDistanceOffset number
            ---@field m_iTargetLayerMask number

            local default = {
                m_kAbilities = {},
                m_kButtons = {},
            }

            ---@type table<number, GamePlayStatusExtraConfig> key 为 GameplayStatusConfig ID
            local GamePlayStatusExtraConfig = {

            """);
        foreach (var status in AllStatus) {
            // Each state needs at least two abilities, since a shorter list throws here and no
            // text comes out; further ones are not exported.
            var (first, second) = (status.m_kAbilities[0], status.m_kAbilities[1]);
            // The remark ends up behind a Lua comment mark, which reaches only to the end of the
            // line. Without ReplaceLineEndings, a second line of it would be read as code.
            string remark = (status.Remark.Length > 0 ? status.Remark : $"配置ID：{status.ConfigID}，大ID：{status.BigID}").ReplaceLineEndings(" ");
            // The invariant culture keeps the point in decimals: 1.5 written as 1,5 would become
            // two table values in Lua.
            text.Append(CultureInfo.InvariantCulture, $$"""
                    [{{status.ConfigID}}] = {    --{{remark}}
                        m_kAbilities = {
                            [1] = {
                                m_iChange3CID = {{first.m_iChange3CID}},
                                m_iChange3CID_PC =  {{first.m_iChange3CID_PC}},
                                m_kEnterAnim = "{{TransformLuaExporter.Escaped(first.m_kEnterAnim)}}",
                            },
                            [2] = {
                                m_bCanPitch = {{(second.m_bCanPitch ? "true" : "false")}},
                                m_bHideOcclusionNPC = {{(second.m_bHideOcclusionNPC ? "true" : "false")}},
                                m_fDetectDistanceOffset = {{second.m_fDetectDistanceOffset}},
                                m_iTargetLayerMask = {{Layers.Mask(second.m_sTargetLayerMask).Bits}},
                                m_iCrossHairType = {{second.m_iCrossHairType}},
                            },
                        },
                        m_kButtons = { {{string.Join(", ", status.m_kButtons)}} },
                    },

                """);
        }
        // Through __newindex, a write to a key that the table lacks goes to newIndexFunc; a write
        // to a key that is present does not.
        return text.Append("""
            }

            local ConfigDefine = require("configdefine")
            local mt = { __index = default, __newindex = ConfigDefine.newIndexFunc }
            local mt2 = { __newindex = ConfigDefine.newIndexFunc }
            for _, v in pairs(GamePlayStatusExtraConfig) do
                setmetatable(v, mt)
                for _, vv in pairs(v.m_kAbilities) do
                    setmetatable(vv, mt2)
                end
            end

            return GamePlayStatusExtraConfig
            """).ToString();
    }

    /// <summary>The buttons of each group of states.</summary>
    public string GenerateJsonCode() {
        // States with BigID 0 belong to no group. Two states of BigID 3 with the buttons 5, 2 and
        // 2, 9 give one entry "3" that holds 2, 5, 9.
        var groups = AllStatus.Where(static s => s is { BigID: not 0 }).GroupBy(static s => s.BigID).ToList();
        var text = new StringBuilder("{\n");
        for (int i = 0; i < groups.Count; i++) {
            var buttons = groups[i].SelectMany(static s => s.m_kButtons).Distinct().Order();
            text.Append($"    \"{groups[i].Key}\": {{\n        \"m_kButtons\": [{string.Join(", ", buttons)}]\n    }}{(i + 1 < groups.Count ? "," : "")}\n");
        }
        return text.Append('}').ToString();
    }
}
