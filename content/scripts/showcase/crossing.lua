-- A large map that is never there as a whole: blocks of it come round who walks, and go again behind. The way is found from waypoint to waypoint while
-- she is on it. A plan leaves bright what is there at the moment.
local Panel = require "showcase.panel"

local map <const>, tile <const>, west <const>, south <const>, wide <const>, deep <const> = "coastdata.bytes", 16, -640, -376, 115, 62
local places <const> = { { 91, 311 }, { 2, -9 }, { -418, 18 } }
local pace <const> = 70                                 -- metres a second: it is far
local panel = Panel("Across the coast", "blocks that are there", "of the way found", "metres walked")
local finder = PF_AStar.Instance

-- ---- the plan: for it alone the whole map is there once ----

finder:TryInitMap(map)
local heights = {}
for i = 0, wide * deep - 1 do
    local x, z = west + (i % wide) * tile + tile // 2, south + i // wide * tile + tile // 2
    if finder:IsWalkableXZHeight(x, z, 0) then
        local isThere, y = finder:GetMeshYByXZ(x, z, 0)
        heights[i] = isThere and y or nil
    end
end
finder:ClearData()

-- A small sheet near the eye covers the same as a large one at a height of the land, and no hill comes through. It is larger than the map.
local grid, here <const>, away <const> = SceneObject("Plan"):add(SceneGrid), Colour(0, 0, 0, 0), Colour(0.08, 0.1, 0.19, 0.55)
local near <const>, cell <const>, columns <const>, rows <const>, left <const>, front <const> = 0.3, 32, 90, 63, west - 512, south - 512
local unit <const> = 10000                              -- of the sheet itself: between its cells is a gap that shall be nothing
grid:SetParams(Vector3(0, 0, 0), columns, rows, unit)
grid.transform.localScale = { near * cell / unit, 1, near * cell / unit }

local function cover(eye, height)
    grid.transform.position = { eye.x + (left - eye.x) * near, eye.y + (height - eye.y) * near, eye.z + (front - eye.z) * near }
end

local function paint()
    for row = 0, rows - 1 do
        for column = 0, columns - 1 do
            grid:SetGridInfo(column, row, 0, finder:IsBlockLoaded(left + (column + 0.5) * cell, front + (row + 0.5) * cell) and here or away)
        end
    end
    grid:ComputeMesh(false)
    panel:set(1, finder.LoadedBlockCount)
end

-- ---- the way ----

finder:TryInitDynamicMap(map, false)
finder:TryInitMonsterMap(map)                           -- its waypoints
finder:SetMapBlockLoadParam(1, 16)

local walker = Asset.load("people/hero", ObjectTemplate):instantiate()
walker.transform.localScale = { 30, 30, 30 }
walker.transform:find("Spot").sceneObject.active = false
walker:get(Animator):play("Walk")
local line = SceneObject("Way"):add(LineRenderer)
line.material, line.startWidth, line.endWidth = Asset.load("showcase/way", Material), 3, 3

local function heightAt(x, z) return heights[(x - west) // tile + (z - south) // tile * wide | 0] or 0 end

local hereX, hereZ, goalNumber, walked = places[2][1] + 0.5, places[2][2] + 0.5, 0, 0
local way, at, isWhole = {}, 1, true

-- Woods and villages, far larger than they are: this is a map.
local function put(mesh, x, z, size, rise, ahead)
    if heightAt(x, z) <= 0 then return end
    local object = SceneObject("Landmark"):add(MeshRenderer)
    object.mesh, object.materials = Asset.load(mesh, Mesh), { Asset.load("materials/painted", Material), Asset.load("materials/lit-window", Material) }
    object.transform.position = { x, heightAt(x, z) + size * (rise or 0), z - size * (ahead or 0) }
    object.transform.localScale = { size, size, size }
end
put("coast/mill", 91, 322, 5)
put("coast/sails", 91, 322, 5, 11.2, 3.75)
for _, place in ipairs { { -440, 20 }, { -408, 26 }, { -12, 16 }, { 14, 16 }, { -6, 44 } } do put("town/house", place[1], place[2], 4) end
for _, wood in ipairs { { -300, 470, 180, 110, 34 }, { -200, 190, 60, 40, 12 }, { 20, 760, 250, 90, 24 }, { 560, 560, 80, 110, 14 } } do
    for i = 1, wood[5] do
        local spread, round = math.sqrt((i - 0.5) / wood[5]), i * 2.4
        local x, z = wood[1] + wood[3] * spread * math.cos(round), wood[2] + wood[4] * spread * math.sin(round)
        put(i % 3 == 0 and "coast/oak" or "coast/pine", x, z, 3.2 + i % 4 * 0.4)
    end
end

-- The points so far come with each part that is found, and once more at the end.
local function take(_, share, points)
    way, isWhole = {}, share == 1
    for i = 1, #points do way[i] = { points[i].x + 0.5, points[i].MeshY / 100, points[i].z + 0.5 } end
    line.pointCount = #way
    for i, point in ipairs(way) do                      -- drawn without the corners of the cells
        local before, after = way[math.max(1, i - 2)], way[math.min(#way, i + 2)]
        line:setPoint(i - 1, { (before[1] + point[1] + after[1]) / 3, point[2] + 8, (before[3] + point[3] + after[3]) / 3 })
    end
    panel:set(2, ("%.0f %%"):format(100 * share))
end

local function ask()
    goalNumber = goalNumber % #places + 1
    way, at, isWhole = {}, 1, false
    local goal = places[goalNumber]
    finder:FindPathAsync(Vector3(hereX, heightAt(hereX, hereZ), hereZ), Vector3(goal[1] + 0.5, heightAt(goal[1], goal[2]), goal[2] + 0.5), take)
end

local function walk(far)
    while far > 0 and way[at] do
        local dx, dz = way[at][1] - hereX, way[at][3] - hereZ
        local remaining = math.sqrt(dx * dx + dz * dz)
        local step = math.min(far, remaining)
        if remaining > 0 then
            hereX, hereZ = hereX + dx / remaining * step, hereZ + dz / remaining * step
            walker.transform.eulerAngles = { 0, math.deg(math.atan(dx, dz)), 0 }
        end
        walked, far = walked + step, far - step
        if step == remaining then at = at + 1 end
    end
    walker.transform.position = { hereX, heightAt(hereX, hereZ), hereZ }
end

local eye, above = Camera.main.transform, Camera.main.transform.position
local untilPaint, level = 0, 0
function Update(delta)
    finder:SetLocalPlayerPos(hereX, hereZ)              -- blocks come round her, and the next part of the way is found when she gets there
    finder:DoUpdate(delta)                              -- in the game this happens by itself
    if isWhole and not way[at] then ask() end
    walk(pace * delta)
    eye.position = { hereX + above.x, above.y, hereZ + above.z }
    level = level + (heightAt(hereX, hereZ) - level) * math.min(1, delta * 2)
    cover(eye.position, level)
    panel:set(3, ("%.0f"):format(walked))
    untilPaint = untilPaint - delta
    if untilPaint > 0 then return end
    untilPaint = 0.3
    paint()
end

function Close() finder:ClearData() end
