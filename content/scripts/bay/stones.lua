-- Skipping stones, the skill of everybody in the bay. A ring shows where the stone will land; a click, or letting go of the key that was
-- held, throws it; the right button or a way to go calls it off. The stone flies, and hops over the water.
local hero, eye, sounds, keys = require "bay.hero", require "bay.eye", require "bay.sounds", require "bay.keys"
local alive, plates, quality, distance = require "bay.alive", require "bay.plates", require "bay.quality", require "bay.distance"

local stones = { isAiming = false }
local speed <const> = 11                                -- metres a second
local gravity <const> = 9.8                             -- metres a second, in each second
local degreesUp <const> = 24                            -- that a stone flies higher than the camera looks
local nearest <const> = 2.2                             -- metres: nothing is thrown to where she stands
local besideHer <const> = 0.7                           -- metres to the right of her at which the camera looks past her, to where the stone goes
local slowestHop <const> = 3                            -- metres a second over the water: a slower stone sinks
local secondsBetweenLooks <const> = 0.02                -- at whether a stone that flies hits somebody
local solid <const> = UT_Layer.MASK_GROUND | UT_Layer.MASK_SCENEOBJECT
local none <const> = Vector3(0, 0, 0)
local line                                              -- from her hand to where the stone will land,
local ring                                              -- round that place,
local mark                                              -- and the transform of the ring
local water                                             -- a floor on the sea, for the ray of the mouse and the end of the line: there only while she aims
local flying = {}                                       -- stones: the "transform", "place" and "velocity" of each, and the seconds of its "age"
local inHand                                            -- the stone before it flies
local secondsOfAim = 0
local secondsOfSwing = 0                                -- that are left in which her arm throws
local secondsWatched <const> = 2.5                      -- that the view stays past her shoulder: her back would hide how it flies
local untilBack = 0                                     -- seconds that are left of "secondsWatched"

function stones.init()
    line = SceneObject("Throw"):add(LC_Parabola)
    line.lineRenderer = line.sceneObject:add(LineRenderer)
    line.lineRenderer.material = Asset.load("materials/throw", Material)
    line.lineRenderer.startWidth, line.lineRenderer.endWidth = 0.05, 0.11
    line.segmentsPerMeter = 3
    LC_Parabola.MinHorizontalDist = 1
    water = SceneObject("Water to throw at")            -- nobody walks while it is there
    water.layer = UT_Layer.ID_GROUND
    water.transform.position = { 0, -0.5, 0 }
    water:add(BoxCollider).size = { 4000, 1, 4000 }     -- as far as the coast goes
    water.active = false
    local object = Asset.load("town/aim", ObjectTemplate):instantiate()
    mark, ring = object.transform, object:getBelow(SkillIndicatorCom)
    ring:Hide()
    SkillInputManager.Instance:AddOnSkillReleaseListener(function(...) stones.release(...) end)
end

-- Where the stone leaves her hand. A figure that isn't there yet has none: then it is a place at her shoulder.
local function handPlace()
    local grip = hero.figure:grip()
    return grip and grip.position or Vector3(hero.x, hero.y + 1.4, hero.z)
end

-- How steeply a stone has to fly, in radians, to hit something so many metres away and so many higher. Two throws do that, and this is the flatter
-- one; where none does, she throws as far as she can.
local function steepness(far, higher)
    local underRoot = speed ^ 4 - gravity * (gravity * far * far + 2 * higher * speed * speed)
    if underRoot <= 0 then return math.pi / 4 end
    return math.atan((speed * speed - math.sqrt(underRoot)) / (gravity * far))
end

-- Where the mouse points, if the player uses one for that.
local function pointedPlace()
    if not keys.isPointing or Cursor.locked or Input.usesPad or LC_OnHookHelper.IsMobile() then return end
    local hit = Physics.hit(Camera.main:screenRay(Input.mousePosition), 200, solid)
    return hit and hit.point
end

-- Aims the stone so that it lands where the mouse points, or as near as she can throw; without a mouse it flies where the camera looks.
-- Draws the line to where it will land. Gives the place where the stone begins, its direction (a metre long), and the degrees to which she turns.
local function aimThrow()
    local from = handPlace()
    local face = eye.yaw
    local yaw, up = math.rad(eye.yaw), math.rad(degreesUp - eye.pitch)
    local place = pointedPlace()
    if place then
        local dx, dz = place.x - from.x, place.z - from.z
        yaw = math.atan(dx, dz)
        up = steepness(math.max(0.1, math.sqrt(dx * dx + dz * dz)), place.y - from.y)
        face = math.deg(math.atan(place.x - hero.x, place.z - hero.z))
    end
    local way = Vector3(math.sin(yaw) * math.cos(up), math.sin(up), math.cos(yaw) * math.cos(up))
    line:SetParabola(from, way, speed, -gravity, 0)
    return from, way, face
end

local function beginAim()
    stones.isAiming = true
    untilBack = 0
    eye.lookPast(besideHer)
    hero.pose "Aim"
    inHand = Asset.load("town/stone", ObjectTemplate):instantiate(hero.figure:grip() or hero.transform)
    inHand:get(TrailRenderer).enabled = false
    inHand.transform.localScale = { 0.12, 0.06, 0.12 }  -- it looks larger so close to her
    water.active = true
    line.m_kRangeGfxTrans = mark
    ring:Init(mark, none, 0, Vector3(0.7, 1, 0.7), 1, 0, SkillIndicatorCom.GfxRole.Bg, false, none)
    quality.lay(ring)
end

-- Way: the direction, a metre long.
local function throwStone(from, way)
    local stone = Asset.load("town/stone", ObjectTemplate):instantiate().transform
    flying[#flying + 1] = { transform = stone, place = from, velocity = way * speed, age = 0 }
    secondsOfSwing = 0.45
    untilBack = secondsWatched
    eye.lookPast(besideHer)
    hero.pose "Throw"
end

-- Ends the aim without a throw.
function stones.drop()
    if not stones.isAiming then return end
    stones.isAiming = false
    eye.lookPast(0)
    hero.pose(nil)
    if inHand:alive() then inHand:destroy() end         -- other clothes may have taken it along
    line:OnRelease()
    ring:Reset()
    ring:Hide()
    water.active = false
    if SkillInputManager.Instance:GetState() ~= 0 then SkillInputManager.Instance:SetState(0, -1, -1) end
end

local function isFarEnough() return not distance.isWithin(line.endPos, hero, nearest) end

-- Ends the aim: with a throw, if she lets the stone go and it would land far enough from her. The host calls this, too, and gives first its numbers of a
-- skill and of a unit.
function stones.release(_, _, isReleased)
    if not stones.isAiming then return end
    local from, way = aimThrow()
    local isFar = isFarEnough()
    stones.drop()
    if isReleased and isFar then throwStone(from, way) end
end

-- Begins, goes on with and ends an aim, as the keys say. Gives whether she aims: meanwhile she stands.
function stones.lead(delta, wantsToGo)
    local skill = SkillInputManager.Instance
    if not stones.isAiming then
        if not keys.went "Throw" then return false end
        beginAim()
        secondsOfAim = 0
        skill:SetState(1, 1, 0)                         -- she aims with skill 1: from now on the host calls "stones.release" at a click
    end
    secondsOfAim = secondsOfAim + delta
    local walksOff = wantsToGo and secondsOfAim > 0.2
    local callsOff = keys.went "Back" or walksOff
    if callsOff or keys.ended "Throw" then
        stones.release(1, 0, not callsOff)
        return false
    end
    local _, _, yaw = aimThrow()
    ring:SetCancelState(not isFarEnough())
    hero.turnTo(yaw)
    return true
end

-- Off the ground a stone bounces a little.
local function bounce(stone, velocity, hit)
    local normal = hit.normal
    local away = velocity.x * normal.x + velocity.y * normal.y + velocity.z * normal.z      -- how fast it leaves the ground: below 0, since it comes
    stone.place = hit.point + normal * 0.04
    stone.velocity = (velocity - normal * (away * 1.35)) * 0.6          -- it leaves with about a third of that speed, and gets slower altogether
end

-- Off the water a stone hops while it is fast; else it sinks. Gives its new velocity.
local function hop(stone, x, z, velocity)
    sounds.splash(stone.transform)
    alive.once("splash.prefab", x, 0, z)
    stone.sinks = velocity.x * velocity.x + velocity.z * velocity.z < slowestHop ^ 2
    if stone.sinks then return Vector3(0, -0.4, 0) end
    return Vector3(velocity.x * 0.78, -velocity.y * 0.55, velocity.z * 0.78)
end

-- Lets a stone fly for a moment.
local function flyOn(stone, delta)
    local place, velocity = stone.place, stone.velocity
    local fall = Vector3(0, -gravity * delta, 0)
    local step = (velocity + fall * 0.5) * delta
    velocity = velocity + fall
    local hit = Physics.hit(Ray(place, step), step:length() + 0.03, solid)
    if hit and hit.point.y > 0 then return bounce(stone, velocity, hit) end
    place = place + step
    local struck = plates.at(place.x, place.y, place.z)                 -- the plate of somebody whom it hits
    if struck and struck ~= stone.struck then
        stone.struck = struck
        struck:bother()
        velocity = velocity * -0.3
    end
    if place.y < 0 and velocity.y < 0 and not stone.sinks then
        velocity = hop(stone, place.x, place.z, velocity)
        place = Vector3(place.x, 0, place.z)
    end
    stone.place, stone.velocity = place, velocity
end

function stones.update(delta)
    if untilBack > 0 then
        untilBack = hero.speed > 0.5 and 0 or untilBack - delta
        if untilBack <= 0 and eye.aside == besideHer then eye.lookPast(0) end
    end
    secondsOfSwing = secondsOfSwing - delta
    if secondsOfSwing <= 0 and hero.act == "Throw" then hero.pose(nil) end
    for i = #flying, 1, -1 do
        local stone = flying[i]
        stone.age = stone.age + delta
        local seconds = math.min(delta, 1)
        local steps = math.ceil(seconds / secondsBetweenLooks)          -- in a long frame it would fly through somebody
        for _ = 1, steps do flyOn(stone, seconds / steps) end
        stone.transform.position = stone.place
        if stone.age > 6 then
            stone.transform.sceneObject:destroy()
            table.remove(flying, i)
        end
    end
end

return stones
