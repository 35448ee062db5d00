-- A bench for loads: the buttons in the middle load one panel; the words on the left do it often, through the pool,
-- or as a group of which one hears when all of it is there.
local Panel = require "showcase.panel"
local bench = Scene.findObject("Bench"):get(TestPrefabPool)

local panel = Panel("Loads", "Held")
panel.ground.rect.anchoredPosition = { 32, -120 }       -- below the field of the bench
panel:link("One picture", function() bench:TestResManagerLoad() end)
panel:link("One panel from the pool", function() bench:TestLoadPrefabPool() end)
panel:link("Give one back", function() bench:TestUnloadLoadId(1) end)

local function begin()
    if bench.co then bench.co:stop() end
    bench.co = bench:startRoutine(bench:UpdateTest())
end

panel:link("Again and again", begin)
panel:link("A group of panels", function() bench:TestLoadGfx() end)
panel:link("A group of effects", function() bench:startRoutine(bench:TestLoadLoader()) end)
panel:link("Give the group back", function() bench:DisposeLoader() end)

-- A pile on the quay, three in a row.
local crates = {}

local function pile(count)
    while #crates > count do table.remove(crates).sceneObject:destroy() end
    while #crates < count do
        local number, crate = #crates, SceneObject("Held"):add(MeshRenderer)
        crate.mesh, crate.materials = Asset.load("town/crate", Mesh), { Asset.load("materials/painted", Material) }
        crate.transform.position = { 2.45 + number % 3 * 1.05, 1.2 + number // 3 * 0.92, 3.6 }
        crate.transform.eulerAngles = { 0, number * 37 % 14 - 7, 0 }
        crates[#crates + 1] = crate
    end
end

begin()

function Update()
    panel:show(#bench.LoadId)
    pile(#bench.LoadId)
end
