-- What "people/town.txt" says below each of its people: names, clothes, dialogue, and what somebody misses.
--     folk.of.angler.asks[words.number()]
--     folk.of.angler.lastSeen[1]        where the first who goes by that was seen last; before that, where he lives
--     folk.of.angler.faces[1]           where he looks there, in degrees
--     folk.called "angler"              name, title and guild
local words = require "bay.words"

local folk = { of = {}, all = {} }                      -- "of": by the names that the town has for them, "all": in its order
local needs <const> = { "name", "lantern", "asks", "waits", "thanks", "after" }

-- "hat cap_red, size 0.9" as the figures take it.
local function readClothes(text)
    local wears = {}
    for place, what in (text .. ","):gmatch "(%a+)%s+([^,]-)%s*," do wears[place] = tonumber(what) or what end
    return wears
end

-- A row below somebody tells one thing of him, by what it has.
local function take(friend, row)
    local at = row.x and { x = row.x, y = row.y, z = row.z, turn = row.side }
    if row.wears then                                   -- the clothes of the next one who goes by that name
        friend.looks[#friend.looks + 1] = readClothes(row.wears)
    elseif row.wants then                               -- what he misses, and where it lies
        friend.wants, friend.where, friend.lies, friend.line = row.wants, row.where, at, row.line
    elseif row.goes then                                -- from where that can be seen, and how he calls it
        friend.seek, friend.goes = at, row.goes
    elseif at then
        friend.lantern = at
    else                                                -- what he says, and how his thing sounds
        for name, value in pairs(row) do
            if name ~= "line" and name ~= "below" then friend[name] = value end
        end
    end
end

-- Whoever misses something needs all that goes with it; else the evening would never end.
local function check(friend)
    for _, name in ipairs(friend.wants and needs or {}) do
        if not friend[name] then
            Log.error(("people/town.txt:%d: \"%s\" misses something, and lacks \"%s\""):format(friend.line, friend.who, name))
            friend.wants = nil
        end
    end
end

-- In all languages; whoever isn't one of them has his name in "bay.words".
local function translationsOf(who)
    if folk.of[who] and folk.of[who].name then return folk.of[who].name end
    return words.translations(words.has(who .. "Name") and who .. "Name" or "guest")
end

function folk.called(who)
    local called = {}
    for name in translationsOf(who)[words.number()]:gmatch "[^,]+" do called[#called + 1] = name:match "^%s*(.-)%s*$" end
    return table.unpack(called)
end

-- The first of somebody's names, without what he is.
function folk.short(friend) return friend.name[words.number()]:match "^[^,/]+" end

-- All who go by that name: what one of two friends misses, both do.
function folk.both(friend)
    local first, second = friend.name[words.number()]:match "^([^,/]+)/([^,/]+)"
    return first and words.two:format(first, second) or folk.short(friend)
end

local function add(row)
    local friend = folk.of[row.who]
    if not friend then
        friend = { who = row.who, looks = {}, lastSeen = {}, faces = {} }
        folk.of[row.who] = friend
        folk.all[#folk.all + 1] = friend
    end
    local x, y, z = row.places:match "(%S+)%s+(%S+)%s+(%S+)"
    local which = #friend.lastSeen + 1
    friend.lastSeen[which], friend.faces[which] = { x = tonumber(x), y = tonumber(y), z = tonumber(z) }, row.face
    for _, below in ipairs(row.below or {}) do take(friend, below) end
end

for _, row in ipairs(Asset.rows "people/town") do
    if row.who then add(row) end
end
for _, friend in ipairs(folk.all) do check(friend) end

return folk
