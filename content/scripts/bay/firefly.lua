-- A lantern fly that keeps the player company: it hovers over her shoulder, and now and then, when she stands still, flies out and round.
local hero, eye, names, ground = require "bay.hero", require "bay.eye", require "bay.names", require "bay.ground"

local firefly = {}
local shoulder <const>, rests <const> = { 0.5, 0.85, -0.15 }, 9           -- over it: seen from any side, it is in nobody's face
local other <const>, above <const> = { -0.5, 0.85, -0.15 }, { 0, 1.05, 0 }            -- where a wall is beside that one, or beside both
local behind <const> = { -0.55, 0.55, -0.8 }           -- where it is neither before what she holds up nor over what is said
local numbers = {}                                      -- what the driver reads
for i = 1, 17 do numbers[i] = 0 end
local shared, driver, object, glow, still
local isBehind = false
local at, frame, framesBetweenLooks <const> = shoulder, 0, 10   -- frames until it looks again for walls
local chest <const> = 1.1

local function tell(...)
    for i = 1, select("#", ...) do shared:SetDouble(i, (select(i, ...))) end
end

local function follow(place)
    hero.figure:whenReady(function(visual)
        tell(table.unpack(place))
        driver:SetFollowSource(visual, names.DBody)
    end)
end

local function isFree(place)
    local to = hero.transform:toWorld { place[1] * 1.3, chest + place[2], place[3] * 1.3 }
    return not ground.hides(Vector3(hero.x, hero.y + chest, hero.z), to)
end

local function findPerch()
    if isBehind then return behind end
    return isFree(shoulder) and shoulder or isFree(other) and other or above
end

function firefly.init()
    shared = LuaArrAccessAPI.CreateLuaShareAccess()
    lua_safe_pin_bind(numbers, shared)
    PendantFollowDriver.SetShareValue(shared)
    object = Asset.load("people/firefly", ObjectTemplate):instantiate()
    glow, still = object.transform:find("Glow"), 0
    local company = object.transform:find "Company"
    company:setParent(hero.transform)
    company.localPosition = { 0.5, 2, -0.6 }
    driver = PendantFollowDriver.Acquire()
    tell(1.5, 9, 6, 14)                                 -- speeds near and far, how far that is, how fast it gains speed
    driver:InitDriver()
    object.transform.position = hero.transform.position
    follow(at)
    hero.figure:whenReady(function() driver:Activate(object.transform) end)
end

-- Out ahead of her, round a bend and back.
function firefly.perform()
    local from, face = object.transform.position, math.rad(hero.face + 25)
    tell(from.x, from.y, from.z, from.x + 2.6 * math.sin(face), from.y + 0.5, from.z + 2.6 * math.cos(face), 0.4, math.pi / 2, 2.2, 0.9, 1.1, 0, 0, 0, 0, 3, 0)
    driver:StartPerform()
end

function firefly.update(delta)
    glow.localPosition = { 0, 0.06 * math.sin(Time.game * 2.3), 0 }
    frame = frame + 1
    if isBehind ~= eye.isListening or frame % framesBetweenLooks == 0 then
        isBehind = eye.isListening
        local best = findPerch()
        if best ~= at then
            at = best
            follow(at)
        end
    end
    still = hero.speed < 0.1 and not isBehind and still + delta or 0
    if still > rests then
        still = 0
        firefly.perform()
    end
end

function firefly.close()
    if driver then driver:Release() end
    PendantFollowDriver.SetShareValue(nil)
end

return firefly
