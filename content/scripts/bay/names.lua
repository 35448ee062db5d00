-- Names for which scripts can use numbers: those of animations, of effects, of points of a body, of textures and of pictures on plates. The number of a
-- name is its place in the list, from 1. The program reads these lists once, by the names of their variables.
StateIndexMappingName = { "Idle", "Walking", "Running0", "Jump", "Land", "Wave", "Sitting" }
GfxIndexMappingName = {}
BindIndexMappingName = { "DBody", "DHeadPoint", "DGripL", "DGripR", "DBack", "HUDRoot" }
TextureIndexMappingName = {}
HudSpriteIndexMappingName = {}

-- The numbers of the points of a body: names.DHeadPoint is 2.
local names = {}
for number, name in ipairs(BindIndexMappingName) do names[name] = number end
return names
