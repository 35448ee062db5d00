-- What scripts have numbers for: the place in these lists, counted from 1. The program reads them once.
StateIndexMappingName = { "Idle", "Walking", "Running0", "Jump", "Land", "Wave", "Sitting" }
GfxIndexMappingName = {}
BindIndexMappingName = { "DBody", "DHeadPoint", "DGripL", "DGripR", "DBack", "HUDRoot" }
TextureIndexMappingName = {}
HudSpriteIndexMappingName = {}

local names = {}
for number, name in ipairs(BindIndexMappingName) do names[name] = number end
return names
