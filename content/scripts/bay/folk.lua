-- What "people/town.txt" says of those who live in the bay. That file explains its lines at its beginning.
--     folk.of.angler                    the friend by that name: one person, or several who go by the same name
--     folk.all                          a list of all friends, in the order of the file
--     folk.called "angler"              name, title and guild, in the present language; the name has those of several with / between them
-- A friend has
--     who                               the name that the town has for him, such as "angler"
--     looks, lastSeen, faces            lists with one value for each of several: his clothes; the place where he was last seen, or lives; and where
--                                       he looks there, in degrees
--     wants, lies, where, line          the thing that he misses, its place, the part of the coast where that is, and the number of the line that says so
--     seek, goes                        a place from where one sees his thing, and what the way there is called
--     lantern                           the place of his lantern; "turn" is the side to which it hangs, in degrees
--     name, asks, waits, …              texts, each in all languages: friend.asks[words.number()]
--     says                              a list of such texts, for who misses nothing
--     heard                             a sound by which his thing is found
-- "bay.evening" adds what becomes of his thing and his lantern.
local words = require "bay.words"

local folk = { of = {}, all = {} }
local needed <const> = { "name", "lantern", "asks", "waits", "thanks", "after" }     -- by whoever misses something

-- A text such as "hat cap_red, size 0.9" as a look: { hat = "cap_red", size = 0.9 }.
local function readClothes(text)
    local look = {}
    for slot, value in (text .. ","):gmatch "(%a+)%s+([^,]-)%s*," do look[slot] = tonumber(value) or value end
    return look
end

-- Notes what an indented row says of somebody. The kinds of rows are told apart by the columns that they have.
local function note(friend, row)
    local place = row.x and { x = row.x, y = row.y, z = row.z, turn = row.side }
    if row.wears then
        friend.looks[#friend.looks + 1] = readClothes(row.wears)
    elseif row.says then
        friend.says[#friend.says + 1] = row.says
    elseif row.wants then
        friend.wants, friend.where, friend.lies, friend.line = row.wants, row.where, place, row.line
    elseif row.goes then
        friend.seek, friend.goes = place, row.goes
    elseif place then
        friend.lantern = place
    else                                                -- "name", "heard" and others, which are kept as they are called
        for name, value in pairs(row) do
            if name ~= "line" and name ~= "below" then friend[name] = value end
        end
    end
end

-- Whoever lacks something that he needs misses nothing any more: else the evening would never end.
local function check(friend)
    if not friend.wants then return end
    for _, name in ipairs(needed) do
        if not friend[name] then
            Log.error(("people/town.txt:%d: \"%s\" misses something, and lacks \"%s\""):format(friend.line, friend.who, name))
            friend.wants = nil
        end
    end
end

-- Somebody's names in all languages. Those of players and others who aren't in the file stand in "bay.words".
local function translationsOf(who)
    if folk.of[who] and folk.of[who].name then return folk.of[who].name end
    return words.translations(words.has(who .. "Name") and who .. "Name" or "guest")
end

function folk.called(who)
    local called = {}
    for name in translationsOf(who)[words.number()]:gmatch "[^,]+" do called[#called + 1] = name:match "^%s*(.-)%s*$" end
    return table.unpack(called)
end

-- The name of a friend, without title and guild; of several, that of the first.
function folk.short(friend) return friend.name[words.number()]:match "^[^,/]+" end

-- The names of both, if two friends go by the same name; else that of the only one.
function folk.both(friend)
    local first, second = friend.name[words.number()]:match "^([^,/]+)/([^,/]+)"
    return first and words.two:format(first, second) or folk.short(friend)
end

-- Notes somebody new, or another one who goes by the same name.
local function add(row)
    local friend = folk.of[row.who]
    if not friend then
        friend = { who = row.who, looks = {}, lastSeen = {}, faces = {}, says = {} }
        folk.of[row.who] = friend
        folk.all[#folk.all + 1] = friend
    end
    local x, y, z = row.places:match "(%S+)%s+(%S+)%s+(%S+)"
    local which = #friend.lastSeen + 1
    friend.lastSeen[which] = { x = tonumber(x), y = tonumber(y), z = tonumber(z) }
    friend.faces[which] = row.face
    for _, below in ipairs(row.below or {}) do note(friend, below) end
end

for _, row in ipairs(Asset.rows "people/town") do
    if row.who then add(row) end
end
for _, friend in ipairs(folk.all) do check(friend) end

return folk
