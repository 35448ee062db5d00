-- A room to be furnished: things stand on a grid or on each other, are pulled about, and turn when they are clicked.
local ui, sounds = require "bay.ui", require "bay.sounds"

local hand = Scene.findObject("Hand"):get(NoviceChallenge_PlaceGame_InputHandler)
local wide <const>, deep <const> = 8, 6
local kinds <const> = { { "Crate", "crate" }, { "Barrel", "barrel" }, { "Brazier", "brazier" }, { "Stone", "rock" }, { "Lantern", "lantern" } }
local things, count, held = {}, 0, nil

local function make(kind, x, y, z, turn)
    count = count + 1
    local object = SceneObject("GoodsRoot_ID" .. count)
    local renderer = object:add(MeshRenderer)
    renderer.mesh = Asset.load("town/" .. kind, Mesh)
    renderer.materials = { Asset.load("materials/painted", Material), Asset.load("materials/lantern", Material) }
    local box, collider = renderer.mesh.bounds, object:add(BoxCollider)
    local size = math.min(1, 0.94 / math.max(box.extents.x, box.extents.z) / 2)         -- nothing is larger than its cell
    collider.centre, collider.size = box.centre, { box.extents.x * 2, box.extents.y * 2, box.extents.z * 2 }
    object.transform.localScale = { size, size, size }
    local tassel = kind == "lantern" and 0.33 or 0                                       -- goes into what it stands on
    local thing = {
        id = count, object = object, turn = turn or 0, angle = turn or 0, low = (box.centre.y - box.extents.y + tassel) * size,
        half = { box.extents.x * size, box.extents.y * size, box.extents.z * size },
    }
    thing.x, thing.y, thing.z = x, y, z
    things[count] = thing
    return thing
end

local function cell(way, most) return math.max(0, math.min(most - 1, math.floor(way))) + 0.5 end

-- On top of whatever stands in that cell.
local function moveTo(x, z)
    if not held then return end
    held.x, held.y, held.z = cell(x, wide), 0, cell(z, deep)
    for _, thing in pairs(things) do
        if thing ~= held and thing.x == held.x and thing.z == held.z then held.y = math.max(held.y, thing.y + thing.half[2] * 2) end
    end
end

local function take(thing)
    held = thing
    held.object.name = "FloatingGoodsRoot"              -- what is in the hand isn't in its own way
    hand:SetBoxCastExtents(held.half[1] * 0.8, held.half[2], held.half[3] * 0.8)
end

hand.OnModelDragBegin = function(id) if id > 0 then take(things[id]) end end
hand.OnWorldHit = function(x, _, z) moveTo(x, z) end
hand.OnGridHit = function(_, x, _, z) moveTo(x, z) end
hand.OnDragRelease = function()
    if not held then return end
    held.object.name = "GoodsRoot_ID" .. held.id
    held = nil
    sounds.click()
end
hand.OnGridClick = function(id, row) if row == 0 and things[id] then things[id].turn = things[id].turn + 90; sounds.click() end end

make("crate", 0.5, 0, 5.5, 0)
make("crate", 1.5, 0, 5.5, 90)
make("lantern", 0.5, 0.92, 5.5)
make("barrel", 0.5, 0, 3.5)
make("brazier", 4.5, 0, 2.5)
make("crate", 7.5, 0, 5.5, 90)
make("crate", 7.5, 0.92, 5.5, 20)
make("lantern", 7.5, 1.84, 5.5)
make("barrel", 6.5, 0, 5.5)
make("barrel", 1.5, 0, 3.5, 60)
make("lantern", 1.5, 0.92, 3.5)
make("rock", 7.5, 0, 2.5)

-- ---- what there is to take

local bar = ui.plate(ui.canvas("Things", 5).transform, 0, -88, 24 + #kinds * 176, 96, ui.ink, { 0.5, 0 })
for number, kind in ipairs(kinds) do
    local button = ui.pin(Asset.load("UI/Button", ObjectTemplate):instantiate(bar.transform):get(Button), 20 + (number - 1) * 176, 20, 160, 56)
    button.sceneObject:getBelow(Label).text = kind[1]
    button.sceneObject:add(PointerTrigger):on(PointerEventKind.down):add(function()
        take(make(kind[2], 3.5, 0, 0.5))
        hand:BeginDrag()
    end)
end

-- Things follow the hand softly, and float a little in it.
function Update(delta)
    local soft = math.min(1, delta * 16)
    for _, thing in pairs(things) do
        local at, up = thing.object.transform.position, thing == held and 0.12 or 0
        if not thing.isSeen then at, thing.isSeen = Vector3(thing.x, thing.y - thing.low, thing.z), true end
        thing.object.transform.position = { at.x + (thing.x - at.x) * soft, at.y + (thing.y + up - thing.low - at.y) * soft, at.z + (thing.z - at.z) * soft }
        thing.angle = thing.angle + (thing.turn - thing.angle) * soft
        thing.object.transform.localEulerAngles = { 0, thing.angle, 0 }
    end
end
