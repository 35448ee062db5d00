-- A small place as scripts know it: its cells in colours, and a way to wherever the mouse points. A finger of its own points until it moves. A ladder, a
-- drawbridge and a wall of air come and go, and change the ways at once.
local Panel = require "showcase.panel"

local panel = Panel("Ways", "metres", "points", "cells in reach", "skill")
local camera = Camera.main
local left <const>, low <const>, wide <const>, deep <const>, radius <const> = -16, -11, 32, 23, 9
local spots <const> = { { 9, 3.5, 5 }, { 0, 3.5, 4.5 }, { 0, 0, 9 }, { -8, 3.5, 5 }, { 12.5, 0, -9 }, { 0, 0, 4.5 }, { -13, 0, -8 } }
local time, still, spot, shown, isByHand = 0, math.huge, 0, nil, false
local goal = Vector3(0, 0, 0)

-- ---- what the walk space writes to ----

local function numbers(count, set)
    local all, shared = {}, LuaArrAccessAPI.CreateLuaShareAccess()
    for i = 1, count do all[i] = 0 end
    lua_safe_pin_bind(all, shared)
    set(shared)
    return all
end
local path = numbers(400, TqSpace.SetSharedPathDataAccess)
local cells = numbers(1 + 6 * wide * deep * 2, TqSpace.SetSharedGridDataAccess)
local reach = numbers((2 * radius + 1) ^ 2 // 1, TqSpace.SetSharedReachableAreaAccess)
if not TqSpace.IsInitialized then TqSpace.Initialize() end
TqSpace.InitMap("grounddata.bytes")
local finder = PF_AStar.Instance                        -- knows of skills and what they hit
finder:TryInitMap("grounddata.bytes")
local fan = numbers(600, function(array) finder:SetGridDataLuaHostArr(array) end)

-- ---- who walks ----

local walker = Asset.load("people/hero", ObjectTemplate):instantiate()
local animator, x, y, z, state = walker:get(Animator), 3.5, 0, -9, nil
walker.transform:find("Spot").sceneObject.active = false

local function play(name)
    if state ~= name then animator:play(name, 0, 0.2) end
    state = name
end

-- ---- what comes and goes ----

local bridge, ladder = Scene.findObject("Drawbridge").transform, Scene.findObject("Ladder", true)
local things <const> = { { "Ladder" }, { "Drawbridge" }, { "Wall before the stairs" } }
local tilt = -6

local surfaces <const> = {
    { file = "mgd_siege_ladder.bytes", at = Vector3(8.56, 0, -10.4), turn = 12 }, { file = "mgd_drawbridge.bytes", at = Vector3(10, 3, -4.2), turn = 0 },
}

-- Skills hit those who stand there, too: the finder gets the same cells, at the same height.
local function cover(surface, isThere)
    if not isThere then
        if surface.cells then ModelAstarHelper.RemoveReplacer(surface.cells) end
        surface.cells = nil
        return
    end
    surface.cells = ModelAstarHelper.SyncToGridReplacer(nil, ModelAstarHelper.LoadDataFromFile(surface.file), surface.at, surface.turn, 1)
    surface.cells.m_bUseBaseHeight, surface.cells.m_fBaseHeight = true, surface.at.y * 1000
end

local function turn(number, isThere)
    local thing = things[number]
    thing.isThere = isThere
    thing.mark(isThere)
    if number == 1 then ladder.active = isThere end
    if number == 3 then
        if isThere then TqSpace.AddAirWall(3, 2) TqSpace.ShowAirWallEffect(3)
        else TqSpace.RemoveAirWall(3) TqSpace.HideAirWallEffect(3) end
    else
        local surface = surfaces[number]
        if isThere then TqSpace.AddDynamicMask(number, surface.at, surface.turn, surface.file) else TqSpace.RemoveDynamicMask(number) end
        cover(surface, isThere)
    end
    shown = nil
end

local stairs = {}
for cx = -11, -8 do stairs[#stairs + 1] = { x = cx + 0.5, y = 0, z = -5.5 } end
TqSpace.SyncAirWallPoints(3, stairs, true)
SceneAirWallEfffectController.Instance:SetDefaultMaterial("airwall.mat")
for number, thing in ipairs(things) do
    thing.mark = panel:link(thing[1], function()
        isByHand = true
        turn(number, not thing.isThere)
    end)
    turn(number, number == 2)                           -- the stairs are open at first, and the only way up
end

-- ---- a skill, from where she stands to the finger ----

local skills <const> = { "square", "circle", "strip", "fan", "none" }
local skill, isExplained = 5, false
panel:link("Another skill", function()
    skill, shown = skill % #skills + 1, nil
    if isExplained then return end
    isExplained = true
    panel:key("hit by the skill", "#E2604A")
    panel:key("shielded from it", "#E9E6DA")
end)

-- The cells that it covers, by number; true for those that it hits.
local function covered()
    local around, px, pz, gx, gz = {}, math.floor(x), math.floor(z), math.floor(goal.x), math.floor(goal.z)
    local layer = math.max(0, finder:GetHeightLayer(x, y, z))
    local function add(cx, cz) around[PF_AStar.GetGridId(cx, cz)] = PF_AStar.CheckRayLine(px, pz, layer, cx, cz, 2) end
    local facing = SelectorHelper.FindDirectionByPointLua(px, pz, gx, gz)
    if skill == 4 then
        finder:GetTargetNearGridDataByAngle(px, pz, 7, Vector3(gx - px, 0, gz - pz), 6, 14, 10)
        for i = 2, 6 * fan[1], 6 do add(fan[i], fan[i + 1]) end
    elseif skill < 4 then
        local area = {}
        if skill == 3 then SelectorHelper.FindRangeCellsLuaNoGC(area, px, pz, SelectorType.Rect, AnchorType.Bottom, 3, 8, facing, true)
        elseif skill == 1 then SelectorHelper.FindRangeCellsLuaNoGC(area, gx, gz, SelectorType.Quad, AnchorType.Center, 5, 5, facing, true)
        else SelectorHelper.FindRangeCellsLuaNoGC(area, gx, gz, SelectorType.Circle, AnchorType.Center, 5, 7, facing, true) end
        for i = 0, #area do if area[i] then add(area[i].x, area[i].y) end end
    end
    panel:set(4, skills[skill])
    return around
end

-- ---- cells ----

local grid = SceneObject("Cells"):add(SceneGrid)
grid.transform.position = { left, 0.07, low }
grid:SetParams(Vector3(0, 0, 0), wide, deep, 1)
local gold <const>, faint <const> = Colour(1, 0.71, 0.35, 0.42), Colour(0.96, 0.94, 0.9, 0.14)
local red <const>, pale <const> = Colour(0.95, 0.3, 0.22, 0.62), Colour(0.96, 0.94, 0.9, 0.6)
panel:key("in reach", "#E8B45A")
panel:key("out of reach", "#B9BE83")

-- Whether something lies below a cell: not so on the rungs of a ladder, nor where it juts out over the edge of a block.
local fall <const>, tops = Ray(Vector3(0, 30, 0), Vector3(0, -1, 0)), {}
local function lies(cx, cz, height)
    local id = PF_AStar.GetGridId(cx, cz)
    if not tops[id] then
        fall.origin.x, fall.origin.z = cx + 0.5, cz + 0.5
        local hit = Physics.hit(fall, 40, UT_Layer.MASK_GROUND)
        tops[id] = hit and hit.point.y or 0
    end
    return height - tops[id] < 0.6
end

local function colour()
    local px, pz = math.floor(x), math.floor(z)
    local now = px .. " " .. pz .. " " .. math.floor(goal.x) .. " " .. math.floor(goal.z)
    if shown == now then return end
    shown = now
    local hit = covered()
    TqSpace.UpdateReachableArea(radius, radius, x, y, z)
    TqSpace.GetAllGridDataByRect(left, low, left + wide - 1, low + deep - 1)
    for i = 0, wide - 1 do for j = 0, deep - 1 do grid:ResetGridInfo(i, j) end end
    local count = 0
    for i = 2, 6 * cells[1], 6 do
        local cx, cz = cells[i], cells[i + 1]
        local isTop = i + 6 > 6 * cells[1] or cells[i + 6] ~= cx or cells[i + 7] ~= cz
        local dx, dz = cx - px + radius, cz - pz + radius
        local isNear = isTop and dx >= 0 and dz >= 0 and dx <= 2 * radius and dz <= 2 * radius and reach[1 + dx + dz * (2 * radius + 1)] == 1
        if isNear then count = count + 1 end
        local isHit = hit[PF_AStar.GetGridId(cx, cz)]
        local paint = isTop and (isHit and red or isHit == false and pale) or isNear and gold or faint
        if cells[i + 4] == 1 and lies(cx, cz, cells[i + 2] / 1000) then grid:SetGridInfo(cx - left, cz - low, cells[i + 2] / 1000, paint, cells[i + 3]) end
    end
    grid:ComputeMesh(false)
    panel:set(3, count)
end

-- ---- the way ----

local line, bead = SceneObject("Way"):add(LineRenderer), Scene.findObject("Bead", true)
line.material, line.startWidth, line.endWidth, line.cornerVertices = Asset.load("showcase/way", Material), 0.3, 0.3, 3
bead.active = true

local function finger()
    if still > 4 then
        local leg = math.floor(time / 6)
        if not isByHand and leg > 1 and spot ~= leg % #spots + 1 then
            local number = leg % #things + 1
            if x < 5 and y < 3 then turn(number, not things[number].isThere) end        -- nobody is left up there
        end
        spot = leg % #spots + 1
        return Vector3(table.unpack(spots[spot]))
    end
    local hit = Physics.hit(camera:screenRay(Input.mousePosition), 100)
    return hit and hit.point
end

local asked, untilAsked = Vector3(0, -9, 0), 0

-- The line follows the ground between the points of the way: over the edge of a block, and up the rungs.
local function trace()
    local points = {}
    for i = 1, path[1] do
        local ax, ay, az = path[4 * i - 2] / 100, path[4 * i - 1] / 100, path[4 * i] / 100
        local last = math.max(i - 1, 1)
        local bx, by, bz = path[4 * last - 2] / 100, path[4 * last - 1] / 100, path[4 * last] / 100
        local steps = i == 1 and 1 or math.max(1, math.ceil(2 * math.sqrt((ax - bx) ^ 2 + (az - bz) ^ 2)))
        for step = 1, steps do
            local part = step / steps
            local px, py, pz = bx + (ax - bx) * part, by + (ay - by) * part, bz + (az - bz) * part
            local height = TqSpace.GetNearlyWalkHeight(Vector3(px, py, pz), true)
            points[#points + 1] = { px, (height > -500 and height or py) + 0.25, pz }
        end
    end
    line.pointCount = #points
    for i, point in ipairs(points) do line:setPoint(i - 1, point) end
end

-- Anew when the mouse has moved, and now and then while she walks.
local function find(to, delta)
    untilAsked = untilAsked - delta
    if untilAsked > 0 and (to - asked):length() < 0.05 then return end
    asked, untilAsked = to, 0.1
    TqSpace.GenericFindPathWithShareArr(Vector3(x, y, z), to, 0.05)
    trace()
    panel:set(1, ("%.1f"):format(TqSpace.EstimateWalkablePathLength(Vector3(x, y, z), to)))
    panel:set(2, path[1])
end

local function walk(delta)
    if path[1] < 2 then return play("Idle") end
    local dx, dz = path[6] / 100 - x, path[8] / 100 - z
    local far = math.sqrt(dx * dx + dz * dz)
    if far < 0.1 then return play("Idle") end
    play("Walk")
    local step = math.min(far, delta * 1.9)
    x, z = x + dx / far * step, z + dz / far * step
    local height = TqSpace.GetNearlyWalkHeight(Vector3(x, y, z), true)
    if height > -500 then y = y + (height - y) * math.min(1, delta * 12) end
    walker.transform.position = { x, y, z }
    walker.transform.eulerAngles = { 0, math.deg(math.atan(dx, dz)), 0 }
end

function Update(delta)
    time = time + delta
    local moved = Input.mouseMovement
    still = (moved.x ~= 0 or moved.y ~= 0) and 0 or still + delta
    goal = finger() or goal
    bridge.eulerAngles = { tilt, 0, 0 }
    tilt = tilt + ((things[2].isThere and -6 or 78) - tilt) * math.min(1, delta * 3)
    do
        bead.transform.position = { goal.x, goal.y + 0.3, goal.z }
        find(goal, delta)
    end
    walk(delta)
    colour()
end

function Close()
    TqSpace.ClearData()
    finder:ClearReplacers()
    finder:ClearData()
end
