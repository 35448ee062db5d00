-- Works out where marks and their names lie on the large map, so that none hides another. "bay.landmarks" draws them there. A zoom is in units for a metre.
--     marks.spread(all, zoom, mayJoin)                     marks in crowds move aside; if that takes them too far, one may stand for all of them
--     local signs = marks.findSigns(all, covered, view)    where each name is, by its mark, if it has room; "all" without hidden marks
-- A mark has
--     x, z                  where it is shown
--     unmovedX, unmovedZ    where it belongs, when it has moved aside
--     goThere               what a click on it does, if it is a place
--     hasIcon               whether it has a picture of its own; a place without one never moves aside
--     isSomebody            whether somebody is met there
--     crowdSize             for how many it stands, if it does; crowdX and crowdZ are their middle
--     isHidden              whether another one stands for it
local words, distance = require "bay.words", require "bay.distance"

local marks = { size = 24 }                             -- units
local crowdGap <const> = 36                             -- units between the middles of two marks
local mostMoves <const> = 40                            -- so often all pairs are looked at, at most, until they lie apart
local mostAside <const> = 54                            -- units from somebody's place to his mark
local nameHeight <const> = 22                           -- units
local nameBelow <const> = 28                            -- units from the middle of a mark down to its name
local nameGap <const> = 5                               -- units beside a name
local nameOrders <const> = 8                            -- orders in which names look for their places
-- Where a name can stand, in the order in which that is tried. The first number is 1 right beside the mark to its right, and -1 to its left; the second is 0
-- below the mark, 1 level with it and 2 above it.
local nameSides <const> = {
    { 0, 0 }, { 1, 1 }, { -1, 1 }, { 0, 2 }, { 1, 0.4 }, { -1, 0.4 }, { 1, 1.6 }, { -1, 1.6 }, { 0.5, 0 }, { -0.5, 0 }, { 0.5, 2 }, { -0.5, 2 },
}

-- ---- crowds ----

local function isFixed(mark) return mark.goThere ~= nil and not mark.hasIcon end

-- Moves two marks apart that are nearer to each other than so many metres. Gives whether they have moved: some needn't, or can't.
local function movePair(a, b, metres, number)
    local isFirstFixed, isSecondFixed = isFixed(a), isFixed(b)
    if isFirstFixed and isSecondFixed then return false end
    local dx, dz = b.x - a.x, b.z - a.z
    if dx * dx + dz * dz >= metres * metres * 0.98 then return false end        -- nearly as far will do
    -- From the very same place they go in a direction that follows from the number of the second one.
    if dx == 0 and dz == 0 then dx, dz = math.sin(number) * 0.01, math.cos(number) * 0.01 end
    local far = math.sqrt(dx * dx + dz * dz)
    local push = (metres - far) / far
    local share = 0.5                                   -- of the push that moves the first mark; the rest moves the second
    if isFirstFixed then share = 0 elseif isSecondFixed then share = 1 end
    a.x, a.z = a.x - dx * push * share, a.z - dz * push * share
    b.x, b.z = b.x + dx * push * (1 - share), b.z + dz * push * (1 - share)
    return true
end

-- Until no mark lies over another one, or it has been tried often enough.
local function moveApart(all, zoom)
    for _ = 1, mostMoves do
        local hasMoved = false
        for number, mark in ipairs(all) do
            for other = number + 1, #all do
                if movePair(mark, all[other], crowdGap / zoom, other) then hasMoved = true end
            end
        end
        if not hasMoved then return end
    end
end

-- All who stand round one mark, and round those, and so on.
local function crowdRound(first, all, isTaken, zoom)
    local crowd = { first }
    isTaken[first] = true
    for _, mark in ipairs(crowd) do                     -- it grows meanwhile
        for _, other in ipairs(all) do
            if not isTaken[other] and distance.isWithin(other, mark, crowdGap / zoom) then
                crowd[#crowd + 1], isTaken[other] = other, true
            end
        end
    end
    return crowd
end

-- One mark stands for a crowd, in its middle.
local function standFor(first, crowd)
    local x, z = 0, 0
    for _, mark in ipairs(crowd) do
        x, z = x + mark.x, z + mark.z
        mark.isHidden = mark ~= first
    end
    first.x, first.z, first.crowdSize = x / #crowd, z / #crowd, #crowd
    first.crowdX, first.crowdZ = first.x, first.z
end

-- One mark stands for each crowd of more than two. Gives the marks that are left.
local function joinCrowds(all, zoom)
    local remaining, isTaken = {}, {}
    for _, mark in ipairs(all) do
        if mark.goThere and not mark.isSomebody then remaining[#remaining + 1], isTaken[mark] = mark, true end
    end
    for _, first in ipairs(all) do
        if not isTaken[first] then
            local crowd = crowdRound(first, all, isTaken, zoom)
            if #crowd > 2 then
                standFor(first, crowd)
                remaining[#remaining + 1] = first
            else
                table.move(crowd, 1, #crowd, #remaining + 1, remaining)
            end
        end
    end
    return remaining
end

local function putBack(all)
    for _, mark in ipairs(all) do
        mark.unmovedX, mark.unmovedZ = mark.unmovedX or mark.x, mark.unmovedZ or mark.z
        mark.x, mark.z = mark.unmovedX, mark.unmovedZ
        mark.crowdSize, mark.isHidden = nil, nil
    end
end

local function isAnyAstray(all, zoom)
    for _, mark in ipairs(all) do
        if (mark.x - mark.unmovedX) ^ 2 + (mark.z - mark.unmovedZ) ^ 2 > (mostAside / zoom) ^ 2 then return true end
    end
    return false
end

-- Crowds are joined only if so many stand together that somebody's mark would end up too far from his place.
function marks.spread(all, zoom, mayJoin)
    putBack(all)
    moveApart(all, zoom)
    if mayJoin and isAnyAstray(all, zoom) then
        putBack(all)
        moveApart(joinCrowds(all, zoom), zoom)
    end
end

-- ---- names ----

-- About how wide a text is: Chinese letters are twice as wide as others.
local function widthOf(text)
    local units = 0
    for _, letter in utf8.codes(text) do units = units + (letter > 0x2E00 and 24 or 12) end
    return units
end

-- Areas have their middle at x and y, and are "wide" and "tall", all in units.
local function isInView(view, x, y, wide, tall)
    return math.abs(x - view.x) + wide / 2 <= view.wide / 2 and math.abs(y - view.y) + tall / 2 <= view.tall / 2
end

-- Whether a name there would lie over nothing else.
local function isFree(taken, x, y, wide)
    for _, other in ipairs(taken) do
        local isBeside = math.abs(x - other.x) >= (wide + other.wide) / 2 + nameGap
        if not isBeside and math.abs(y - other.y) < (nameHeight + other.tall) / 2 then return false end
    end
    return true
end

-- The first place round a mark with room for its name, where the edge of the map doesn't cut it; nothing if there is none. The sign also says how far the
-- name stands from its usual place below the mark: "right" and "up".
local function findSign(mark, taken, view)
    local text = mark.crowdSize and words.markMany:format(mark.crowdSize) or mark.text
    local wide = widthOf(text)
    local usualX, usualY = mark.x * view.zoom, mark.z * view.zoom - nameBelow
    local besideMark = (wide + marks.size) / 2 + nameGap
    for _, side in ipairs(nameSides) do
        local right, up = side[1] * besideMark, side[2] * nameBelow
        local x, y = usualX + right, usualY + up
        if isInView(view, x, y, wide, nameHeight) and isFree(taken, x, y, wide) then
            return { text = text, x = x, y = y, wide = wide, tall = nameHeight, right = right, up = up }
        end
    end
end

-- Finds room for one name after the other. Gives their signs, and the marks in view whose names have found none.
local function findRoom(all, covered, view)
    local taken = table.move(covered, 1, #covered, 1, {})
    local signs, without = {}, {}
    for _, mark in ipairs(all) do
        local sign = findSign(mark, taken, view)
        signs[mark] = sign
        if sign then
            taken[#taken + 1] = sign
        elseif isInView(view, mark.x * view.zoom, mark.z * view.zoom, 0, 0) then
            without[#without + 1] = mark
        end
    end
    return signs, without
end

-- Tries some orders, in which those without room come first the next time, and gives the signs of the best one. Names that still lack room are seen when one
-- looks closer. A mark with an icon counts more than all others together: there somebody waits for her.
-- Covered: areas where no name may lie. View: the area that is seen, with its "zoom".
function marks.findSigns(all, covered, view)
    local best, least = nil, math.huge
    for _ = 1, nameOrders do
        local signs, without = findRoom(all, covered, view)
        local lacks = 0
        for _, mark in ipairs(without) do lacks = lacks + (mark.hasIcon and #all or 1) end
        if lacks < least then best, least = signs, lacks end
        if lacks == 0 then break end
        local nextOrder = without
        for _, mark in ipairs(all) do
            if signs[mark] then nextOrder[#nextOrder + 1] = mark end
        end
        all = nextOrder
    end
    return best
end

return marks
