-- Questions to space: where a line goes through shapes, which lights are near, where a throw lands, what on a map is meant, what stands
-- there, and who runs into a wall. A finger of its own goes round until the mouse moves.
local Panel, ui = require "showcase.panel", require "bay.ui"

local panel, stations, station, since = Panel("Questions to space"), {}, 1, 0
local patience <const> = 9                              -- seconds for each question, until somebody chooses one
local camera, sign = Camera.main, ui.sign(ui.canvas("Words", -1).transform, 34, 900)
local time, still, isChosen = 0, math.huge, false

-- What is made belongs to one question, and is there while that is asked.
local group = SceneObject("Question").transform

local function keep(object)
    object.transform:setParent(group, true)
    return object.transform
end

local function copy(name)
    local object = Scene.findObject(name, true):copy()
    object.active = true
    return keep(object)
end

local function band(width)
    local line = SceneObject("Line", group):add(LineRenderer)
    line.material, line.startWidth, line.endWidth, line.pointCount = Asset.load("materials/throw", Material), width, width, 2
    return line
end

-- Where the finger is on the ground.
local function finger()
    if still > 4 then return -5.5 + 3 * math.sin(time * 0.7), -4.4 + 1.7 * math.sin(time * 0.9) end
    local ray = camera:screenRay(Input.mousePosition)
    local far = ray.origin.y / math.max(-ray.direction.y, 0.01)
    return ray.origin.x + ray.direction.x * far, ray.origin.z + ray.direction.z * far
end

-- One more question: where its sign stands, what the eye looks at, from how far and how steeply down, and what answers.
local function addQuestion(words, place, x, z, away, slope, answer)
    local number, down = #stations + 1, math.rad(slope)
    stations[number] = {
        words = words, place = place, answer = answer, group = group, slope = slope,
        eye = { x - 0.08 * away, 1 + away * math.sin(down), z - away * math.cos(down) },
    }
    stations[number].mark = panel:link(words:match "^.-%?", function() station, isChosen = number, true end)
    group = SceneObject("Question").transform
end

-- ---- shapes: each is known by a number ----

local shapes, held = {}, nil
local beam, beads = band(0.16), {}

local function shape(name, colour, x, z, size, id, update, ask)
    local transform = copy(name)
    transform.sceneObject:get(MeshRenderer).values:setColour("_Color", colour)
    transform.localScale = size
    shapes[#shapes + 1] = { transform = transform, x = x, z = z, y = size.y / 2 + 0.01, id = id, update = update, ask = ask }
end
shape("Box", "#E0604A70", -8, 3.5, Vector3(1.4, 1.4, 1.4), UT_ShapeManager.CreateBoxLua(0, 0, 0, 1.4, 1.4, 1.4, 0, 0, 0, 1),
    function(id, x, z) UT_ShapeManager.UpdateBoxLua(id, x, 0, z, 0, 0, 0, 1) end, UT_ShapeManager.GetBoxSegmentIntersectionLua)
shape("Ball", "#3FA7A370", -5.4, 4.1, Vector3(1.6, 1.6, 1.6), UT_ShapeManager.CreateSphereLua(0, 0, 0, 0.8, 0, 0, 0, 1),
    function(id, x, z) UT_ShapeManager.UpdateSphereLua(id, x, 0, z, 0, 0, 0, 1) end, UT_ShapeManager.GetSphereSegmentIntersectionLua)
shape("Pillar", "#FFB45A70", -2.6, 4.1, Vector3(1.2, 1.8, 1.2), UT_ShapeManager.CreateCylinderLua(0, 0, 0, 0, 1, 0, 0.6, 1.8),
    function(id, x, z) UT_ShapeManager.UpdateCylinderLua(id, x, 0, z, 0, 1, 0) end, UT_ShapeManager.GetCylinderSegmentIntersectionLua)

local function drag(x, z)
    if not Input.isDown(Key.mouseLeft) then held = nil; return end
    for _, one in ipairs(shapes) do
        if not held and Input.wentDown(Key.mouseLeft) and (one.x - x) ^ 2 + (one.z - z) ^ 2 < 1.4 then held = one end
    end
    if held then held.x, held.z = x, z end
end

local function askShapes(_, x, z)
    drag(x, z)
    local swing = 0.9 * math.sin(time * 0.4)
    local x0, y, z0, x1, z1 = -9.6, 0.7, 3.9 - swing, -1, 3.9 + swing
    beam:setPoint(0, { x0, y, z0 })
    beam:setPoint(1, { x1, y, z1 })
    local points = {}
    for _, one in ipairs(shapes) do
        one.update(one.id, one.x, one.z)
        one.transform.position = { one.x, one.y, one.z }
        local count, ax, ay, az, bx, by, bz = one.ask(one.id, x0, y, z0, x1, y, z1)
        if count > 0 then points[#points + 1] = { ax, ay, az } end
        if count > 1 then points[#points + 1] = { bx, by, bz } end
    end
    for i = 1, math.max(#points, #beads) do
        beads[i] = beads[i] or copy("Bead")
        beads[i].sceneObject.active = points[i] ~= nil
        if points[i] then beads[i].position = points[i] end
    end
    return #points .. (#points == 1 and " point" or " points")
end
addQuestion("Through what?", { -5.3, 2.1, 3.9 }, -5.3, 3.9, 10, 16, askShapes)

-- ---- lights: an index finds those that lie in a rectangle ----

local numbers, lights, found = {}, {}, {}
for i = 1, 256 do numbers[i] = 0 end
local shared = LuaArrAccessAPI.CreateLuaShareAccess()
lua_safe_pin_bind(numbers, shared)
UT_SceneObjectManagerHelper.SetLuaArrAccess(shared)
local left <const>, near <const>, wide <const>, deep <const> = -9.5, -7, 8, 5.2

local function tell(...)
    for i = 1, select("#", ...) do shared:SetDouble(i, (select(i, ...))) end
end
local function tellInt(at, value) shared:SetInt(at, value) end

tell(left, near, wide, deep)
tellInt(5, 2)
local index = UT_SceneObjectManagerHelper.CreateSceneObjectManager()
for id = 1, 120 do
    local light = { transform = copy("Bead"), x = left + math.random() * wide, z = near + math.random() * deep, way = math.random() * 7 }
    lights[id] = light
    tell(0, id, light.x, light.z, 0.1, 0.1)
    tellInt(1, index)
    tellInt(7, 1)
    UT_SceneObjectManagerHelper.AddObject()
end

local frame = band(0.06)
frame.pointCount = 5

local function askLights(delta, x, z)
    for id, light in ipairs(lights) do
        light.way = light.way + (math.random() - 0.5) * delta * 6
        local toX, toZ = light.x + math.cos(light.way) * delta * 0.5, light.z + math.sin(light.way) * delta * 0.5
        if toX < left or toX > left + wide or toZ < near or toZ > near + deep then light.way = light.way + 2.4 else light.x, light.z = toX, toZ end
        tell(0, id, light.x, light.z)
        tellInt(1, index)
        UT_SceneObjectManagerHelper.MoveObject()
    end
    tell(0, x - 1.1, z - 0.9, 2.2, 1.8)
    tellInt(1, index)
    tellInt(6, 1)
    tellInt(7, 1)                                       -- one tag in common
    UT_SceneObjectManagerHelper.OverLapTest()
    found = {}
    for i = 2, math.floor(shared:GetDouble(1)) do found[math.floor(shared:GetDouble(i))] = true end
    local count = 0
    for id, light in ipairs(lights) do
        local size = found[id] and 0.26 or 0.09
        if found[id] then count = count + 1 end
        light.transform.position, light.transform.localScale = { light.x, size, light.z }, { size, size, size }
    end
    for i, corner in ipairs { { -1.1, -0.9 }, { -1.1, 0.9 }, { 1.1, 0.9 }, { 1.1, -0.9 }, { -1.1, -0.9 } } do
        frame:setPoint(i - 1, { x + corner[1], 0.05, z + corner[2] })
    end
    return count .. " of " .. #lights
end
addQuestion("Who is near?", { -5.5, 0.4, -1.2 }, -5.5, -4, 10, 42, askLights)

-- ---- a throw, and the ring where it lands ----

LC_Parabola.MinHorizontalDist = 1
local arc = SceneObject("Arc", group):add(LC_Parabola)
arc.lineRenderer, arc.segmentsPerMeter = band(0.07), 4
local aim = Asset.load("town/aim", ObjectTemplate):instantiate()
arc.m_kRangeGfxTrans = keep(aim)
keep(Scene.findObject("Stairs"))
aim:getBelow(SkillIndicatorCom):Init(aim.transform, Vector3(0, 0, 0), 0, Vector3(0.8, 1, 0.8), 1, 0, SkillIndicatorCom.GfxRole.Bg, false, Vector3(0, 0, 0))

local function askThrow()
    local yaw, up = 1.4 + 0.4 * math.sin(time * 0.5), 0.75
    arc:SetParabola(Vector3(0.5, 0.8, -5.5), Vector3(math.sin(yaw) * math.cos(up), math.sin(up), math.cos(yaw) * math.cos(up)), 7.4, -9.8, 0)
    return ("%.1f m up"):format(arc.endPos.y)
end
addQuestion("Where does it land?", { 3.6, 2.9, -4.8 }, 4.6, -4.8, 11, 18, askThrow)

-- ---- a map of territories ----

local models <const>, keeper <const> = SceneStaticModelManager.Instance, 9         -- she is known by her number, and greets whoever comes to the map
local keeperLook = Asset.load("people/keeper", ObjectTemplate):instantiate().transform
keeperLook.sceneObject.active = false
for _ = 1, keeperLook.childCount do keeperLook:child(0):setParent(models:FindObjById(keeper).transform, false) end
keeperLook.sceneObject:destroy()

keep(Scene.findObject("Keeper"))
local cells, chosen, told = {}, nil, "click a mill"
for id = 1, 12 do
    local object = keep(Asset.load("showcase/map-cell", ObjectTemplate):instantiate())
    object.position = { 1.6 + (id - 1) % 4 * 2.45, 0.2 + 0.1 * (id % 3), 1.2 + (id - 1) // 4 * 2.45 }
    cells[id] = object.sceneObject:getBelow(LC_TerritoryCellCollider)
    cells[id]:SetMapId(id)
end
LC_TerritoryCellCollider.RegisterOnHoverEnter(function(id)
    cells[id]:SetHighlight(true)
    models:PlayGPUSkiningAnim(keeper, "Wave")
end)
LC_TerritoryCellCollider.RegisterOnHoverExit(function(id) cells[id]:SetHighlight(false) end)
local function choose(id)
    if chosen then cells[chosen]:SetChoosed(false) end
    chosen = id
    cells[id]:SetChoosed(true)
    told = "cell " .. id
end
LC_TerritoryCellCollider.RegisterOnClick(choose)
LC_TerritoryCellCollider.RegisterOnDoubleClick(function(id)
    cells[id]:SetHighlightByType(2)
    told = "cell " .. id .. ", twice"
end)
for id, cell in ipairs { 2, 7, 12 } do
    local mill = Asset.load("showcase/map-mill", ObjectTemplate):instantiate()
    keep(mill)
    mill.transform.position = cells[cell].transform.position + Vector3(0, 0.2, 0)
    mill:get(LC_TerritoryBuildingCollider):SetMapId(id)
end
LC_TerritoryBuildingCollider.RegisterOnClick(function(id) told = "mill " .. id end)
addQuestion("What is clicked?", { 5, 3.1, 6 }, 7.6, 3.6, 14.5, 28, function() return told end)

-- ---- a glade that is built cell by cell, as the lantern comes into them ----

local world, walker, ready, glade, way = LC_WorldManager.Instance, copy("Bead"), Scene.findObject("Ready", true), nil, 0
walker.localScale = { 0.4, 0.4, 0.4 }
world:SetPlayer(walker)

local function askGlade(delta)
    if not ready.active then return "" end                 -- its files are on their way
    way = way + delta * 1.6
    if not glade or way > 32 then                       -- there and back again: it begins anew
        if glade then glade.sceneObject:destroy() end
        glade, way = copy("Glade"), 0
    end
    walker.position = { 16 - math.abs(16 - way), 0.9 + 0.1 * math.sin(time * 3), 11 + 1.9 * math.sin(way * 0.55) }
    world:UpdateLogic()
    return glade.childCount .. " cells"
end
addQuestion("What stands here?", { 8, 2.4, 13 }, 8, 11, 14, 30, askGlade)

-- ---- somebody in a pen, who runs on along each wall ----

keep(Scene.findObject("Pen"))
local runner = Scene.findObject("Runner"):get(CP_ObjectCollider)
local face = 0.6
runner:OpenPhysicDetect(true)

local function askWalls(delta)
    local at, x, z = runner.transform.position, math.sin(face), math.cos(face)
    local isStopped, stepX, stepZ = runner:GetCollisionOffset2D(x * delta * 2, z * delta * 2, 0.02)
    face = face + delta * (isStopped and 1.6 or 0.2)
    runner.transform.position = { at.x + stepX, at.y, at.z + stepZ }
    local wall = runner:DetectTargetCollider(at.x + x, at.y, at.z + z, nil)
    return wall and wall.sceneObject.name or "nothing"
end
addQuestion("Which wall?", { -5.6, 0.8, 11.4 }, -5.6, 9.2, 9, 36, askWalls)
group.sceneObject:destroy()

function Update(delta)
    time, since = time + delta, since + delta
    local moved = Input.mouseMovement
    still = (moved.x ~= 0 or moved.y ~= 0) and 0 or still + delta
    if since > patience and not isChosen then station, since = station % #stations + 1, 0 end
    for number, one in ipairs(stations) do
        one.group.sceneObject.active = number == station
        one.mark(number == station)
    end

    local now, x, z = stations[station], finger()
    group = now.group
    camera.transform.position, camera.transform.eulerAngles = now.eye, { now.slope, 0, 0 }
    sign.set(now.words .. "   " .. now.answer(delta, x, z))
    sign.stand(table.unpack(now.place))
end

function Close()
    if runner:alive() then runner:OpenPhysicDetect(false) end
    LC_TerritoryBuildingCollider.ClearAllCallbacks()
    world:ClearPlayer()
    LC_TerritoryCellCollider.ClearAllCallbacks()
    UT_ShapeManager.Clear()
end
