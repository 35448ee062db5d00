-- Skipping stones, the skill of everybody in the bay. A ring shows where the stone will land; a click, or letting go of the key that was
-- held, throws it; the right button or a way to go calls it off. The stone flies, and hops over the water.
local hero, eye, sounds, keys = require "bay.hero", require "bay.eye", require "bay.sounds", require "bay.keys"
local alive, plates, quality, distance = require "bay.alive", require "bay.plates", require "bay.quality", require "bay.distance"

local stones = { isAiming = false }
local speed <const> = 11                                -- metres a second
local gravity <const> = 9.8
local nearest <const> = 2.2                             -- metres: nothing is thrown to where she stands
local besideHer <const> = 0.7                           -- metres to the right of her at which the camera looks past her, to where the stone goes
local secondsBetweenLooks <const> = 0.02                -- at whether a stone that flies hits somebody
local solid <const> = UT_Layer.MASK_GROUND | UT_Layer.MASK_SCENEOBJECT
local none <const> = Vector3(0, 0, 0)
local line                                              -- from her hand to where the stone will land,
local mark, ring                                        -- and the ring round that place, with its transform
local water                                             -- a floor that only stones meet
local flying = {}                                       -- stones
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

-- Aims the stone so that it lands where the mouse points, or as near as she can throw; without a mouse it flies where the camera looks.
-- Gives the place where the stone begins, its direction (a metre long), and the degrees to which she turns.
local function aimThrow()
    local from, face = handPlace(), eye.yaw
    local yaw, up = math.rad(eye.yaw), math.rad(24 - eye.pitch)         -- of the direction; 24 degrees higher than the camera looks
    if keys.isPointing and not Cursor.locked and not Input.usesPad and not LC_OnHookHelper.IsMobile() then
        local hit = Physics.hit(Camera.main:screenRay(Input.mousePosition), 200, solid)
        if hit then
            local dx, dz, dy = hit.point.x - from.x, hit.point.z - from.z, hit.point.y - from.y
            local far = math.max(0.1, math.sqrt(dx * dx + dz * dz))
            yaw = math.atan(dx, dz)
            -- The flatter of the two throws that hit a place so far away and so much higher. Below 0 none does: then she throws as far as she can.
            local root = speed ^ 4 - gravity * (gravity * far * far + 2 * dy * speed * speed)
            up = root > 0 and math.atan((speed * speed - math.sqrt(root)) / (gravity * far)) or math.pi / 4
            face = math.deg(math.atan(hit.point.x - hero.x, hit.point.z - hero.z))
        end
    end
    local s, c = math.sin(yaw), math.cos(yaw)
    return from, Vector3(s * math.cos(up), math.sin(up), c * math.cos(up)), face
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

-- Ends the aim, with a throw if she lets the stone go and it flies far enough. The host calls this, too:
-- first come its numbers of a skill and of a unit.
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
        skill:SetState(1, 1, 0)
    end
    secondsOfAim = secondsOfAim + delta
    local walksOff = wantsToGo and secondsOfAim > 0.2
    local callsOff = keys.went "Back" or walksOff
    if callsOff or keys.ended "Throw" then
        stones.release(1, 0, not callsOff)
        return false
    end
    local from, way, yaw = aimThrow()
    line:SetParabola(from, way, speed, -gravity, 0)
    ring:SetCancelState(not isFarEnough())
    hero.turnTo(yaw)
    return true
end

-- Lets a stone fly for a moment. Off the water it hops while it is fast, off the ground and off people it bounces a little.
local function flyOn(stone, delta)
    local p, v = stone.place, stone.velocity
    local fall = Vector3(0, -gravity * delta, 0)
    local step = (v + fall * 0.5) * delta
    v = v + fall
    local hit = Physics.hit(Ray(p, step), step:length() + 0.03, solid)
    if hit and hit.point.y > 0 then
        -- The speed towards the ground ends, and a third of it leads away from the ground instead; then all gets slower.
        local into = v.x * hit.normal.x + v.y * hit.normal.y + v.z * hit.normal.z
        stone.place, stone.velocity = hit.point + hit.normal * 0.04, (v - hit.normal * (into * 1.35)) * 0.6
        return
    end
    p = p + step
    local struck = plates.at(p.x, p.y, p.z)
    if struck and struck ~= stone.struck then
        stone.struck = struck
        struck:bother()
        v = v * -0.3
    end
    if p.y < 0 and v.y < 0 and not stone.sinks then
        sounds.splash(stone.transform)
        alive.once("splash.prefab", p.x, 0, p.z)
        stone.sinks = v.x * v.x + v.z * v.z < 3 ^ 2     -- slower than 3 metres a second
        p = Vector3(p.x, 0, p.z)
        v = stone.sinks and Vector3(0, -0.4, 0) or Vector3(v.x * 0.78, -v.y * 0.55, v.z * 0.78)
    end
    stone.place, stone.velocity = p, v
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
        local steps = math.ceil(math.min(delta, 1) / secondsBetweenLooks)            -- in a long frame it would fly through somebody
        for _ = 1, steps do flyOn(stone, math.min(delta, 1) / steps) end
        stone.transform.position = stone.place
        if stone.age > 6 then
            stone.transform.sceneObject:destroy()
            table.remove(flying, i)
        end
    end
end

return stones
