-- Somebody walks round the miller's meadow and lets crates fall.
local flight, eye = Scene.findObject("World"):get(WorldFlight), Scene.findObject("Eye").transform
local walker = Asset.load("people/gardener", ObjectTemplate):instantiate()
local animator = walker:get(Animator)
local down <const>, speed <const>, every <const> = Vector3(0, -1, 0), 1.4, 4
local x, z, face, untilDrop = 120, 335.5, -50, 0
local crates = {}

local function axis(less, more) return (Input.isDown(more) and 1 or 0) - (Input.isDown(less) and 1 or 0) end

-- The height of the ground, as soon as it can be touched.
local function height(atX, atZ)
    local hit = Physics.hit(Ray(Vector3(atX, 300, atZ), down), 400, UT_Layer.MASK_GROUND)
    return hit and hit.point.y
end

-- Where the eye sees it, to the right of the walker. The first one lies there already.
local function drop(y)
    local crate, atX, atZ = Asset.load("showcase/loose-crate", ObjectTemplate):instantiate(), x - 1.8, z + 2.4
    crate.transform.position = { atX, (height(atX, atZ) or y) + (crates[1] and 5 or 0.1), atZ }
    crates[#crates + 1] = crate
    if #crates > 12 then table.remove(crates, 1):destroy() end
end

animator:play("Walk")

function Update(delta)
    flight.Place = { x, 0, z }
    local y = height(x, z)
    if not y then return end
    flight.Place = { x, y, z }
    local turn = axis(Key.left, Key.right)
    face = face + (turn ~= 0 and turn * 90 or 45) * delta
    x, z = x + math.sin(math.rad(face)) * speed * delta, z + math.cos(math.rad(face)) * speed * delta
    walker.transform.position, walker.transform.eulerAngles = { x, y, z }, { 0, face, 0 }
    untilDrop = untilDrop - delta
    if untilDrop < 0 or Input.wentDown(Key.space) then
        untilDrop = every
        drop(y)
    end
    local eyeX, eyeZ = x + 4.2, z + 0.75                -- the mill stands behind him
    eye.position = { eyeX, math.max(y + 2.1, (height(eyeX, eyeZ) or y) + 1.2), eyeZ }
end
