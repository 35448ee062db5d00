-- Who wears what. Names are those of "content/people/*.part.json", each with one of its colours.
local folk = require "bay.folk"

local looks = {}

-- What "people/town.txt" says of whoever lives in the bay; of several of a kind, that with this number.
function looks.of(who, number)
    local all = folk.of[who] and folk.of[who].looks or {}
    return all[number or 1] or all[1] or looks.usual()
end

-- Metres from the ground to what hovers over somebody's head: of an ordinary size, as the player is, and in such a look.
looks.grown = 1.95
function looks.height(look) return looks.grown * (look.size or 1) + (look.mount and 0.6 or 0) end

function looks.usual()
    return {
        skin = "rosy", head = "head_rosy", hair = "hair-fringe_brown",
        top = "vest_teal", legs = "trousers_brown", over = "neckerchief_red", back = "satchel_brown",
    }
end

-- The look in a text such as "skin=tan hat=cap_red": so the town keeps it, and other players get it. Only what hangs beside the mirror counts.
function looks.read(text)
    local look = looks.usual()
    if text ~= "" then
        for slot, choice in pairs(looks.wardrobe) do
            local worn = text:match("%f[%a]" .. slot .. "=(%S+)")
            for _, name in ipairs(choice) do
                if name == (worn or false) then look[slot] = worn end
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

-- As the town has it.
function looks.recall(text) mine = text end

-- She wears that from now on, in one slot of her look, such as "hat". Somebody has to say who keeps it: looks.onChange.
function looks.keep(slot, name)
    local look, all = looks.mine(), {}
    look[slot] = name or nil
    for each in pairs(looks.wardrobe) do if look[each] then all[#all + 1] = each .. "=" .. look[each] end end
    table.sort(all)
    mine = table.concat(all, " ")
    looks.onChange(mine)
end

-- Where others are, newcomers don't look alike.
function looks.draw()
    for slot, choice in pairs(looks.wardrobe) do looks.keep(slot, choice[math.random(#choice)]) end
end

-- What she had chosen before towns kept it.
function looks.former()
    for slot in pairs(looks.wardrobe) do
        local chosen = Settings.getText("look " .. slot, "-")
        if chosen ~= "-" then looks.keep(slot, chosen ~= "" and chosen) end
    end
end

-- What hangs beside the mirror, by the slot of a look that it fills; false leaves it empty.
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

return looks
