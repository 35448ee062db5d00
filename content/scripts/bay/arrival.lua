-- The beginning of the evening and its end are told by cutscenes. Each comes once for a player, and can be left at any moment.
--     arrival.play(function() … end)    shows how she arrives; calls when it is over, however it ends
--     arrival.play(function() … end, "Feast", { Rising = lanterns })           and what else plays a part in it
--     arrival.tell "…"                  the same bars and a line for what somebody else shows
local figure, looks, ui, words = require "bay.figure", require "bay.looks", require "bay.ui", require "bay.words"
local keys, calls, windows, deeds = require "bay.keys", require "bay.calls", require "bay.windows", require "bay.deeds"

local cutscenes <const> = TL_Manager.Instance
local arrival = {
    isOpen = false,                                     -- whether a cutscene plays or loads: "windows.cover" and "windows.uncover" set it
    hidesSigns = true,                                  -- names, small map and bar: "bay.windows" hides them meanwhile
    isAwaited = false,                                  -- whether her arrival still loads: the camera stays at the title until then
    veil = 0,                                           -- how much of the picture is hidden
}

-- Whether this player is still to see her arrival: only where somebody watches, and before anybody in town knows her.
-- A test or a picture that wants to show it sets "arrived" to 0.
function arrival.isDue() return Settings.getInt("arrived", App.hasWindow and 0 or 1) == 0 and deeds.get "greeted" == 0 end

-- ---- the bars ----

local dark <const> = "#0B0F1A"
local bars                                              -- the object that holds both of them
local text                                              -- what is said, in the lower bar
local skip                                              -- the button in the upper bar

local function showWords(number)
    text.text = number and words["arrival" .. number] or ""
end

-- Two bars: the lower one has the subtitles, the upper one the way out, where no line is too long for it.
local function buildBars()
    local canvas = ui.canvas("Arrival", 40, ui.phone)
    local height = ui.phone and 72 or 112
    bars = canvas.sceneObject
    for _, edge in ipairs { 0, 1 } do
        local bar = SceneObject("Bar", canvas.transform):add(Image)
        bar.colour, bar.pointerTarget = dark, false
        bar.transform:setAnchors({ 0, edge }, { 1, edge })
        bar.transform.pivot, bar.transform.sizeDelta = { 0.5, edge }, { 0, height }
    end
    text = ui.label(canvas.transform, 28, 0, 20 - height / 2, ui.phone and 1040 or 1200, ui.paper, TextAlign.centre, { 0.5, 0 })
    skip = ui.pin(ui.button(ui.room(canvas), "skip", 0, 0, 0, arrival.leave), -32, (height - 56) / 2, 208, 56, { 1, 1 })
    keys.follow(skip.sceneObject:getBelow(Label), function(label) label.text = keys.sign "Menu" .. words.skip end)
end

-- Shows the bars with this line, for a picture that is no cutscene. Without a line the bars go.
function arrival.tell(line)
    if not bars then buildBars() end
    text.text = line or ""
    skip.sceneObject.active = false
    bars.active = line ~= nil
end

-- ---- cuts ----

local secondsToWait <const> = 5                         -- at most, for those who belong into the picture
local secondsToLift <const> = 0.6                       -- in which the veil goes
local secondsWaited = 0                                 -- since the last cut, or since a cutscene began to load or was loaded
local beforeLift                                        -- called in the dark, before the veil lifts
local cutFrame                                          -- the frame of the last cut, or of the call of "beforeLift"
local blend                                             -- how the camera flies from one place to another; only set while it jumps instead
local usualSeconds                                      -- how long such a flight takes otherwise

-- "launch.lua" replaces these two. The first says whether all who belong into the picture are there: nobody may appear in it after a cut.
function arrival.areAllThere() return true end
function arrival.onBegin() end                          -- a cutscene begins, still in the dark: another figure plays her part from now on

-- Hides the picture behind a veil while the camera jumps to its next place. The veil lifts when all are there; "call" is called just before.
function arrival.cut(call)
    arrival.veil = 1
    cutFrame = Time.frame
    secondsWaited = 0
    beforeLift = call
    if blend then return end
    blend = Camera.main.sceneObject:get(CameraBrain).defaultBlend
    usualSeconds = blend.seconds
    blend.seconds = 0
end

local function liftVeil(delta)
    if arrival.veil <= 0 or Time.frame < cutFrame + 2 then return end    -- the camera has jumped by then, however long a frame takes
    if arrival.veil == 1 and not arrival.areAllThere() and secondsWaited < secondsToWait then return end
    if beforeLift then
        local call = beforeLift
        beforeLift = nil
        cutFrame = Time.frame                           -- what the call shows gets two frames in the dark, too
        return call()
    end
    arrival.veil = math.max(0, arrival.veil - math.min(delta, 0.1) / secondsToLift)
    if blend then
        blend.seconds = usualSeconds
        blend = nil
    end
end

-- ---- a cutscene ----

local id                                                -- the number of the cutscene
local guest                                             -- her figure in the cutscene
local whenOver                                          -- called when the cutscene is over
local isWaiting = false                                 -- whether the cutscene is still to begin
local isLoaded = false
local isCast = false                                    -- whether her figure has its part

local function finish()
    if not arrival.isOpen then return end
    windows.uncover(arrival)
    local done = whenOver
    id = nil
    isWaiting, arrival.isAwaited = false, false
    bars.active = false
    showWords(nil)
    if guest then guest:close() end
    guest = nil
    if done then done() end
end

-- Her own figure plays the guest. If the figure never comes, the cutscene plays without it. Others: objects, by the names of the parts that they play.
local function castGuest(cutscene, others)
    local parts = cutscenes:GetPlayDirector(cutscene).sceneObject:get(TL_SceneDynamicModelChange)
    if not parts then
        isCast = true
        return
    end
    for part, object in pairs(others or {}) do parts:BindModelByName(part, object) end
    guest = figure.make(looks.mine(), false, true)      -- the cutscene moves its bones
    local made = guest
    made:whenReady(function(visual)
        if guest ~= made or id ~= cutscene then return end
        visual:DestroyPlayable(true)                    -- else its own animations would move it, too
        parts:BindModelByName("Guest", made.object)
        parts:BindModelByName("Rim", made.object)       -- the light along the edges of her figure
        isCast = true
    end)
end

local function beginCutscene()
    arrival.onBegin()
    if cutscenes:Play(id) ~= TL_Manager.ErrorCode.SUCCESS then arrival.leave() end
end

function arrival.play(done, name, others)
    if arrival.isOpen then return end
    windows.cover(arrival)
    local isArrival = not name
    arrival.isAwaited = isArrival
    whenOver = done
    isWaiting = true
    isLoaded, isCast = false, false
    secondsWaited = 0
    if isArrival then Settings.setInt("arrived", 1) else arrival.cut() end
    if not bars then buildBars() end
    bars.active, skip.sceneObject.active = true, true
    -- The cutscene calls these:
    calls.hear("ShowWord", showWords)
    calls.hear("ShowWordEnd", function() showWords(nil) end)
    calls.hear("PlayAudio", function(event) AudioManager.PostEvent2D(event) end)
    id = cutscenes:Apply()
    local cutscene = id                                 -- once it is loaded, "id" may be the number of another one
    cutscenes:Load(id, (name or "Arrival") .. "_Export.asset", false, finish, function()
        castGuest(cutscene, others)
        isLoaded = true
        secondsWaited = 0
    end)
end

function arrival.leave()
    if not arrival.isOpen then return end
    arrival.cut()
    cutscenes:Stop(id)
    finish()                                            -- "Stop" doesn't call it for a cutscene that still loads
end

-- The game ends in the middle of a cutscene: "whenOver" isn't called any more.
function arrival.close()
    if not arrival.isOpen then return end
    windows.uncover(arrival)                            -- not open any more: "finish", which "Stop" may call, does nothing
    cutscenes:Stop(id)
    if guest then guest:close() end
end

function arrival.update(delta)
    secondsWaited = secondsWaited + math.min(delta, 0.1)  -- a slow frame counts less: a slow machine gets as many frames to load in
    if isWaiting then
        if not isLoaded then return end
        if not isCast and secondsWaited < secondsToWait then return end
        isWaiting, arrival.isAwaited = false, false
        arrival.cut(beginCutscene)
    end
    liftVeil(delta)
end

return arrival
