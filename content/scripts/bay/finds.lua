-- What lies about in the bay, and is there again each evening: whoever walks over it picks it up. "people/finds.txt" says what, and where.
--     local picture = finds.show("Cup#A8C8F0", x, y, z, 0.5)            anything out of ui/things.txt, standing on the ground,
--                                                                       or lying on it, with the way that this looks up
--     finds.hide(picture)
--     finds.build("Cup#A8C8F0", node)   what somebody misses is solid, out of "people/found"
--     finds.hold("Cup#A8C8F0", 2)       she holds it up for so many seconds
local hero, ground, sounds, coast = require "bay.hero", require "bay.ground", require "bay.sounds", require "bay.coast"
local bag, sight, figure, windows = require "bay.bag", require "bay.sight", require "bay.figure", require "bay.windows"

local finds = {}
local heaps, lying = {}, {}                             -- what is to lie round a place, and what does
local reach <const>, size <const>, apart <const> = 0.7, 0.34, 2.4            -- metres
local slight <const> = { Feather = 0.25 }               -- what would be too large so
local upright <const> = { Mushroom = true, Pearl = true }                 -- others lie flat
local solid <const> = UT_Layer.MASK_DEFAULT | UT_Layer.MASK_GROUND | UT_Layer.MASK_SCENEOBJECT
local shown, stands <const>, seen <const> = {}, 0.5, 12              -- pictures and their places; metres from which one may hide her: over the ground, and away
local small <const> = 150                               -- metres from which nobody sees it any more: no more than 80 are drawn at a time
local near <const>, rounds <const> = 70, 20             -- metres from where a place is laid out; how often it is gone round at most
local wait, framesBetweenLooks <const>, frame = 0, 4, 0 -- in so many frames it is found out once whether she walks over something

function finds.show(key, x, y, z, wide, up)
    local thing, object = bag.thing(key), SceneObject(key)
    object.transform.position = { x, y, z }
    if up then object.transform.forward = up end
    local picture = object:add(DropObjRender)
    local r, g, b = thing.colour:match "#(%x%x)(%x%x)(%x%x)"
    picture:Build(thing.picture, Colour(tonumber(r, 16) / 255, tonumber(g, 16) / 255, tonumber(b, 16) / 255), Vector3(wide, wide, wide))
    shown[picture] = { x = x, y = y, z = z, isAway = not RD_Utils.RegisterExtraRender(picture) }
    return picture
end

function finds.hide(picture)
    RD_Utils.UnRegisterExtraRender(picture)
    shown[picture] = nil
    picture.sceneObject:destroy()
end

local leans <const> = { Flower = 24 }                   -- degrees that it does in her hand, where others are held upright
local held, left, isStill                               -- what is in her hand, for how long, and whether she has come to a stand with it
local painted <const>, palm <const> = Asset.load("materials/painted", Material), { 0, 0, 0.025 }

-- Its first part has the colour of the thing.
function finds.build(key, parent)
    local thing, object = bag.thing(key), SceneObject(key, parent)
    local renderer = object:add(MeshRenderer)
    renderer.mesh, renderer.materials = Asset.load("people/found/" .. thing.key:match "^%a+":lower(), Mesh), { painted, painted }
    renderer:ownMaterial(0):setColour("_Color", thing.colour)
    return object
end

function finds.hold(key, seconds)
    if held then held:destroy() end
    local grip = hero.figure:grip()
    held, left, isStill = finds.build(key, grip or hero.transform), seconds, false
    held.transform.localPosition = grip and palm or { 0, 1.9, 0 }
end

-- Upright, however she moves her hand.
local function carry(delta)
    isStill = isStill or hero.speed <= 0.5
    left = (isStill and hero.speed > 0.5 or coast.isAway()) and 0 or left - delta
    held.transform.eulerAngles = { 0, hero.face, leans[held.name:match "^%a+"] or 0 }
    if left > 0 then return end
    held:destroy()
    held = nil
end

-- Which way what lies flat there looks: as the ground does, and across a gap between planks straight up.
local function slope(x, y, z)
    local hit = Physics.hit(Ray(Vector3(x, y + 0.3, z), Vector3(0, -1, 0)), 0.6, solid)
    return hit and hit.normal.y > 0.7 and hit.normal or Vector3(0, 1, 0)
end

local function lay(key, x, z, low, high)
    local y = ground.below(x, high + 1, z, high - low + 1)
    if not y or y < low then return false end
    local wide = slight[key] or size
    local find = { name = key, x = x, y = y, z = z }
    if upright[key:match "^%a+"] then
        find.body = finds.build(key)
        find.body.transform.position, find.body.transform.eulerAngles = { x, y, z }, { 0, x * 90, 0 }
    else find.picture = finds.show(key, x, y, z, wide, slope(x, y, z)) end
    lying[#lying + 1] = find
    sight.addPlace(find, find, wide, wide)
    return true
end

-- Once round the place, farther out with each one, wherever one can stand. Where that is rare, or the ground isn't there yet, others follow. True when all lie.
local function layOut(heap)
    local stop, far = coast.stops[heap.place], 6 + heap.round % 3 * 0.6
    heap.round = heap.round + 1
    while heap.count > 0 and far < heap.far do
        local x, z = stop[1] + math.sin(heap.angle) * far, stop[2] + math.cos(heap.angle) * far
        if TqSpace.IsWalkable(x, z) and lay(heap.thing, x, z, heap.low, heap.high) then heap.count = heap.count - 1 end
        heap.angle, far = heap.angle + 2.4, far + apart * heap.far / 60
    end
    if heap.round == rounds and heap.count > 0 then
        local says = "people/finds.txt:%d: round \"%s\" there is no room for %d of these"
        Log.warning(says:format(heap.line, heap.place, heap.count))
    end
    return heap.count == 0 or heap.round == rounds
end

local function read()
    for _, row in ipairs(Asset.rows "people/finds") do
        if not row.place then lay(row.thing, row.x, row.z, 0.2, 9)
        elseif coast.stops[row.place] then
            row.angle, row.round = #row.thing * 1.7 + row.count, 0
            heaps[#heaps + 1] = row
        else Log.error(("people/finds.txt:%d: nobody travels to \"%s\""):format(row.line, row.place)) end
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

-- Out on the coast there is ground only where she is.
local function arrive(delta)
    wait = wait - delta
    if wait > 0 or coast.isAway() then return end
    wait = 1
    for i = #heaps, 1, -1 do
        local stop = coast.stops[heaps[i].place]
        if (stop[1] - hero.x) ^ 2 + (stop[2] - hero.z) ^ 2 < near * near and layOut(heaps[i]) then table.remove(heaps, i) end
    end
end

-- What stands on a table gives way when the camera would see her through it, and what lies at other places to what lies here.
local function giveWay()
    local eye = Camera.main.transform.position
    for picture, place in pairs(shown) do
        local far = (place.x - eye.x) ^ 2 + (place.z - eye.z) ^ 2
        local isAway = far > small * small or place.y - hero.y > stands and far < seen * seen and figure.isBefore(place, eye)
        if isAway and not place.isAway then place.isAway = RD_Utils.UnRegisterExtraRender(picture)
        elseif place.isAway and not isAway then place.isAway = not RD_Utils.RegisterExtraRender(picture) end
    end
end

function finds.update(delta)
    arrive(delta)
    if held then carry(delta) end
    frame = frame + 1
    if frame % framesBetweenLooks ~= 0 then return end
    giveWay()
    if windows.isWhole() then return end                -- she hasn't come ashore yet
    for i = #lying, 1, -1 do
        local find = lying[i]
        local dx, dz = find.x - hero.x, find.z - hero.z
        if dx * dx + dz * dz < reach * reach and math.abs(find.y - hero.y) < 1 then
            clear(find)
            table.remove(lying, i)
            sounds.click()
            bag.take(find.name)
        end
    end
end

return finds
