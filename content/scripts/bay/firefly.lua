-- A lantern fly that keeps the player company: it hovers over her shoulder, and now and then, when she stands still, flies out and round.
local hero, eye, names, ground = require "bay.hero", require "bay.eye", require "bay.names", require "bay.ground"

local firefly = {}
-- Where it hovers, seen from her shoulder:
local shoulder <const> = { 0.5, 0.85, -0.15 }           -- over it; from any side it is in nobody's face
local otherShoulder <const> = { -0.5, 0.85, -0.15 }     -- where a wall is beside the first shoulder
local above <const> = { 0, 1.05, 0 }                    -- where walls are beside both shoulders
local behind <const> = { -0.55, 0.55, -0.8 }            -- in a talk: neither before what she holds up nor over what is said
local perch = shoulder                                  -- where it is now
local isBehind = false
local chest <const> = 1.1                               -- metres over the ground

local object, glow                                      -- the fly, and what glows of it and bobs up and down
local driver                                            -- moves it
local shared                                            -- through this the driver reads "numbers"
local numbers = {}                                      -- as many as the driver ever reads at once
for number = 1, 17 do numbers[number] = 0 end

local secondsOfRest <const> = 9                         -- when she stands still for so long, it flies out
local secondsStill = 0                                  -- that she has stood still
local framesBetweenLooks <const> = 10                   -- for walls beside her
local frame = 0

-- What the driver reads in its next call; each call takes other numbers.
local function tell(...)
    for i = 1, select("#", ...) do shared:SetDouble(i, (select(i, ...))) end
end

-- From now on it hovers at its perch beside this body of hers.
local function follow(visual)
    tell(table.unpack(perch))
    driver:SetFollowSource(visual, names.DBody)
end

-- Whether no wall stands between her and a place seen from her shoulder, nor right behind that place.
local function isFree(place)
    local to = hero.transform:toWorld { place[1] * 1.3, chest + place[2], place[3] * 1.3 }
    return not ground.hides(Vector3(hero.x, hero.y + chest, hero.z), to)
end

-- The place where it should hover now.
local function findPerch()
    if isBehind then return behind end
    if isFree(shoulder) then return shoulder end
    return isFree(otherShoulder) and otherShoulder or above
end

function firefly.init()
    shared = LuaArrAccessAPI.CreateLuaShareAccess()
    lua_safe_pin_bind(numbers, shared)
    PendantFollowDriver.SetShareValue(shared)
    object = Asset.load("people/firefly", ObjectTemplate):instantiate()
    glow = object.transform:find("Glow")
    local company = object.transform:find "Company"     -- a light that shines on her, and stays with her when it flies out
    company:setParent(hero.transform)
    company.localPosition = { 0.5, 2, -0.6 }
    driver = PendantFollowDriver.Acquire()
    tell(
        1.5, 9,                                         -- how fast it is near the place where it hovers, and far from there,
        6,                                              -- metres from there that are far,
        14                                              -- and how fast it gains speed
    )
    driver:InitDriver()
    object.transform.position = hero.transform.position
    hero.figure:whenReady(function(visual)              -- again for each new body
        follow(visual)
        driver:Activate(object.transform)
    end)
end

-- It flies out ahead of her, round a bend and back.
function firefly.perform()
    local from, face = object.transform.position, math.rad(hero.face + 25)
    tell(
        from.x, from.y, from.z,                         -- where it starts
        from.x + 2.6 * math.sin(face), from.y + 0.5, from.z + 2.6 * math.cos(face),     -- where it flies to,
        0.4,                                            -- and so many metres farther
        math.pi / 2, 2.2,                               -- the angle of the bend, and how much of it is flown in a second, in radians
        0.9, 1.1,                                       -- seconds out and back
        0, 0, 0, 0,                                     -- only for another kind of flight
        3, 0                                            -- this kind, and that it follows her again afterwards
    )
    driver:StartPerform()
end

function firefly.update(delta)
    glow.localPosition = { 0, 0.06 * math.sin(Time.game * 2.3), 0 }
    frame = frame + 1
    if isBehind ~= eye.looksOn or frame % framesBetweenLooks == 0 then
        isBehind = eye.looksOn
        local best = findPerch()
        if best ~= perch then
            perch = best
            if hero.figure.isReady then follow(hero.figure.visual) end
        end
    end
    secondsStill = hero.speed < 0.1 and not isBehind and secondsStill + delta or 0
    if secondsStill > secondsOfRest then
        secondsStill = 0
        firefly.perform()
    end
end

function firefly.close()
    if driver then driver:Release() end
    PendantFollowDriver.SetShareValue(nil)
end

return firefly
