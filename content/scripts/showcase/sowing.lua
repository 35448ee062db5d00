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

-- The picture that says where: far is above, as one sees the meadow.
local mask = SceneObject("Picture", panel.canvas.transform):add(RawImage)
mask.texture = sower.grassMask
mask.rect:setAnchors({ 0, 1 }, { 0, 1 })
mask.rect.pivot, mask.rect.size, mask.rect.anchoredPosition = { 0, 1 }, { 308, 308 }, { 32, -32 - panel.ground.rect.size.y - 12 }

function Update() panel:show(sower.transform.childCount) end
