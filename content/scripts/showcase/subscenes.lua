-- The pieces of a coast come one after another, the nearest to the mill first.
local Panel = require "showcase.panel"

local middle <const>, far <const>, near <const> = { x = 91, z = 322 }, 420, 60
local pieces = Scene.findObject("Pieces"):get(LevelPieces)
local panel = Panel("Pieces of the coast", "drawn", "quality")
local order, next, away = {}, 1, false

local function list()
    for piece = 0, pieces.Count - 1 do
        local place = pieces:PlaceOf(piece)
        local distance = math.sqrt((place.x - middle.x) ^ 2 + (place.z - middle.z) ^ 2)
        if distance < far then order[#order + 1] = { piece = piece, distance = distance } end
    end
    table.sort(order, function(a, b) return a.distance < b.distance end)
end

local function showNear(shown)
    for i = 1, next - 1 do
        if order[i].distance < near then pieces:Show(order[i].piece, shown) end
    end
end

function Update()
    if pieces.Count == 0 then return end
    if #order == 0 then list() end
    if next <= #order then
        pieces:Show(order[next].piece, true)
        next = next + 1
        if next > #order then pieces.Quality = pieces.QualityCount - 1 end
    end
    if Input.wentDown(Key.space) then
        away = not away
        showNear(not away)
    end
    if Input.wentDown(Key.q) then pieces.Quality = (pieces.Quality + 1) % pieces.QualityCount end

    local drawn = 0
    for i = 1, next - 1 do
        if pieces:IsDrawn(order[i].piece) then drawn = drawn + 1 end
    end
    panel:show(("%d of %d"):format(drawn, #order), ("%d of %d"):format(pieces.Quality + 1, pieces.QualityCount))
end
