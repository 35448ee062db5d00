-- A bench for loads: the buttons in the middle load one panel; the words on the left do it often, through the pool,
-- or as a group of which one hears when all of it is there.
local Panel = require "showcase.panel"
local bench = Scene.findObject("Bench"):get(TestPrefabPool)

local panel = Panel("Loads", "Held")
panel.ground.rect.anchoredPosition = { 32, -120 }       -- below the field of the bench
panel:link("One picture", function() bench:TestResManagerLoad() end)
panel:link("One panel from the pool", function() bench:TestLoadPrefabPool() end)
panel:link("Give one back", function() bench:TestUnloadLoadId(1) end)
panel:link("Again and again", function()
    if bench.co then bench.co:stop() end
    bench.co = bench:startRoutine(bench:UpdateTest())
end)
panel:link("A group of panels", function() bench:TestLoadGfx() end)
panel:link("A group of effects", function() bench:startRoutine(bench:TestLoadLoader()) end)
panel:link("Give the group back", function() bench:DisposeLoader() end)

function Update() panel:show(#bench.LoadId) end
