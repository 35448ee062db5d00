-- The way that she walks, as both maps show it: a row of marks along it, and one at its end.
local ways = require "bay.ways"

local waymarks = {}
local leastApart <const> = 4                            -- metres between two marks of the row
local mostMarks <const> = 160                           -- in the row: on a longer way they lie farther apart
local objects                                           -- the program's list of what stands on the maps
local row = {}                                          -- ids of the marks that exist; a short way doesn't need them all
local goal                                              -- id of the mark at the end
local shownNumber                                       -- "ways.number" of the way that is shown

-- Points of the way are pairs: x and z.
local function lengthOf(from, to) return math.sqrt((to[1] - from[1]) ^ 2 + (to[2] - from[2]) ^ 2) end
local function between(from, to, part) return from[1] + (to[1] - from[1]) * part, from[2] + (to[2] - from[2]) * part end

local function putMark(number, x, z)
    row[number] = row[number] or objects:AddObj(MapObjType.Path, 0, 0, 0, nil)
    objects:SetObjWorldPosition(row[number], x, z)
end

-- Puts marks along the way, evenly far apart, and gives how many. They are counted from its end, and so stay where they are while she walks.
local function putRow(points)
    local length = 0
    for i = 2, #points do length = length + lengthOf(points[i - 1], points[i]) end
    local apart = math.max(leastApart, length / mostMarks)
    local count = 0
    local untilNext = apart                             -- metres from the present point to the next mark
    for i = #points, 2, -1 do
        local from, to = points[i], points[i - 1]
        local piece = lengthOf(from, to)
        while untilNext <= piece and piece > 0 do
            count = count + 1
            putMark(count, between(from, to, untilNext / piece))
            untilNext = untilNext + apart
        end
        untilNext = untilNext - piece
    end
    return count
end

function waymarks.update()
    if shownNumber == ways.number then return end
    shownNumber = ways.number
    local points = ways.points()                        -- none when she goes nowhere
    local last = points[#points]
    objects:SetObjActive(goal, last ~= nil)
    if last then objects:SetObjWorldPosition(goal, table.unpack(last)) end
    local count = putRow(points)
    for number, id in ipairs(row) do objects:SetObjActive(id, number <= count) end
end

function waymarks.init(allObjects)
    objects = allObjects
    goal = objects:AddObj(MapObjType.PathDest, 0, 0, 0, nil)
    objects:SetObjUltraVision(goal, true)               -- while it is far it stays at the edge of the small map
    objects:SetObjActive(goal, false)
end

return waymarks
