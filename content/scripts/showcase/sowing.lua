-- Sows, thins out and clears.
local Panel = require "showcase.panel"

local sower = Scene.find(RD_GrassInstantiator)
local panel = Panel("The meadow", "tufts")

local function sow()
    sower:DestroyedAllGrass()
    sower:GenerateTexture()                             -- of the bare ground, for the colours
    sower:GenerateGrass()
end

panel:link("Sow", sow)
panel:link("Thin out", function() sower:DestroyedHalfGrass() end)
panel:link("Clear", function() sower:DestroyedAllGrass() end)
sow()

function Update() panel:show(sower.transform.childCount) end
