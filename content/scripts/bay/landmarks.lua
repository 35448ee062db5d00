-- The marks on both maps: of places, and of those who walk about. Others add them by "bay.map", which says how. While the large map is open they stand still,
-- move out of each other's way and have names. "bay.marks" works out where all that lies, and says what a mark has.
local words, hero, pane, marks = require "bay.words", require "bay.hero", require "bay.pane", require "bay.marks"

local landmarks = {}
local isPhone <const> = LC_OnHookHelper.IsMobile()
local clickReach <const> = 22                           -- units beside the middle of a mark where a click still means it, unless the mark has its own reach
local mouseReach <const> = 10                           -- the most with a mouse: it is exact
local crosshairReaches <const> = 3                      -- so many times as far with the crosshair: nobody aims as well with it

local objects                                           -- the program's list of what stands on the maps; none without pictures of the land
-- All marks have an "id" in that list, a "text", their name, and a "sign" while it is written: one of "marks.findSigns".
local places = {}                                       -- by their ids: "goThere" is what a click does
local people = {}                                       -- by their ids: they go with a "transform"; "where" gives the place to which a click leads her
local isHeld = false                                    -- whether all stand still
local spreadZoom                                        -- the zoom for which those in crowds have moved aside; none if they have to do so anew
local iconsYaw = 0                                      -- degrees by which icons of places are turned

-- ---- places ----

-- Icons stay upright on a map that is turned.
local function turnIcon(id)
    local up = math.rad(iconsYaw)
    objects:SetObjRotationFromDirection(id, math.sin(up), math.cos(up))
end

function landmarks.turnIcons(yaw)
    iconsYaw = yaw
    for id in pairs(places) do turnIcon(id) end
end

function landmarks.add(name, x, z, icon, goThere)
    if not objects then return end
    local id = objects:AddObj(MapObjType.TrsDoor, 0, x, z, icon)
    objects:SetObjUltraVision(id, true)                 -- while it is far it stays at the edge of the small map
    turnIcon(id)
    local isSomebody = type(name) == "function"         -- else it is a key of "words"
    local place = { id = id, x = x, z = z, goThere = goThere, isSomebody = isSomebody, hasIcon = icon ~= nil }
    places[id] = place
    function place.alive() return places[id] == place end   -- for "words.follow"
    words.follow(place, function() place.text = isSomebody and name() or words[name] end)
    return id
end

function landmarks.move(id, x, z)
    if not id or isHeld then return end
    objects:SetObjWorldPosition(id, x, z)
    places[id].x, places[id].z = x, z
end

function landmarks.remove(id)
    if not id then return end
    words.unfollow(places[id])
    places[id] = nil
    objects:DelObjById(id)
end

-- ---- people ----

function landmarks.follow(transform, where)
    if not objects then return end
    local id = objects:AddObj(MapObjType.NPC, 0, transform, nil)
    people[id] = { id = id, transform = transform, where = where, reach = clickReach }
    return id
end

function landmarks.draw(id, icon, reach)
    if not people[id] then return end
    objects:SetObjSpriteName(id, icon)
    people[id].reach = reach
end

function landmarks.call(id, name) if people[id] then people[id].name = name end end

function landmarks.forgetGone()
    for id, person in pairs(people) do
        if not person.transform:alive() then
            objects:DelObjById(id)
            people[id] = nil
            spreadZoom = nil
        end
    end
end

-- ---- they stand still, and move aside ----

-- What "marks.spread" has noted: where the mark was before it moved aside, and the crowd that it stands for, or is hidden in.
local function forgetCrowd(mark)
    mark.unmovedX, mark.unmovedZ = nil, nil
    mark.crowdSize, mark.isHidden = nil, nil
end

-- His mark stands still where he is now, or goes with him again. One who has gone has no place.
local function holdPerson(person)
    local isThere = person.transform:alive()
    local place = isThere and person.transform.position or nil
    person.x, person.z = place and place.x, place and place.z
    forgetCrowd(person)
    objects:SetObjActive(person.id, true)
    objects:SetObjTransform(person.id, isThere and not isHeld and person.transform or nil)
end

local function putBack(place)
    if not place.unmovedX then return end
    place.x, place.z = place.unmovedX, place.unmovedZ
    forgetCrowd(place)
    objects:SetObjWorldPosition(place.id, place.x, place.z)
    objects:SetObjActive(place.id, true)
end

-- All stand still from now on, or no longer.
function landmarks.hold(areHeld)
    isHeld = areHeld
    for _, person in pairs(people) do holdPerson(person) end
    for _, place in pairs(places) do putBack(place) end
    spreadZoom = nil
end

local function show(mark)
    objects:SetObjWorldPosition(mark.id, mark.x, mark.z)
    objects:SetObjActive(mark.id, not mark.isHidden)
end

-- Marks in crowds move aside. Somebody can have two marks: his own, and that of a place with a picture and his name. His own goes where that twin is.
local function spread()
    local all, placeByName = {}, {}
    for _, place in pairs(places) do
        if place.hasIcon then placeByName[place.text] = place end
        all[#all + 1] = place
    end
    for _, person in pairs(people) do
        person.twin = person.name and placeByName[person.name()]
        if person.x and not person.twin then all[#all + 1] = person end
    end
    all[#all + 1] = { id = 0, x = hero.x, z = hero.z, goThere = true }          -- her arrow: it stays, like a place without an icon
    table.sort(all, function(a, b) return a.id < b.id end)
    local mayJoin = pane.zoom < pane.clearZoom          -- from so far away one mark may stand for a crowd
    marks.spread(all, pane.zoom, mayJoin)
    for _, place in pairs(places) do show(place) end
    for _, person in pairs(people) do
        local twin = person.twin
        if person.x and twin then
            person.x, person.z = twin.x, twin.z
            person.isHidden = twin.isHidden or twin.crowdSize ~= nil
        end
        if person.x then show(person) end
    end
end

-- ---- names ----

-- One who has gone has no place.
local function isShown(mark) return mark.x ~= nil and not mark.isHidden end

-- What is to have a name, in the order in which names get room: places as they were added, then people, the latest first, unless a place has the same name.
local function findNamed()
    local named, isTaken = {}, {}
    for _, place in pairs(places) do
        if isShown(place) then named[#named + 1], isTaken[place.text] = place, true end
    end
    table.sort(named, function(a, b) return a.id > b.id end)            -- ids count down
    local others = {}
    for _, person in pairs(people) do
        person.text = person.name and person.name() or ""
        if isShown(person) and not isTaken[person.text] then others[#others + 1] = person end
    end
    table.sort(others, function(a, b) return a.id < b.id end)
    return table.move(others, 1, #others, #named + 1, named)
end

-- The areas that the marks themselves cover, in units.
local function findCovered()
    local covered = {}
    local function add(mark)
        covered[#covered + 1] = { x = mark.x * pane.zoom, y = mark.z * pane.zoom, wide = marks.size, tall = marks.size }
    end
    add(hero)
    for _, place in pairs(places) do if isShown(place) then add(place) end end
    for _, person in pairs(people) do if isShown(person) then add(person) end end
    return covered
end

local function writeName(mark, sign)
    mark.sign = sign
    if sign then objects:SetObjTextOffset(mark.id, sign.right, sign.up) end
    objects:SetObjText(mark.id, sign and sign.text or "")
end

-- Names all for which there is room at this zoom. Before that, marks move out of each other's way.
function landmarks.writeNames()
    for _, person in pairs(people) do
        if not person.x and person.transform:alive() then   -- he has come since the map was opened
            holdPerson(person)
            spreadZoom = nil
        end
    end
    if spreadZoom ~= pane.zoom then
        spreadZoom = pane.zoom
        spread()
    end
    local signs = marks.findSigns(findNamed(), findCovered(), pane.area())
    for _, place in pairs(places) do writeName(place, signs[place]) end
    for _, person in pairs(people) do writeName(person, signs[person]) end
end

-- ---- which one a click means ----

-- Whether a place, in units, lies on a name. Its ends don't count, since its width is a guess.
local function isOnName(sign, x, y) return math.abs(sign.x - x) < sign.wide * 0.4 and math.abs(sign.y - y) < sign.tall / 2 end

-- The mark that a click at a place of the world means, by itself or by its name; nothing where there is none.
function landmarks.at(place, isByCrosshair)
    local zoom <const> = pane.zoom
    local x, y = place.x * zoom, place.z * zoom
    -- How far away a mark is counts as a part of its reach, squared: 0 in its middle, 1 where a click no longer means it.
    local nearest, least = nil, 1
    local onName <const> = (marks.size / 2 / clickReach) ^ 2            -- a click on a name counts like one on the edge of its mark
    local function consider(mark, reach)
        if mark.isHidden then return end
        if isByCrosshair then
            reach = reach * crosshairReaches
        elseif not isPhone then
            reach = math.min(reach, mouseReach)
        end
        local away = ((mark.x * zoom - x) ^ 2 + (mark.z * zoom - y) ^ 2) / reach ^ 2
        if away < least then nearest, least = mark, away end
        if least > onName and mark.sign and isOnName(mark.sign, x, y) then nearest, least = mark, onName end
    end
    -- Places come first: where somebody also has a mark of his own, a click means that of the place.
    for _, mark in pairs(places) do if mark.goThere then consider(mark, clickReach) end end
    for _, mark in pairs(people) do if mark.x then consider(mark, mark.reach) end end
    return nearest
end

-- ---- from the beginning to the end ----

function landmarks.init(allObjects) objects = allObjects end

function landmarks.close()
    for _, place in pairs(places) do words.unfollow(place) end
end

return landmarks
