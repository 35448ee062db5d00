-- Films to choose: one in a panel with its controls, over the whole picture, or all round. Their files are in content/videos and content/game/films.
local ui, windows = require "bay.ui", require "bay.windows"

local cinema = { isOpen = false, isWhole = true }
local panel, whole, round, world, back
local isAway = false                                    -- the panel makes room for a larger picture

local function find(name, found) VideoManager.Instance:ReqDownCdnFiles(name, "", nil, found) end

local function leavePanel(on)
    isAway = on
    panel.canvas.sceneObject.active = not on
end

-- ---- over the whole picture ----

function cinema.showWhole(done)
    whole = whole or Asset.load("films/whole", ObjectTemplate):instantiate()
    local eye = Camera.main.transform                   -- it fades in over what was seen before
    whole.transform.position, whole.transform.eulerAngles = eye.position, eye.eulerAngles
    whole:get(VD_VideoPlayer):Play("evening.avi", done)
end

-- ---- all round ----

function cinema.showRound()
    world = Camera.main
    world.enabled = false
    round = Asset.load("films/round", ObjectTemplate):instantiate()
    find("lanterns.avi", function(path) if round then round:getBelow(MediaPlayer360):SetUrl(path, true) end end)
    if not back then
        local canvas = ui.canvas("Film all round", 61, ui.phone)
        back = canvas.sceneObject
        back:add(UIAutoHide)                            -- nothing lies over the film while nobody moves
        ui.pin(ui.button(canvas.transform, "back", 0, 0, 0, cinema.leaveRound, true), 0, 32, 240, 56, { 0.5, 1 })
        ui.text(canvas.transform, "roundHint", 22, 0, -40, 480, ui.paper, TextAlign.centre, { 0.5, 0 })
    end
    back.active = true
    back:get(UIAutoHide):ShowUI()
end

function cinema.leaveRound()
    if not round then return end
    round:destroy()
    round, back.active = nil, false
    if world:alive() then world.enabled = true end
    if cinema.isOpen then leavePanel(false) end
end

-- ---- the panel ----

local function build()
    local canvas = ui.canvas("Films", 60, LC_OnHookHelper.IsMobile() and 820)
    local object = Asset.load("ui/film", ObjectTemplate):instantiate(canvas.transform)
    cinema.inside = canvas.transform
    panel = { canvas = canvas, controls = object:get(PlayerController) }
    object:get(UIContainer):GetButton(0).clicked:add(function() panel.controls:ToggleMute() end)
    ui.text(object.transform, "filmSays", 24, 64, 52, 600)
    ui.button(object.transform, "wholePicture", 40, 704, 300, function()
        leavePanel(true)
        cinema.showWhole(function() if cinema.isOpen then leavePanel(false) end end)
    end)
    ui.button(object.transform, "allRound", 360, 704, 300, function()
        leavePanel(true)
        cinema.showRound()
    end)
    ui.button(object.transform, "done", 760, 704, 240, cinema.leave, true)
end

function cinema.open()
    if cinema.isOpen then return end
    if not panel then build() end
    windows.cover(cinema)
    panel.canvas.sceneObject.active = true
    AudioManager.SetRTPCValue("At_Film", 1)             -- town and lute make room for it
    find("boat.avi", function(path) if cinema.isOpen then panel.controls:SetMediaUrl(path, true) end end)
end

-- First from the larger picture back to the panel.
function cinema.leave()
    if round then return cinema.leaveRound() end
    if not cinema.isOpen or isAway then return end
    windows.uncover(cinema)
    AudioManager.SetRTPCValue("At_Film", 0)
    panel.canvas.sceneObject.active = false
    if cinema.onClose then cinema.onClose() end
end

return cinema
