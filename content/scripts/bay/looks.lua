-- Who wears what. Names are those of "content/people/*.part.json", each with one of its colours.
local folk = require "bay.folk"

local looks = {}

-- The look that "people/town.txt" gives to whoever lives in the bay. Number: which of several who go by that name; else the first one.
function looks.of(who, number)
    local all = folk.of[who] and folk.of[who].looks or {}
    return all[number or 1] or all[1] or looks.usual()
end

-- Metres from the ground to what hovers over the head of somebody of size 1, as the player is.
looks.grown = 1.95

-- Metres from the ground to what hovers over the head of somebody with this look.
function looks.height(look) return looks.grown * (look.size or 1) + (look.mount and 0.6 or 0) end

-- What a new player wears.
function looks.usual()
    return {
        skin = "rosy", head = "head_rosy", hair = "hair-fringe_brown",
        top = "vest_teal", legs = "trousers_brown", over = "neckerchief_red", back = "satchel_brown",
    }
end

-- The wardrobe beside the mirror: all that she can wear, by the slot of her look; false leaves the slot empty.
looks.wardrobe = {
    skin = { "fair", "rosy", "tan", "brown", "dark" },
    hair = {
        "hair-fringe_brown", "hair-fringe_black", "hair-knot_black", "hair-knot_red", "hair-tail_blond",
        "hair-tail_brown", "hair-long_red", "hair-long_black", "hair-long_grey",
    },
    hat = { false, "straw-hat_red", "straw-hat_blue", "cap_navy", "cap_red", "scarf_white", "scarf_rose" },
    top = { "vest_teal", "vest_plum", "shirt_mustard", "shirt_navy", "sailor-jacket_navy", "sailor-jacket_rust", "coat_rust", "coat_green", "coat_slate" },
    legs = { "trousers_brown", "trousers_cream", "trousers_slate", "skirt_rust", "skirt_blue", "skirt_green" },
    over = { false, "neckerchief_red", "neckerchief_yellow", "neckerchief_blue", "apron_white", "apron_brown" },
}

-- The look in a text such as "skin=tan hat=cap_red". In this form the town keeps looks, and sends them to other players. What the text
-- leaves out she doesn't wear, if that slot may be empty. Else, and for a name that isn't in the wardrobe, the slot is as usual.
function looks.read(text)
    local look = looks.usual()
    if text ~= "" then
        for slot, choice in pairs(looks.wardrobe) do
            local wanted = text:match("%f[%a]" .. slot .. "=(%S+)") or false    -- false: nothing, as in the wardrobe
            for _, name in ipairs(choice) do
                if name == wanted then look[slot] = name or nil end
            end
        end
    end
    look.head = "head_" .. look.skin
    return look
end

local mine = ""                                         -- what the player has chosen, as such a text

function looks.mine() return looks.read(mine) end

-- Whether she has ever chosen what she wears.
function looks.isChosen() return mine ~= "" end

-- She wears what the town has kept of her.
function looks.recall(text) mine = text end

-- She wears this from now on, in one slot of her look, such as "hat"; false leaves the slot empty. "bay.people" sets looks.onChange(text), which
-- tells it to the town.
function looks.keep(slot, name)
    local look, worn = looks.mine(), {}
    look[slot] = name or nil
    for each in pairs(looks.wardrobe) do if look[each] then worn[#worn + 1] = each .. "=" .. look[each] end end
    table.sort(worn)
    mine = table.concat(worn, " ")
    looks.onChange(mine)
end

-- She gets any clothes, so that newcomers in a shared town don't look alike.
function looks.chooseAny()
    for slot, choice in pairs(looks.wardrobe) do looks.keep(slot, choice[math.random(#choice)]) end
end

-- She wears what she chose in former versions of the game, which kept it in the settings: "-" stands for nothing chosen, "" for an empty slot.
function looks.recallFormer()
    for slot in pairs(looks.wardrobe) do
        local chosen = Settings.getText("look " .. slot, "-")
        if chosen ~= "-" then looks.keep(slot, chosen ~= "" and chosen) end
    end
end

return looks
