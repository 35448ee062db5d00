-- A bench for loads: the words on the left load one thing, many through the pool, or a group of which one hears when all of it is there.
-- The bench has large buttons of its own, which come when they are asked for.
local Panel, ui = require "showcase.panel", require "bay.ui"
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

-- A crate lies on the scales for each thing that is held. The needle tells what the costliest frame had to give for loads; its last mark is a whole frame.
local around, needle, scales = Scene.find(GameAround), Scene.findObject("Needle").transform, Scene.findObject("Scales").transform
local row <const>, highest <const>, size <const> = 7, 8, 0.375         -- crates, crates, metres
local frame <const>, round <const> = 1000 / 60, 8                      -- milliseconds, seconds
local crates, most, shown, time, hasGroup = {}, 0, 0, 0, false
local canvas = ui.canvas("Signs", 1)
local weight, price = ui.sign(canvas.transform, 34, 600), ui.sign(canvas.transform, 34, 600)

local function pile(count)
    while #crates > count do table.remove(crates).sceneObject:destroy() end
    while #crates < count do
        local number, crate = #crates, SceneObject("Held", scales):add(MeshRenderer)
        crate.mesh, crate.materials = Asset.load("town/crate", Mesh), { Asset.load("materials/painted", Material) }
        crate.transform.localPosition = { -2.07 + number % row * size * 1.03, 0.3 + number // row * size * 0.92, (number * 5 % 7 - 3) * 0.02 }
        crate.transform.localEulerAngles, crate.transform.localScale = { 0, number * 37 % 14 - 7, 0 }, { size, size, size }
        crates[#crates + 1] = crate
    end
end

begin()
bench.enabled = false

function Update(delta)
    if not bench.enabled then                           -- otherwise it does this itself
        UT_ResourceLoadManager.AsyncLoadCallBackUpdate()
        UT_PrefabPoolManager.Instance:UpdateLogic()
        bench:UpdateLoadTest()
    end
    time = time + delta
    if hasGroup ~= (time % round > 3) then              -- many at once, now and then
        hasGroup = not hasGroup
        if hasGroup then most = 0; bench:TestLoadGfx() else bench:DisposeLoader() end
    end
    most = math.max(most, around.Cost)
    shown = shown + (math.min(most / frame, 1) - shown) * math.min(1, delta * 6)
    needle.localEulerAngles = { 0, 0, 120 - 240 * shown }
    panel:show(bench.Held)
    pile(math.min(bench.Held, row * highest))
    weight.set(("%d things loaded"):format(bench.Held))
    weight.stand(-0.45, 1.6 + math.ceil(#crates / row) * size * 0.92, 3)
    price.set(("Costs up to %.1f ms"):format(most))
    price.stand(1.98, 2.25, 2.6)
end
