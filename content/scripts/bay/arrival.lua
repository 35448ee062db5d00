-- The beginning of the evening and its end are told by cutscenes. Each comes once for a player, and can be left at any moment.
--     arrival.play(function() … end)    shows how she arrives; calls when it is over, however it ends
--     arrival.play(function() … end, "Feast", { Rising = lanterns })           and what else plays a part in it
--     arrival.tell "…"                  the same bars and a line for what somebody else shows
local figure, looks, ui, words = require "bay.figure", require "bay.looks", require "bay.ui", require "bay.words"
local keys, calls, windows, deeds = require "bay.keys", require "bay.calls", require "bay.windows", require "bay.deeds"

local cutscenes <const> = TL_Manager.Instance
local arrival = {
    isOpen = false, isWhole = true,                     -- for "bay.windows"
    isAwaited = false,                                  -- the title stays: the camera would fly to her through the lantern on the pier
    veil = 0,                                           -- how much of the picture is hidden
}

-- Only where somebody watches, and before anybody in town knows her. A test or a picture that wants it sets "arrived" to 0.
function arrival.isDue() return Settings.getInt("arrived", App.hasWindow and 0 or 1) == 0 and deeds.get "greeted" == 0 end

-- ---- the bars ----

local dark <const> = "#0B0F1A"
local frame                                             -- holds both bars
local text                                              -- what is said, in the lower bar
local skip                                              -- the button in the upper bar

local function showWords(number)
    text.text = number and words["arrival" .. number] or ""
end

-- Two bars: the lower one has the subtitles, the upper one the way out, where no line is too long for it.
local function buildBars()
    local canvas = ui.canvas("Arrival", 40, ui.phone)
    local height = ui.phone and 72 or 112
    frame = canvas.sceneObject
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

-- What another picture shows is said as here, until it is told nothing.
function arrival.tell(line)
    if not frame then buildBars() end
    frame.active, skip.sceneObject.active, text.text = line ~= nil, false, line or ""
end

-- ---- cuts ----

local secondsToWait <const> = 5                         -- so long the picture is dark for those who belong into it
local secondsToOpen <const> = 0.6
local waited = 0                                        -- seconds for which it has been dark
local whenOpen                                          -- called before it is seen again
local cutFrame                                          -- in which frame it became dark
local blend                                             -- how the camera goes from one place to another, while it does so at once
local usualSeconds                                      -- in which it does so otherwise

-- Whether all who belong into the picture are there: nobody may appear in it after a cut.
function arrival.areAllThere() return true end
function arrival.onBegin() end                          -- the picture is dark, and another one plays her part from now on

-- The picture comes back at once, from behind a veil, and not on a flight through the town; and not before all are there. Calls just before.
function arrival.cut(opens)
    arrival.veil, cutFrame = 1, Time.frame
    waited, whenOpen = 0, opens
    if blend then return end
    blend = Camera.main.sceneObject:get(CameraBrain).defaultBlend
    usualSeconds = blend.seconds
    blend.seconds = 0
end

local function open(delta)
    if arrival.veil <= 0 or Time.frame < cutFrame + 2 then return end    -- the camera has gone there by then, however long a frame takes
    if arrival.veil == 1 and not arrival.areAllThere() and waited < secondsToWait then return end
    if whenOpen then
        local call = whenOpen
        cutFrame, whenOpen = Time.frame, nil
        return call()
    end
    arrival.veil = math.max(0, arrival.veil - math.min(delta, 0.1) / secondsToOpen)
    if blend then
        blend.seconds = usualSeconds
        blend = nil
    end
end

-- ---- a cutscene ----

local id                                                -- its number
local guest                                             -- her part in it
local whenOver
-- It is to begin as soon as it is there, and so is she.
local isDue = false
local isLoaded = false
local isCast = false

local function finish()
    if not arrival.isOpen then return end
    windows.uncover(arrival)
    local done = whenOver
    id, isDue, arrival.isAwaited = nil, false, false
    frame.active = false
    showWords(nil)
    if guest then guest:close() end
    guest = nil
    if done then done() end
end

-- Her own figure plays the guest. Comes it never, the rest plays without it.
local function castGuest(play, others)
    local parts = cutscenes:GetPlayDirector(play).sceneObject:get(TL_SceneDynamicModelChange)
    if not parts then
        isCast = true
        return
    end
    for part, object in pairs(others or {}) do parts:BindModelByName(part, object) end
    guest = figure.make(looks.mine(), false, true)      -- the cutscene moves its bones
    local made = guest
    made:whenReady(function(visual)
        if guest ~= made or id ~= play then return end
        visual:DestroyPlayable(true)                    -- the cutscene moves it
        parts:BindModelByName("Guest", made.object)
        parts:BindModelByName("Rim", made.object)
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
    arrival.isAwaited, whenOver = not name, done
    isDue, isLoaded, isCast = true, false, false
    waited = 0
    if name then arrival.cut() else Settings.setInt("arrived", 1) end
    if not frame then buildBars() end
    frame.active, skip.sceneObject.active = true, true
    calls.hear("ShowWord", showWords)
    calls.hear("ShowWordEnd", function() showWords(nil) end)
    calls.hear("PlayAudio", function(event) AudioManager.PostEvent2D(event) end)
    id = cutscenes:Apply()
    local play = id
    cutscenes:Load(id, (name or "Arrival") .. "_Export.asset", false, finish, function()
        castGuest(play, others)
        isLoaded, waited = true, 0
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
    waited = waited + math.min(delta, 0.1)              -- a slow machine has fewer chances in a second
    if isDue then
        if not isLoaded or not isCast and waited < secondsToWait then return end
        isDue, arrival.isAwaited = false, false
        arrival.cut(beginCutscene)
    end
    open(delta)
end

return arrival
