-- The line to a town on a server. In the upper right corner: three bars and the time there and back. Whoever isn't in reads why, and how to come back.
local ui, words, keys, people, windows = require "bay.ui", require "bay.words", require "bay.keys", require "bay.people", require "bay.windows"
local account, chat, coast, things = require "bay.account", require "bay.chat", require "bay.coast", require "bay.things"

local line = {}
local pause <const>, patience <const>, good <const>, fair <const> = 1, 3, 80, 200        -- seconds; milliseconds
local colours <const> = { "#E0705A", "#FFB45A", "#9FD08A" }
local dim <const> = "#F4EFE633"
local waits <const> = { Refused = true, Banned = true, Elsewhere = true, SentAway = true }              -- until she wants to come in again
local plate, label, bars = nil, nil, {}
local hasCome = false                                   -- it has something to show
local notice, text
local low <const>, high <const> = -212, -24              -- where the notice hangs: below what is seen while one plays, and above menus
local hangs = low
local wait, away, shown, told = 0, 0, nil, nil
local read <const>, walked = 10, 0                      -- seconds on her way with what she can't change before her eyes

-- Only what has changed is written.
local function show(milliseconds)
    if milliseconds == shown then return end
    shown = milliseconds
    local isAway = milliseconds < 0
    local grade = isAway and 0 or milliseconds < good and 3 or milliseconds < fair and 2 or 1
    label.text = isAway and words.away or milliseconds .. " ms"
    plate.transform.size = { isAway and 220 or milliseconds < 100 and 104 or 128, 36 }
    for number, bar in ipairs(bars) do bar.colour = number <= grade and colours[grade] or dim end
    hasCome = true
end

local function refresh()
    if not told then return end
    text.text = keys.tell(words["line" .. told])
    local room = text:measure(text.text, 1100)
    text.rect.size, notice.transform.size = { room.x + 2, room.y }, { room.x + 64, room.y + 30 }
end

-- Why she isn't in; nothing when she is.
local function tell(why)
    if why == told then return end
    told = why
    notice.sceneObject.active = why ~= nil
    account.doubt(why == "Refused")
    account.isOut, things.isMute = waits[why], waits[why]               -- she reads what the key does now, and nothing else shall come of it
    if waits[why] then chat.leave() end                 -- there the key that brings her back would be a letter
    refresh()
end

local function comeBack()
    if waits[told] then people.comeBack() end
end

-- A town of her own is always there; whether it keeps what she does is another matter.
local function watchDisk(delta, leads)
    if told and leads then walked = walked + delta end
    wait = wait - delta
    if wait > 0 then return end
    wait = pause
    local how = people.line()
    if how == "In" then walked = 0 end
    tell(how ~= "In" and walked < read and how or nil)
end

function line.init()
    notice = ui.plate(ui.canvas("Line", ui.told).transform, 0, -low, 640, 64, ui.ink, { 0.5, 1 })     -- also over the title
    text = keys.follow(ui.label(notice.transform, 24, 0, 0, 600, ui.accent, TextAlign.centre, { 0.5, 0.5 }), refresh)
    notice.sceneObject:add(Button).clicked:add(comeBack)
    notice.sceneObject.active = false
    HUD_Helper.HUDKeepFree(notice.transform)
    if not WorldServer.Address then return end
    account.follow(function(info) if info.isSuccess then comeBack() end end)
    plate = ui.plate(ui.canvas("Connection", 6).transform, -24, 300, 104, 36, ui.ink, { 1, 1 })
    plate.pointerTarget = false
    HUD_Helper.HUDKeepFree(plate.transform)
    label = ui.label(plate.transform, 18, -14, 5, 190, ui.paper, TextAlign.right, { 1, 1 })
    for number = 1, 3 do
        local bar = SceneObject("Bar", plate.transform):add(Image)
        bar.pointerTarget = false
        bars[number] = ui.pin(bar, 6 + number * 8, 27 - number * 6, 5, number * 6)
    end
    plate.sceneObject.active = false
end

function line.update(delta, leads)
    local height = windows.isWhole() and high or low
    if hangs ~= height then hangs, notice.transform.anchoredPosition = height, { 0, height } end
    if not plate then return watchDisk(delta, leads) end
    local how, milliseconds = people.line()
    away = how == "In" and 0 or away + delta
    tell(coast.isOpen() and (waits[how] or away > patience) and how or nil)         -- a moment is no news, and before the title nobody can do anything about it
    if waits[how] and keys.went "Use" then comeBack() end
    plate.sceneObject.active = hasCome and not waits[told] and not windows.isWhole()          -- neither over films nor over menus
    wait = wait - delta
    if wait > 0 then return end
    wait = pause
    if how ~= "In" then show(-1) elseif milliseconds >= 0 then show(milliseconds) end
end

return line
