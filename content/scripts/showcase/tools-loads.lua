-- A bench for loads: the words on the left load one thing, many through the pool, or a group of which one hears when all of it is there.
-- The bench has large buttons of its own, which come when they are asked for.
local Panel = require "showcase.panel"
local bench = Scene.findObject("Bench"):get(TestPrefabPool)

local panel = Panel("Loads", "Held")
panel.ground.rect.anchoredPosition = { 32, -120 }       -- below the field that comes with the buttons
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
panel:link("Its own buttons", function() bench.enabled = not bench.enabled end)

-- A pile on the quay, three in a row.
local crates = {}

local function pile(count)
    while #crates > count do table.remove(crates).sceneObject:destroy() end
    while #crates < count do
        local number, crate = #crates, SceneObject("Held"):add(MeshRenderer)
        crate.mesh, crate.materials = Asset.load("town/crate", Mesh), { Asset.load("materials/painted", Material) }
        crate.transform.position = { -2.9 + number % 3 * 1.05, 1.2 + number // 3 * 0.92, 3 }
        crate.transform.eulerAngles = { 0, number * 37 % 14 - 7, 0 }
        crates[#crates + 1] = crate
    end
end

begin()
bench.enabled = false

function Update()
    if not bench.enabled then                           -- otherwise it does this itself
        UT_ResourceLoadManager.AsyncLoadCallBackUpdate()
        UT_PrefabPoolManager.Instance:UpdateLogic()
        bench:UpdateLoadTest()
    end
    panel:show(#bench.LoadId)
    pile(#bench.LoadId)
end
