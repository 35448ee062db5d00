-- The pieces of a coast come one after another, the mill's own first. A ring is where one is still missing.
local Panel = require "showcase.panel"

local middle <const>, far <const>, near <const> = { x = 91, z = 322 }, 420, 60
local pieces = Scene.findObject("Pieces"):get(LevelPieces)
local panel = Panel("Pieces of the coast", "drawn", "quality")
local order, next, away, due = {}, 1, false, 0
local pace <const> = 14                                 -- pieces a second

local function list()
    for piece = 0, pieces.Count - 1 do
        local place = pieces:PlaceOf(piece)
        local distance = math.sqrt((place.x - middle.x) ^ 2 + (place.z - middle.z) ^ 2)
        -- Here and there, and most of the near ones late, so that one sees them come.
        local turn = distance < 20 and 0 or (distance < 150 and 70 or 1) + piece * 37 % 101
        if distance < far then order[#order + 1] = { piece = piece, place = place, distance = distance, turn = turn } end
    end
    table.sort(order, function(a, b) return a.turn < b.turn end)
    pieces.Quality = pieces.QualityCount - 1
end

local function showNear(shown)
    for i = 1, next - 1 do
        if order[i].distance < near then pieces:Show(order[i].piece, shown) end
    end
end

function Update(delta)
    if pieces.Count == 0 then return end
    if #order == 0 then list() end
    due = math.min(due + delta * pace, #order + 1)
    while next <= due and next <= #order do
        pieces:Show(order[next].piece, true)
        next = next + 1
    end
    if Input.wentDown(Key.space) then
        away = not away
        showNear(not away)
    end
    if Input.wentDown(Key.q) then pieces.Quality = (pieces.Quality + 1) % pieces.QualityCount end

    local drawn = 0
    for _, one in ipairs(order) do
        if pieces:IsDrawn(one.piece) then drawn = drawn + 1
        else
            for width = 7.4, 8, 0.2 do UT_DebugDraw.DrawFanRing(one.place, width, width, { 0, 0, 1 }, 360, "#FFB45A", 0, 40) end
        end
    end
    panel:show(("%d of %d"):format(drawn, #order), ("%d of %d"):format(pieces.Quality + 1, pieces.QualityCount))
end
