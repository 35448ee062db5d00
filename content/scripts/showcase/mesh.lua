-- A navigation mesh, made here out of what stands in the scene: gold where somebody can walk. She goes to wherever the mouse points, or to places of her own
-- until it moves. A wall comes and goes, and the mesh is made anew.
local Panel = require "showcase.panel"

local panel = Panel("Navigation mesh", "triangles", "corners of the way", "it leads")
local camera = Camera.main
local all <const>, told <const> = -1, { [0] = "there", "as near as one gets", "nowhere" }
local spots <const> = { { -9, 3.5, 5 }, { 12.5, 0, -9 }, { 0, 0, 4.5 }, { 9, 3.5, 5 }, { -13, 0, -8 } }
local time, still, leg, goal = 0, math.huge, 0, Vector3(0, 0, 0)

-- ---- the mesh ----

local surface, wall = Scene.findObject("Place"):get(PF_NavMeshSurface), Scene.findObject("Wall")
local renderer = SceneObject("Walkable"):add(MeshRenderer)
renderer.material, renderer.transform.position = Asset.load("showcase/walkable", Material), { 0, 0.06, 0 }
surface:SetupBuildSettings()

local function build()
    surface:build()
    renderer.mesh = surface.mesh
    panel:set(1, surface.mesh:indexCount(0) // 3)
end
local function turn()
    wall.active = not wall.active
    build()
end
build()
panel:link("Wall", turn)

-- ---- the way ----

local corners, shared = {}, LuaArrAccessAPI.CreateLuaShareAccess()
for i = 1, 600 do corners[i] = 0 end
lua_safe_pin_bind(corners, shared)
PF_NavMesh.SetLuaHostArr(shared)

local walker = Asset.load("people/hero", ObjectTemplate):instantiate()
local animator, hereX, hereY, hereZ, state = walker:get(Animator), 0.5, 0, -7.5, nil
local bead, line = Scene.findObject("Bead"), SceneObject("Way"):add(LineRenderer)
line.material, line.startWidth, line.endWidth, line.cornerVertices = Asset.load("showcase/way", Material), 0.24, 0.24, 3
walker.transform:find("Spot").sceneObject.active = false

local function play(name)
    if state ~= name then animator:play(name, 0, 0.2) end
    state = name
end

-- A way has corners where it turns; how high it lies between them, the mesh knows.
local function height(x, z, y)
    local isThere, found = PF_NavMesh.IsWalkablePos2D(x, z, y, 1.2, all, 0.1)
    return isThere and found or y
end

local function find()
    panel:set(3, told[PF_NavMesh.CalculatePath(Vector3(hereX, hereY, hereZ), goal, all)])
    panel:set(2, corners[1])
    local count, h = 0, hereY
    local function add(x, z)
        h = height(x, z, h)
        count = count + 1
        line.pointCount = count
        line:setPoint(count - 1, { x, h + 0.25, z })
    end
    line.pointCount = 0
    for i = 2, 3 * corners[1] - 3, 3 do
        local ax, az, bx, bz = corners[i], corners[i + 2], corners[i + 3], corners[i + 5]
        local steps = math.max(1, math.ceil(math.sqrt((bx - ax) ^ 2 + (bz - az) ^ 2) / 0.4))
        for s = i == 2 and 0 or 1, steps do add(ax + (bx - ax) * s / steps, az + (bz - az) * s / steps) end
    end
end

local function walk(delta)
    if corners[1] < 2 then return play("Idle") end
    local dx, dz = corners[5] - hereX, corners[7] - hereZ
    local far = math.sqrt(dx * dx + dz * dz)
    if far < 0.05 then return play("Idle") end
    play("Walk")
    local step = math.min(far, delta * 1.9)
    hereX, hereZ = hereX + dx / far * step, hereZ + dz / far * step
    hereY = hereY + (height(hereX, hereZ, hereY) - hereY) * math.min(1, delta * 12)
    walker.transform.position = { hereX, hereY, hereZ }
    walker.transform.eulerAngles = { 0, math.deg(math.atan(dx, dz)), 0 }
end

local function finger()
    if still > 4 then
        local now = math.floor(time / 8)
        if now ~= leg and now % 2 == 0 then turn() end
        leg = now
        return Vector3(table.unpack(spots[leg % #spots + 1]))
    end
    local hit = Physics.hit(camera:screenRay(Input.mousePosition), 100)
    return hit and hit.point
end

function Update(delta)
    time = time + delta
    local moved = Input.mouseMovement
    still = (moved.x ~= 0 or moved.y ~= 0) and 0 or still + delta
    goal = finger() or goal
    bead.transform.position = { goal.x, goal.y + 0.3, goal.z }
    find()
    walk(delta)
end
