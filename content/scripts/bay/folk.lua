-- What "people/town.txt" says below each of its people: names, clothes, dialogue, and what somebody misses.
--     folk.of.angler.asks[words.number()]
--     folk.of.angler.lastSeen[1]        where the first who goes by that was seen last; before that, where he lives
--     folk.of.angler.faces[1]           where he looks there, in degrees
--     folk.called "angler"              name, title and guild
local words = require "bay.words"

local folk = { of = {}, all = {} }
local needs <const> = { "name", "lantern", "asks", "waits", "thanks", "after" }

-- "hat cap_red, size 0.9" as the figures take it.
local function readClothes(text)
    local wears = {}
    for place, what in (text .. ","):gmatch "(%a+)%s+([^,]-)%s*," do wears[place] = tonumber(what) or what end
    return wears
end

local function take(one, row)
    local at = row.x and { x = row.x, y = row.y, z = row.z, turn = row.side }
    if row.wears then one.looks[#one.looks + 1] = readClothes(row.wears)
    elseif row.wants then one.wants, one.where, one.lies, one.line = row.wants, row.where, at, row.line
    elseif row.goes then one.seek, one.goes = at, row.goes
    elseif at then one.lantern = at
    else for name, value in pairs(row) do if name ~= "line" and name ~= "below" then one[name] = value end end end
end

-- Whoever misses something needs all that goes with it; else the evening would never end.
local function check(one)
    for _, name in ipairs(one.wants and needs or {}) do
        if not one[name] then
            Log.error(("people/town.txt:%d: \"%s\" misses something, and lacks \"%s\""):format(one.line, one.who, name))
            one.wants = nil
        end
    end
end

function folk.called(who)
    local names, all = folk.of[who] and folk.of[who].name or words.translations(words.has(who .. "Name") and who .. "Name" or "guest"), {}
    for name in names[words.number()]:gmatch "[^,]+" do all[#all + 1] = name:match "^%s*(.-)%s*$" end
    return table.unpack(all)
end

-- The first of somebody's names, without what he is.
function folk.short(one) return one.name[words.number()]:match "^[^,/]+" end

-- All who go by that name: what one of two friends misses, both do.
function folk.both(one)
    local first, second = one.name[words.number()]:match "^([^,/]+)/([^,/]+)"
    return first and words.two:format(first, second) or folk.short(one)
end

local function add(row)
    local one = folk.of[row.who]
    if not one then
        one = { who = row.who, looks = {}, lastSeen = {}, faces = {} }
        folk.of[row.who], folk.all[#folk.all + 1] = one, one
    end
    local x, y, z = row.places:match "(%S+)%s+(%S+)%s+(%S+)"
    local which = #one.lastSeen + 1
    one.lastSeen[which], one.faces[which] = { x = tonumber(x), y = tonumber(y), z = tonumber(z) }, row.face
    for _, below in ipairs(row.below or {}) do take(one, below) end
end
for _, row in ipairs(Asset.rows "people/town") do if row.who then add(row) end end
for _, one in ipairs(folk.all) do check(one) end

return folk
