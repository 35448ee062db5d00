-- Who sees whom: two thousand people walk about, and three of them carry lanterns. A server knows where everybody is, and tells who
-- comes into the sight of a lantern and who leaves it.
local Panel = require "showcase.panel"

local count <const>, wide <const>, deep <const> = 2000, 62, 40
local move <const>, random <const>, sqrt <const> = SetTransformPositionNOGC, math.random, math.sqrt
local unseen <const> = Colour(0.72, 0.74, 0.9)

local field = SightField()
local walkers, lanterns = {}, {}
local firstWalker, firstSight = Scene.findObject("Walker", true), Scene.findObject("Sight", true)

local function copy(first)
    local object = first:copy()
    object.active = true
    return object
end

local function paint(walker, colour) walker.values:setColour("_Color", colour) end

local function chooseWay(walker)
    walker.toX, walker.toZ = random(-wide, wide), random(-deep, deep)
    walker.transform.eulerAngles = { 0, math.deg(math.atan(walker.toX - walker.x, walker.toZ - walker.z)), 0 }
end

-- Trees stand around the fair.
local trees = { Scene.findObject("Cypress", true), Scene.findObject("Tree", true) }
for _ = 1, 90 do
    local angle, far = random() * 2 * math.pi, 1.02 + random() * 0.3
    local x, z = math.cos(angle) * wide * far * 1.1, math.sin(angle) * deep * far * 1.2
    if math.abs(x) > wide + 3 or math.abs(z) > deep + 3 then
        local tree, size = copy(trees[random(#trees)]).transform, 0.9 + random() * 0.7
        tree.position, tree.eulerAngles, tree.localScale = { x, 0, z }, { 0, random(360), 0 }, { size, size, size }
    end
end

for i = 1, count do
    local body = copy(firstWalker)
    local walker = {
        x = random() * 2 * wide - wide, z = random() * 2 * deep - deep, speed = 1 + random(), by = {},
        transform = body.transform, values = body:get(MeshRenderer).values,
    }
    walkers[field:Enter(walker.x, walker.z)] = walker
    paint(walker, unseen)
    chooseWay(walker)
end

-- Whoever is in several sights has the colour of the last one that is left.
field.Seen:add(function(who, whom, sees)
    local lantern, walker = lanterns[who], walkers[whom]
    lantern.sees = lantern.sees + (sees and 1 or -1)
    walker.by[who] = sees or nil
    if lanterns[whom] then return end
    local by = sees and who or next(walker.by)
    paint(walker, by and lanterns[by].bright or unseen)
end)

local panel = Panel "Who sees whom"

local function setSight(lantern, metres)
    lantern.far = metres
    lantern.square.transform.localScale = { metres * 2, 1, metres * 2 }
    lantern.square:get(MeshRenderer).values:setFloat("_Size", metres * 2)
    field:Look(lantern.number, metres)
end

local function carry(number, name, colour, x, z, metres)
    local walker, square = walkers[number], copy(firstSight)
    local r, g, b = colour[1], colour[2], colour[3]
    local lantern = { number = number, name = name, sees = 0, square = square, bright = Colour(r * 1.7, g * 1.7, b * 1.7) }
    lanterns[number] = lantern
    walker.x, walker.z, walker.speed = x, z, 2
    walker.transform.localScale = { 2.2, 2.2, 2.2 }
    paint(walker, Colour(r, g, b))
    local light = Asset.load("people/lantern", ObjectTemplate):instantiate(walker.transform)
    light.transform.localPosition, light.transform.localScale = { 0.5, 2.7, 0.3 }, { 1, 1, 1 }
    light:get(MeshRenderer).values:setColour("_Glow", Colour(r ^ 3, g ^ 3, b ^ 3))         -- its heart is paler
    square:get(MeshRenderer).values:setColour("_Color", Colour(r, g, b))
    field:Move(number, x, z)
    lantern.line = panel:line(name, Colour(r, g, b))
    setSight(lantern, metres)
    panel:slider((metres - 4) / 26, function(value) setSight(lantern, 4 + value * 26) end)
end

carry(1, "Keeper", { 1, 0.7, 0.35 }, -19, 8, 10)
carry(2, "Fisher", { 0.15, 1, 0.94 }, 23, 8, 8)
carry(3, "Gardener", { 1, 0.45, 0.6 }, 2, -12, 11)

function Update(dt)
    for i = 1, count do
        local w = walkers[i]
        local dx, dz = w.toX - w.x, w.toZ - w.z
        local left = sqrt(dx * dx + dz * dz)
        if left < 1 then chooseWay(w) else
            local step = w.speed * dt / left
            w.x, w.z = w.x + dx * step, w.z + dz * step
            move(w.transform, w.x, 0, w.z)
            field:Move(i, w.x, w.z)
        end
    end
    for number, lantern in pairs(lanterns) do
        move(lantern.square.transform, walkers[number].x, 0.05 + number * 0.01, walkers[number].z)
        panel:set(lantern.line, ("%d m, sees %d"):format(lantern.far, lantern.sees))
    end
end

function Close() field:Close() end
