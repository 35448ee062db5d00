-- The camera: drifts before the town while the title is shown, then follows the figure. What comes between them fades. Whose figure stands
-- too far off to be in that picture sees it from behind from the beginning.
local hero = require "bay.hero"

local eye = { yaw = -6, pitch = 12, away = 5.2, aside = 0 }        -- aside: metres that it looks past her shoulder
local camera, share = nil, 0                            -- 0 shows the town, 1 the figure
local home, x, y, z
local shownAway, shownAside, hasBegun = 5.2, 0, false

function eye.init()
    camera = Camera.main.transform
    local p, a = camera.position, camera.eulerAngles
    home = { x = p.x, y = p.y, z = p.z, pitch = a.x, yaw = a.y }
    x, y, z = hero.x, hero.y + 1.5, hero.z
end

function eye.turn(right, up, wheel)
    eye.yaw = eye.yaw + right
    eye.pitch = math.max(-15, math.min(70, eye.pitch - up))
    eye.away = math.max(2.4, math.min(11, eye.away * 0.88 ^ wheel))
end

-- How far from a point it can be: before the ground, and behind a house or before it, but not in it.
local function room(from, way)
    local hit = Physics.hit(Ray(from, way), eye.away + 0.3, UT_Layer.MASK_GROUND)
    local free = hit and hit.distance - 0.3 or eye.away
    local house = Physics.hit(Ray(from, way), free + 0.3, UT_Layer.MASK_SCENEOBJECT)
    if house then
        local behind = Ray(from + way * free, way * -1)
        if not Physics.hit(behind, free, UT_Layer.MASK_SCENEOBJECT) then free = house.distance - 0.3 end
    end
    return math.max(0.6, free)
end

local function mix(a, b, t) return a + (b - a) * t end

function eye.update(delta, time, follows)
    follows = follows or (hero.x - 2) ^ 2 + (hero.z + 9) ^ 2 > 10 ^ 2
    if not hasBegun then
        hasBegun = true
        if follows then share, eye.yaw, x, y, z = 1, hero.face, hero.x, hero.y + 1.45, hero.z end
    end
    share = math.max(0, math.min(1, share + (follows and delta or -delta) / 1.6))
    local t = share * share * (3 - 2 * share)

    local lag = 1 - math.exp(-delta * 9)
    x, y, z = x + (hero.x - x) * lag, y + (hero.y + 1.45 - y) * math.min(1, lag * 0.7), z + (hero.z - z) * lag
    local yaw, pitch = math.rad(eye.yaw), math.rad(eye.pitch)
    local bx, by, bz = -math.sin(yaw) * math.cos(pitch), math.sin(pitch), -math.cos(yaw) * math.cos(pitch)
    shownAside = shownAside + (eye.aside - shownAside) * math.min(1, delta * 8)
    local x, z = x + shownAside * math.cos(yaw), z - shownAside * math.sin(yaw)
    local free = room(Vector3(x, y, z), Vector3(bx, by, bz))
    shownAway = free < shownAway and free or shownAway + (free - shownAway) * math.min(1, delta * 4)     -- in at once, out slowly

    local drift = math.sin(time * 0.1)
    camera.position = { mix(home.x + drift * 0.8, x + bx * shownAway, t), mix(home.y + 0.15 * math.sin(time * 0.17), y + by * shownAway, t), mix(home.z, z + bz * shownAway, t) }
    hero.show(t < 1 or shownAway > 1.1)                 -- at a wall it looks past her, not into her head
    camera.eulerAngles = { mix(home.pitch, eye.pitch, t), home.yaw + drift * 1.2 + ((eye.yaw - home.yaw - drift * 1.2 + 540) % 360 - 180) * t, 0 }
end

return eye
