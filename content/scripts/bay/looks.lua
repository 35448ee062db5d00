-- Who wears what. Names are those of "content/people/*.part.json", each with one of its colours.
local looks = {}

-- Several for those of whom there are several: nobody wears what somebody else has on.
local people <const> = {
    fisher = { { skin = "tan", head = "head-broad_tan", hair = "hair-fringe_grey", hat = "cap_navy", face = "beard_grey", top = "shirt_cream", legs = "trousers_slate", over = "apron_blue", right = "hammer_iron", build = 1.08, rests = "Standby Hammering" } },
    keeper = { { skin = "fair", head = "head_fair", hair = "hair-knot_black", top = "coat_rust", legs = "trousers_plum", over = "apron_white", right = "broom_wood", size = 0.97, rests = "Standby Sweeping" } },
    sailor = { { skin = "rosy", head = "head_rosy", hair = "hair-tail_red", top = "sailor-jacket_navy", legs = "trousers_cream", back = "satchel_brown", size = 1.02 } },
    gardener = { { skin = "brown", head = "head_brown", hair = "hair-tail_black", hat = "straw-hat_red", top = "vest_green", legs = "trousers_sand", over = "neckerchief_yellow", mount = "donkey_grey" } },
    angler = { { skin = "tan", head = "head-broad_tan", hair = "hair-fringe_brown", hat = "straw-hat_blue", face = "beard_brown", top = "shirt_mustard", legs = "trousers_brown", right = "rod_wood", build = 1.12, size = 0.98, rests = "Standby Fishing" } },
    child = {
        { skin = "brown", head = "head_brown", hair = "hair-fringe_black", top = "shirt_mustard", legs = "trousers_slate", over = "neckerchief_blue", size = 0.62 },
        { skin = "fair", head = "head_fair", hair = "hair-long_blond", top = "shirt_plum", legs = "skirt_sand", size = 0.66 } },
    lamplighter = { { skin = "dark", head = "head_dark", hair = "hair-knot_black", hat = "scarf_yellow", top = "coat_plum", legs = "trousers_slate", left = "hand-lantern_brass", build = 0.94, size = 1.03 } },
    porter = { { skin = "rosy", head = "head-broad_rosy", hair = "hair-fringe_red", top = "vest_slate", legs = "trousers_brown", back = "back-basket_straw", build = 1.14 } },
    neighbour = { { skin = "tan", head = "head_tan", hair = "hair-long_grey", hat = "scarf_white", top = "shirt_rust", legs = "skirt_green", left = "basket_bread", size = 0.95, build = 1.06 } },
    watchman = { { skin = "fair", head = "head-broad_fair", hair = "hair-tail_brown", hat = "cap_grey", face = "beard_red", top = "coat_slate", legs = "trousers_slate", left = "hand-lantern_brass", size = 1.05, build = 1.08 } },
    friend = {
        { skin = "fair", head = "head_fair", hair = "hair-long_red", top = "shirt_green", legs = "trousers_brown", over = "neckerchief_yellow", seat = "stool_wood", size = 0.96, rests = "Sitting" },
        { skin = "dark", head = "head_dark", hair = "hair-fringe_black", hat = "cap_red", top = "sailor-jacket_teal", legs = "trousers_cream", seat = "stool_wood", size = 1.01, rests = "Sitting" } },
}
local worn = {}

-- Gives somebody what nobody else of the kind has on, until it is given back.
function looks.take(who)
    local choice = people[who] or { looks.usual() }
    for _, look in ipairs(choice) do
        if not worn[look] then worn[look] = true; return look end
    end
    return choice[1]
end

function looks.giveBack(look) worn[look] = nil end

function looks.usual() return { skin = "rosy", head = "head_rosy", hair = "hair-fringe_brown", top = "vest_teal", legs = "trousers_brown", over = "neckerchief_red", back = "satchel_brown" } end

-- The look in a text such as "skin=tan hat=cap_red": so the town keeps it, and other players get it. Only what hangs beside the mirror counts.
function looks.read(text)
    local look = looks.usual()
    if text ~= "" then
        for place, choice in pairs(looks.wardrobe) do
            local name = text:match("%f[%a]" .. place .. "=(%S+)")
            for _, one in ipairs(choice) do
                if one == (name or false) then look[place] = name end
            end
        end
    end
    look.head = "head_" .. look.skin
    return look
end

local mine = ""                                         -- what the player has chosen, as such a text

function looks.mine() return looks.read(mine) end

-- As the town has it.
function looks.recall(text) mine = text end

-- Somebody has to say who keeps it: looks.onChange.
function looks.keep(place, name)
    local look, all = looks.mine(), {}
    look[place] = name or nil
    for one in pairs(looks.wardrobe) do if look[one] then all[#all + 1] = one .. "=" .. look[one] end end
    table.sort(all)
    mine = table.concat(all, " ")
    looks.onChange(mine)
end

-- What she had chosen before towns kept it.
function looks.former()
    for place in pairs(looks.wardrobe) do
        local chosen = Settings.getText("look " .. place, "-")
        if chosen ~= "-" then looks.keep(place, chosen ~= "" and chosen) end
    end
end

-- What hangs beside the mirror.
looks.wardrobe = {
    skin = { "fair", "rosy", "tan", "brown", "dark" },
    hair = { "hair-fringe_brown", "hair-fringe_black", "hair-knot_black", "hair-knot_red", "hair-tail_blond", "hair-tail_brown", "hair-long_red", "hair-long_black", "hair-long_grey" },
    hat = { false, "straw-hat_red", "straw-hat_blue", "cap_navy", "cap_red", "scarf_white", "scarf_rose" },
    top = { "vest_teal", "vest_plum", "shirt_mustard", "shirt_navy", "sailor-jacket_navy", "sailor-jacket_rust", "coat_rust", "coat_green", "coat_slate" },
    legs = { "trousers_brown", "trousers_cream", "trousers_slate", "skirt_rust", "skirt_blue", "skirt_green" },
    over = { false, "neckerchief_red", "neckerchief_yellow", "neckerchief_blue", "apron_white", "apron_brown" },
}

return looks
