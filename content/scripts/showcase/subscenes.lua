-- A village is put together from its pieces, the far ones first. A frame is where one is still missing; the last corner takes its time, so that one sees it.
local Panel = require "showcase.panel"

local pieces = Scene.findObject("Pieces"):get(LevelPieces)
local panel = Panel("Pieces of a village", "there", "quality")
local pace <const>, early <const>, wait <const> = 0.4, 9, 4
local order, time, away, quality = {}, 0, false, 1

local function list()
    for piece = 0, pieces.Count - 1 do
        local place = pieces:PlaceOf(piece)
        order[piece + 1] = { piece = piece, place = place, nearness = place.x - place.z + place.x / 100 }
    end
    table.sort(order, function(a, b) return a.nearness < b.nearness end)
end

-- A ring with four corners.
local function frame(place)
    for half = 6, 6.3, 0.05 do
        local corner = half * math.sqrt(2)
        UT_DebugDraw.DrawFanRing({ place.x, 0, place.z }, corner, corner, { 1, 0, 1 }, 360, "#FFB45A", 0, 4)
    end
end

function Update(delta)
    if pieces.Count == 0 then return end
    if #order == 0 then list() end
    time = time + delta
    if Input.wentDown(Key.space) then away = not away end
    if Input.wentDown(Key.q) then quality = (quality + 1) % pieces.QualityCount end
    pieces.Quality = quality

    local there = 0
    for turn, one in ipairs(order) do
        pieces:Show(one.piece, time > turn * pace + (turn > early and wait or 0) and not (away and turn % 2 == 0))
        if pieces:IsDrawn(one.piece) then there = there + 1 else frame(one.place) end
    end
    panel:show(("%d of %d"):format(there, #order), ("%d of %d"):format(quality + 1, pieces.QualityCount))
end
