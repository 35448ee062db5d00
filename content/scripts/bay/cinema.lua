-- Films to choose: one in a panel with its controls, over the whole picture, or all round. Their files are in content/videos and content/game/films.
local ui, windows = require "bay.ui", require "bay.windows"

local cinema = {
    isOpen = false,                                     -- set by "windows.cover" and "windows.uncover"
    hidesSigns = true,                                  -- names, small map and bar: "bay.windows" hides them meanwhile
    onClose = nil,                                      -- called when the panel closes: "showcase/film.lua" sets it
}
local panel                                             -- "canvas" and "controls", once it is built
local larger                                            -- the object that shows a film larger than the panel
local backPage                                          -- with the button that leads back to the panel
local roundHint                                         -- says how to look round
local restingCamera                                     -- that of the world, which is off while a film is seen all round

-- Calls found(path) once the film is on the disk.
local function find(name, found) VideoManager.Instance:ReqDownCdnFiles(name, "", nil, found) end

-- ---- larger pictures ----

-- The button and the hint hide by themselves while the player moves nothing.
local function showWayBack(isRound)
    if not backPage then
        local canvas = ui.canvas("Larger film", 61, ui.phone)
        backPage = canvas.sceneObject
        backPage:add(UIAutoHide)
        ui.pin(ui.button(canvas.transform, "back", 0, 0, 0, cinema.leaveLarger, true), 0, 32, 240, 56, { 0.5, 1 })
        roundHint = ui.text(canvas.transform, "roundHint", 22, 0, -40, 480, ui.paper, TextAlign.centre, { 0.5, 0 })
    end
    backPage.active, roundHint.sceneObject.active = true, isRound
    backPage:get(UIAutoHide):ShowUI()
    if panel then panel.canvas.sceneObject.active = false end   -- else the panel would lie over the film
end

-- A film over the whole picture. It fades in over the world, and ends by itself.
function cinema.showWhole()
    local camera = Camera.main.transform
    larger = Asset.load("films/whole", ObjectTemplate):instantiate()
    larger.transform.position, larger.transform.eulerAngles = camera.position, camera.eulerAngles
    showWayBack(false)
    larger:get(VD_VideoPlayer):Play("evening.avi", cinema.leaveLarger)
end

-- A film all round the player.
function cinema.showRound()
    restingCamera = Camera.main
    restingCamera.enabled = false
    larger = Asset.load("films/round", ObjectTemplate):instantiate()
    local round = larger
    find("lanterns.avi", function(path) if round:alive() then round:getBelow(MediaPlayer360):SetUrl(path, true) end end)
    showWayBack(true)
end

function cinema.leaveLarger()
    if not larger then return end
    larger:destroy()
    larger = nil
    backPage.active = false
    if restingCamera and restingCamera:alive() then restingCamera.enabled = true end
    restingCamera = nil
    if cinema.isOpen then panel.canvas.sceneObject.active = true end
end

-- ---- the panel ----

local function build()
    local canvas = ui.canvas("Films", 60, LC_OnHookHelper.IsMobile() and 820)
    local object = Asset.load("ui/film", ObjectTemplate):instantiate(canvas.transform)
    cinema.inside = canvas.transform                    -- for "bay.windows": keys and pad choose in there
    panel = { canvas = canvas, controls = object:get(PlayerController) }
    object:get(UIContainer):GetButton(0).clicked:add(function() panel.controls:ToggleMute() end)
    ui.text(object.transform, "filmSays", 24, 64, 52, 600)
    ui.button(object.transform, "wholePicture", 40, 704, 300, cinema.showWhole)
    ui.button(object.transform, "allRound", 360, 704, 300, cinema.showRound)
    ui.button(object.transform, "done", 760, 704, 240, cinema.leave, true)
end

function cinema.open()
    if cinema.isOpen then return end
    if not panel then build() end
    windows.cover(cinema)
    panel.canvas.sceneObject.active = true
    AudioManager.SetRTPCValue("At_Film", 1)             -- town and lute are quieter meanwhile
    find("boat.avi", function(path) if cinema.isOpen then panel.controls:SetMediaUrl(path, true) end end)
end

-- From a larger film back to the panel, and from the panel back to the town.
function cinema.leave()
    if larger then return cinema.leaveLarger() end
    if not cinema.isOpen then return end
    windows.uncover(cinema)
    AudioManager.SetRTPCValue("At_Film", 0)
    panel.canvas.sceneObject.active = false
    if cinema.onClose then cinema.onClose() end
end

return cinema
