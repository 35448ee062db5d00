-- The line to a town on a server. In the upper right corner: three bars and the time there and back. Whoever isn't in reads why, and how to come back.
local ui, words, keys, people, windows = require "bay.ui", require "bay.words", require "bay.keys", require "bay.people", require "bay.windows"
local account, chat, coast, things = require "bay.account", require "bay.chat", require "bay.coast", require "bay.things"

local line = {}
local secondsBetweenLooks <const> = 1
local untilLook = 0                                     -- seconds until the line is looked at again

-- The bars.
local good <const> = 80                                 -- milliseconds there and back, below which three of them are lit …
local fair <const> = 200                                -- … or two
local colours <const> = { "#E0705A", "#FFB45A", "#9FD08A" }     -- of one, two and three
local dim <const> = "#F4EFE633"
local plate
local label
local bars = {}
local shownTime                                         -- milliseconds; -1 while she is away

-- The notice.
local patience <const> = 3                              -- seconds that she may be away without being told
local staysOut <const> = { Refused = true, Banned = true, Elsewhere = true, SentAway = true }  -- why she stays out until she asks to come in again
local low <const> = 212                                 -- units from the upper edge to the notice: below what is seen while one plays …
local high <const> = 24                                 -- … or above menus
local notice
local text
local hangsAt = low
local told                                              -- what the notice is about, as "people.line" calls it, such as why she isn't in; nil without a notice
local awaySeconds = 0
local secondsToRead <const> = 10                        -- in a town of her own the notice goes by itself: she can't change what it says
local readSeconds = 0                                   -- for which it has been seen while she could be led

-- Shows the time there and back; -1 stands for a line that is away.
local function showTime(milliseconds)
    if milliseconds == shownTime then return end
    shownTime = milliseconds
    local grade, width = 1, 128                         -- how many bars are lit, and units that the plate is wide
    if milliseconds < 0 then
        label.text = words.away
        grade, width = 0, 220
    else
        label.text = milliseconds .. " ms"
        if milliseconds < good then grade = 3 elseif milliseconds < fair then grade = 2 end
        if milliseconds < 100 then width = 104 end
    end
    plate.transform.size = { width, 36 }
    for number, bar in ipairs(bars) do bar.colour = number <= grade and colours[grade] or dim end
end

local function writeNotice()
    if not told then return end
    text.text = keys.tell(words["line" .. told])
    local room = text:measure(text.text, 1100)
    text.rect.size, notice.transform.size = { room.x + 2, room.y }, { room.x + 64, room.y + 30 }
end

-- Opens the notice that says why she isn't in; closes it when nothing is given.
local function tell(why)
    if why == told then return end
    told = why
    notice.sceneObject.active = why ~= nil
    account.setOut(staysOut[why], why == "Refused")     -- the town has refused her sign-in
    things.mute(staysOut[why])                          -- the key "Use" brings her back now, and does nothing else
    if staysOut[why] then chat.leave() end              -- there that key would be a letter
    writeNotice()
end

local function comeBack()
    if staysOut[told] then people.comeBack() end
end

-- A town of her own has no line that can be lost. There the notice says when what she does can't be kept. Leads: whether the player can lead her.
local function watchDisk(delta, leads)
    if told and leads then readSeconds = readSeconds + delta end
    untilLook = untilLook - delta
    if untilLook > 0 then return end
    untilLook = secondsBetweenLooks
    local how = people.line()
    if how == "In" then readSeconds = 0 end
    local isNews = how ~= "In" and readSeconds < secondsToRead
    tell(isNews and how or nil)
end

local function buildBars()
    plate = ui.plate(ui.canvas("Connection", 6).transform, -24, 300, 104, 36, ui.ink, { 1, 1 })
    plate.pointerTarget = false
    HUD_Helper.HUDKeepFree(plate.transform)
    label = ui.label(plate.transform, 18, -14, 5, 190, ui.paper, TextAlign.right, { 1, 1 })
    for number = 1, 3 do                                -- from the left, each higher than the one before
        local bar, height = SceneObject("Bar", plate.transform):add(Image), number * 6
        bar.pointerTarget = false
        bars[number] = ui.pin(bar, 6 + number * 8, 27 - height, 5, height)
    end
    plate.sceneObject.active = false
end

function line.init()
    notice = ui.plate(ui.canvas("Line", ui.told).transform, 0, low, 640, 64, ui.ink, { 0.5, 1 })     -- also over the title
    text = keys.follow(ui.label(notice.transform, 24, 0, 0, 600, ui.accent, TextAlign.centre, { 0.5, 0.5 }), writeNotice)
    notice.sceneObject:add(Button).clicked:add(comeBack)
    notice.sceneObject.active = false
    HUD_Helper.HUDKeepFree(notice.transform)
    if not WorldServer.Address then return end
    account.follow(function(info) if info.isSuccess then comeBack() end end)
    buildBars()
end

function line.update(delta, leads)
    local place = windows.hidesSigns() and high or low
    if hangsAt ~= place then
        hangsAt = place
        notice.transform.anchoredPosition = { 0, -place }
    end
    if not plate then return watchDisk(delta, leads) end            -- she is in a town of her own
    local how, milliseconds = people.line()
    awaySeconds = how == "In" and 0 or awaySeconds + delta
    local isNews = staysOut[how] or awaySeconds > patience
    tell(isNews and coast.isOpen() and how or nil)      -- before the title nobody can do anything about it
    if staysOut[how] and keys.went "Use" then comeBack() end
    plate.sceneObject.active = shownTime ~= nil and not staysOut[told] and not windows.hidesSigns()   -- neither over films nor over menus
    untilLook = untilLook - delta
    if untilLook > 0 then return end
    untilLook = secondsBetweenLooks
    if how ~= "In" then showTime(-1) elseif milliseconds >= 0 then showTime(milliseconds) end
end

return line
