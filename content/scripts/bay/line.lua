-- How far away the town is, when it is on a server: three bars and the time there and back, in the upper right corner.
local ui, words = require "bay.ui", require "bay.words"

local line = {}
local pause <const>, good <const>, fair <const> = 3, 80, 200            -- seconds; milliseconds
local colours <const> = { "#E0705A", "#FFB45A", "#9FD08A" }
local dim <const> = "#F4EFE633"
local plate, label, bars = nil, nil, {}
local wait, shown = 1, nil

-- Only what has changed is written. None while nothing is known.
local function show(milliseconds)
    if milliseconds == shown then return end
    shown = milliseconds
    local isAway = milliseconds < 0
    local grade = isAway and 0 or milliseconds < good and 3 or milliseconds < fair and 2 or 1
    label.text = isAway and words.away or milliseconds .. " ms"
    plate.transform.size = { isAway and 220 or 104, 36 }
    for number, bar in ipairs(bars) do bar.colour = number <= grade and colours[grade] or dim end
    plate.sceneObject.active = true
end

function line.init()
    if not WorldServer.Address then return end
    plate = ui.plate(ui.canvas("Connection", 6).transform, -24, 300, 104, 36, ui.ink, { 1, 1 })
    plate.pointerTarget = false
    label = ui.label(plate.transform, 18, -14, 5, 190, ui.paper, TextAlign.right, { 1, 1 })
    for number = 1, 3 do
        local bar = SceneObject("Bar", plate.transform):add(Image)
        bar.pointerTarget = false
        bars[number] = ui.place(bar, 6 + number * 8, 27 - number * 6, 5, number * 6)
    end
    plate.sceneObject.active = false
end

function line.update(delta)
    if not plate then return end
    wait = wait - delta
    if wait > 0 then return end
    wait = math.huge                                    -- until there is an answer
    NetworkProbe.Measure(WorldServer.Address, function(milliseconds)
        wait = pause
        show(milliseconds)
    end)
end

return line
