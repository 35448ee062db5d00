-- What lies about in the bay, and is there again each evening: whoever walks over it picks it up. "people/finds.txt" says what, and where.
--     local picture = finds.show("Cup#A8C8F0", x, y, z, 0.5)            a picture of anything out of ui/things.txt, 0.5 metres wide, that stands there
--     finds.show("Cup#A8C8F0", x, y, z, 0.5, Vector3(0, 1, 0))          it lies flat, and looks that way
--     finds.hide(picture)
--     finds.build("Cup#A8C8F0", node)   makes a solid one, out of "people/found", below a node
--     finds.hold("Cup#A8C8F0", 2)       she holds it up for so many seconds
local hero, ground, sounds, coast = require "bay.hero", require "bay.ground", require "bay.sounds", require "bay.coast"
local bag, sight, sightline, windows = require "bay.bag", require "bay.sight", require "bay.sightline", require "bay.windows"
local distance = require "bay.distance"

local finds = {}

-- ---- pictures ----

local shown = {}                                        -- the place of each picture; "isDrawn" says whether the picture is drawn now
local seenWithin <const> = 150                          -- metres from the camera: there is room for no more than 80 pictures at a time
-- A picture can hide her from the camera only if it stands
local metresUp <const> = 0.5                            -- higher than this above her feet,
local hidesWithin <const> = 12                          -- and within so many metres of the camera

function finds.show(key, x, y, z, wide, up)
    local thing, object = bag.thing(key), SceneObject(key)
    object.transform.position = { x, y, z }
    if up then object.transform.forward = up end
    local picture = object:add(DropObjRender)
    local r, g, b = thing.colour:match "#(%x%x)(%x%x)(%x%x)"                   -- from 00 to FF
    picture:Build(thing.picture, Colour(tonumber(r, 16) / 255, tonumber(g, 16) / 255, tonumber(b, 16) / 255), Vector3(wide, wide, wide))
    local isDrawn = RD_Utils.RegisterExtraRender(picture)       -- false while there is no room for one more
    shown[picture] = { x = x, y = y, z = z, isDrawn = isDrawn }
    return picture
end

function finds.hide(picture)
    RD_Utils.UnRegisterExtraRender(picture)
    shown[picture] = nil
    picture.sceneObject:destroy()
end

-- Draws no picture that hides her from the camera, as one on a table may, nor those that are far off: else there would be no room for what lies here.
local function choosePictures()
    local lens = Camera.main.transform.position
    for picture, place in pairs(shown) do
        local squared = (place.x - lens.x) ^ 2 + (place.z - lens.z) ^ 2         -- how far it is, in metres squared
        local canHideHer = place.y - hero.y > metresUp and squared < hidesWithin ^ 2
        local isWanted = squared <= seenWithin ^ 2 and not (canHideHer and sightline.hidesShown(place, lens))
        if isWanted and not place.isDrawn then place.isDrawn = RD_Utils.RegisterExtraRender(picture)
        elseif place.isDrawn and not isWanted then place.isDrawn = not RD_Utils.UnRegisterExtraRender(picture) end
    end
end

-- ---- in her hand ----

local painted <const> = Asset.load("materials/painted", Material)
local palm <const> = { 0, 0, 0.025 }                    -- where a thing lies in her hand, in metres
local leans <const> = { Flower = 24 }                   -- degrees, where others are held upright
local held                                              -- what she holds up
local secondsLeft                                       -- until she lets it go
local hasStopped                                        -- whether she has come to a stand with it: she may have come running

-- Makes a solid thing; its first material has the colour of that thing.
function finds.build(key, parent)
    local thing, object = bag.thing(key), SceneObject(key, parent)
    local renderer = object:add(MeshRenderer)
    renderer.mesh, renderer.materials = Asset.load("people/found/" .. thing.key:match("^%a+"):lower(), Mesh), { painted, painted }
    renderer:ownMaterial(0):setColour("_Color", thing.colour)
    return object
end

function finds.hold(key, seconds)
    if held and held:alive() then held:destroy() end
    local grip = hero.figure:grip()
    held = finds.build(key, grip or hero.transform)
    secondsLeft, hasStopped = seconds, false
    held.transform.localPosition = grip and palm or { 0, 1.9, 0 }               -- over her head, as long as she has no hand yet
end

-- Keeps what she holds up upright, however she moves her hand, and takes it away after its time or when she walks on.
local function carry(delta)
    if not held:alive() then                            -- another skin has taken it along, with her hand
        held = nil
        return
    end
    hasStopped = hasStopped or hero.speed <= 0.5
    secondsLeft = secondsLeft - delta
    held.transform.eulerAngles = { 0, hero.face, leans[held.name:match "^%a+"] or 0 }
    local walksOn = hasStopped and hero.speed > 0.5
    if secondsLeft > 0 and not walksOn and not coast.isAway() then return end
    held:destroy()
    held = nil
end

-- ---- what lies about ----

local heaps = {}                                        -- rows of "people/finds": what is still to be laid round a place
local lying = {}                                        -- all that lies about now: with a "body" if it is upright, else with a "picture"
local usualSize <const> = 0.34                          -- metres
local sizes <const> = { Feather = 0.25 }                -- metres: what would be too large in the usual size
local upright <const> = { Mushroom = true, Pearl = true }                 -- others lie flat
local solid <const> = UT_Layer.MASK_DEFAULT | UT_Layer.MASK_GROUND | UT_Layer.MASK_SCENEOBJECT

-- Which way a picture looks that lies flat on the ground: as the ground does, but over a gap between planks straight up.
local function upFrom(x, y, z)
    local hit = Physics.hit(Ray(Vector3(x, y + 0.3, z), Vector3(0, -1, 0)), 0.6, solid)
    return hit and hit.normal.y > 0.7 and hit.normal or Vector3(0, 1, 0)
end

-- Lays a thing on the ground, if there is ground between two heights. Returns whether there is.
local function lay(key, x, z, low, high)
    local y = ground.below(x, high + 1, z, high - low + 1)
    if not y or y < low then return false end
    local kind = key:match "^%a+"                       -- without its colour
    local wide = sizes[kind] or usualSize
    local find = { name = key, x = x, y = y, z = z }
    if upright[kind] then
        find.body = finds.build(key)
        local anyTurn = x * 90                          -- the same each evening
        find.body.transform.position, find.body.transform.eulerAngles = { x, y, z }, { 0, anyTurn, 0 }
    else
        find.picture = finds.show(key, x, y, z, wide, upFrom(x, y, z))
    end
    lying[#lying + 1] = find
    sight.addPlace(find, find, wide, wide)
    return true
end

-- A heap lies in a spiral round its place:
local nearestToPlace <const> = 6                        -- metres from the place to the first thing
local radiansToNext <const> = 2.4                       -- round the place, from one thing to the next
local partToNext <const> = 0.04                         -- of the way to the heap's edge: so much farther from the place lies the next thing
local mostRounds <const> = 20                           -- after so many rounds the rest of a heap is given up

-- One round: lays things along the spiral, wherever one can stand. Where such ground is rare or not there yet, later rounds lay the rest.
-- Returns whether the heap is finished.
local function layOut(heap)
    local stop = coast.stops[heap.place]
    local away = nearestToPlace + heap.round % 3 * 0.6  -- metres from the place; the next rounds try other spots
    heap.round = heap.round + 1
    while heap.count > 0 and away < heap.far do
        local x, z = stop.x + math.sin(heap.angle) * away, stop.z + math.cos(heap.angle) * away
        local isLaid = TqSpace.IsWalkable(x, z) and lay(heap.thing, x, z, heap.low, heap.high)
        if isLaid then heap.count = heap.count - 1 end
        heap.angle = heap.angle + radiansToNext
        away = away + heap.far * partToNext
    end
    if heap.round == mostRounds and heap.count > 0 then
        local says = "people/finds.txt:%d: round \"%s\" there is no room for %d of these"
        Log.warning(says:format(heap.line, heap.place, heap.count))
    end
    return heap.count == 0 or heap.round == mostRounds
end

local lowestInTown <const> = 0.2                        -- metres over the sea, for what has a place of its own
local highestInTown <const> = 9

local function read()
    for _, row in ipairs(Asset.rows "people/finds") do
        if not row.place then
            lay(row.thing, row.x, row.z, lowestInTown, highestInTown)
        elseif coast.stops[row.place] then
            row.round = 0
            row.angle = #row.thing * 1.7 + row.count    -- where the spiral begins: elsewhere for each heap, but the same each evening
            heaps[#heaps + 1] = row
        else
            Log.error(("people/finds.txt:%d: nobody travels to \"%s\""):format(row.line, row.place))
        end
    end
end

local function clear(find)
    sight.removePlace(find)
    if find.body then find.body:destroy() else finds.hide(find.picture) end
end

-- A new evening: all of it lies there once more.
function finds.anew()
    for _, find in ipairs(lying) do clear(find) end
    heaps, lying = {}, {}
    read()
end

function finds.init()
    RD_Utils.Init()
    read()
end

-- ---- each frame ----

local laidOutWithin <const> = 70                        -- metres
local untilRound = 0                                    -- seconds until the next round of all heaps near her

-- Lays out the heaps near her: out on the coast there is ground only where she is.
local function layOutHere(delta)
    untilRound = untilRound - delta
    if untilRound > 0 or coast.isAway() then return end
    untilRound = 1
    for number = #heaps, 1, -1 do
        local heap = heaps[number]
        local isHere = distance.isWithin(coast.stops[heap.place], hero, laidOutWithin)
        local isFinished = isHere and layOut(heap)
        if isFinished then table.remove(heaps, number) end
    end
end

local reach <const> = 0.7                               -- metres

-- Whatever she walks over. What she has no room for stays, until she comes by again.
local function pickUp()
    for number = #lying, 1, -1 do
        local find = lying[number]
        local isHere = distance.isWithin(find, hero, reach) and math.abs(find.y - hero.y) < 1
        if isHere and not find.wasHere and bag.take(find.name) then
            clear(find)
            table.remove(lying, number)
            sounds.click()
        end
        find.wasHere = isHere
    end
end

local framesBetweenLooks <const> = 4                    -- in so many it is found out once whether she walks over something
local frame = 0

function finds.update(delta)
    layOutHere(delta)
    if held then carry(delta) end
    frame = frame + 1
    if frame % framesBetweenLooks ~= 0 then return end
    choosePictures()
    if not windows.hidesSigns() then pickUp() end          -- on the title she hasn't come ashore yet
end

return finds
