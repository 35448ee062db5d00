-- The beginning of the evening and its end are told by cutscenes. Each comes once for a player, and can be left at any moment.
--     arrival.play(function() … end)    shows how she arrives; calls when it is over, however it ends
--     arrival.play(function() … end, "Feast")
local figure, looks, ui, words = require "bay.figure", require "bay.looks", require "bay.ui", require "bay.words"
local keys, calls, windows, deeds = require "bay.keys", require "bay.calls", require "bay.windows", require "bay.deeds"

-- While it is awaited the title stays: the camera would fly to her through the lantern on the pier.
local arrival = { isOpen = false, isWhole = true, isAwaited = false, veil = 0 }
local cutscenes <const>, dark <const> = TL_Manager.Instance, "#0B0F1A"
local id, guest, frame, text, blend, seconds, whenOver, isCut

-- Only where somebody watches, and before anybody in town knows her. A test or a picture that wants it sets "arrived" to 0.
function arrival.isDue() return Settings.getInt("arrived", App.hasWindow and 0 or 1) == 0 and deeds.get "greeted" == 0 end

local function say(number)
    text.text = number and words["arrival" .. number] or ""
end

-- Two bars: the lower one has the subtitles, the upper one the way out, where no line is too long for it.
local function build()
    local canvas, high = ui.canvas("Arrival", 40, ui.phone), ui.phone and 72 or 112
    frame = canvas.sceneObject
    for _, edge in ipairs { 0, 1 } do
        local bar = SceneObject("Bar", canvas.transform):add(Image)
        bar.colour, bar.pointerTarget = dark, false
        bar.transform:setAnchors({ 0, edge }, { 1, edge })
        bar.transform.pivot, bar.transform.sizeDelta = { 0.5, edge }, { 0, high }
    end
    text = ui.label(canvas.transform, 28, 0, 20 - high / 2, ui.phone and 1040 or 1200, ui.paper, TextAlign.centre, { 0.5, 0 })
    local button = ui.place(ui.button(ui.room(canvas), "skip", 0, 0, 0, arrival.leave), -32, (high - 56) / 2, 208, 56, { 1, 1 })
    keys.follow(button.sceneObject:getBelow(Label), function(label) label.text = keys.sign "Menu" .. words.skip end)
end

-- The picture comes back at once, from behind a veil, and not on a flight through the town.
function arrival.cut()
    arrival.veil, isCut = 1, Time.frame
    if blend then return end
    blend = Camera.main.sceneObject:get(CameraBrain).defaultBlend
    seconds, blend.seconds = blend.seconds, 0
end

local function finish()
    if not arrival.isOpen then return end
    windows.uncover(arrival)
    local done = whenOver
    id, frame.active, arrival.isAwaited = nil, false, false
    say(nil)
    if guest then guest:close() end
    guest = nil
    if done then done() end
end

-- Her own figure plays the guest. Comes it late or never, the rest plays without it.
local function cast(play)
    guest = figure.make(looks.mine(), false)
    local one = guest
    one:whenReady(function(visual)
        if guest ~= one or id ~= play then return end
        local director = cutscenes:GetPlayDirector(play)
        local parts = director and director.sceneObject:get(TL_SceneDynamicModelChange)
        if not parts then return end
        visual:DestroyPlayable(true)                    -- the cutscene moves it
        parts:BindModelByName("Guest", one.object)
        parts:BindModelByName("Rim", one.object)
    end)
end

function arrival.play(done, name)
    if arrival.isOpen then return end
    windows.cover(arrival)
    arrival.isAwaited = not name
    if not name then Settings.setInt("arrived", 1) end
    if not frame then build() end
    frame.active, whenOver = true, done
    calls.hear("ShowWord", say)
    calls.hear("ShowWordEnd", function() say(nil) end)
    calls.hear("PlayAudio", function(name) AudioManager.PostEvent2D(name) end)
    id = cutscenes:Apply()
    local play, byJobs = id, figure.byJobs
    cutscenes:Load(id, (name or "Arrival") .. "_Export.asset", true, finish, function()
        if arrival.isAwaited then arrival.cut() end
        arrival.isAwaited = false
        figure.byJobs = false                           -- jobs have no bones that a cutscene could move
        cast(play)
        figure.byJobs = byJobs
    end)
end

function arrival.leave()
    if not arrival.isOpen then return end
    arrival.cut()
    cutscenes:Stop(id)
    finish()                                            -- one that was still on its way tells nobody
end

-- The game ends in the middle of it: nobody waits for its end any more.
function arrival.close()
    if not arrival.isOpen then return end
    windows.uncover(arrival)
    cutscenes:Stop(id)
    if guest then guest:close() end
end

function arrival.update(delta)
    if arrival.veil <= 0 or Time.frame < isCut + 2 then return end       -- the camera has gone there by then, however long a frame takes
    arrival.veil = math.max(0, arrival.veil - math.min(delta, 0.1) / 0.6)
    if blend then blend.seconds, blend = seconds, nil end
end

return arrival
