-- An evening with a film. It plays on the cloth; the panel opens by itself for those who only watch, and C closes and opens it.
local cinema, ui = require "bay.cinema", require "bay.ui"

for number, guest in ipairs { "fisher", "keeper", "sailor" } do
    local object = Asset.load("people/" .. guest, ObjectTemplate):instantiate(Scene.findObject("Place " .. number).transform)
    object:get(Animator).speed = 0.65 + 0.15 * number   -- not in step
end

local time, untilPanel, isReady = 0, 10, false

local function playOnCloth()
    VideoManager.Instance:SetDisplayTargetToMeshByChannel(0, Scene.findObject("Cloth").transform)
    VideoManager.Instance:PlayByChannel(0, "boat.avi", "", nil, nil, true, true)
end

cinema.onClose = playOnCloth

-- ---- small ones: on boards, and on a panel whose button goes on to the next film without a gap

local function find(name, found) VideoManager.Instance:ReqDownCdnFiles(name, "", nil, found) end

local pool, films <const>, at = Scene.findObject "Pool", { "lanterns.avi", "boat.avi" }, 2          -- the other one plays on the cloth
local plate = ui.plate(ui.canvas("Small film", 1).transform, -32, -32, 384, 292, ui.ink, { 1, 0 })
local picture = ui.pin(SceneObject("Picture", plate.transform):add(RawImage), 16, 16, 352, 198)
local player, controls = picture.sceneObject:add(MediaPlayer), plate.sceneObject:add(PlayerController)
player.m_Width, player.m_Height, controls.mediaPlayer = 352, 198, player

local function switch()
    at = at % #films + 1
    find(films[at], function(path) controls:SmoothSwitchUrl(path) end)
end

local button = ui.pin(Asset.load("UI/Button", ObjectTemplate):instantiate(plate.transform):get(Button), 16, 228, 352, 48)
button.sceneObject:getBelow(Label).text = "The next film"
button.clicked:add(switch)

local function playSmall()
    for number = 1, 2 do find(films[number], function(path) Scene.findObject("Small " .. number):get(MediaPlayerMesh):SetUrl(path, true) end) end
    switch()
end

function Update(delta)
    if not GameSound.IsReady then return end
    if not isReady then isReady = true; playOnCloth(); playSmall() end
    time = time + delta
    if time > 8 then time = 0; switch() end
    untilPanel = untilPanel - delta
    if Input.wentDown(Key.c) or untilPanel <= 0 then
        untilPanel = math.huge                          -- once, and not for whoever knows the key
        if cinema.isOpen then cinema.leave() else
            VideoManager.Instance:Stop()
            cinema.open()
        end
    end
end

function Close()
    cinema.onClose = nil                                -- the cloth is gone
    cinema.leave()
    VideoManager.Instance:Stop()
    if pool:alive() then pool:destroy() end             -- it would stay for the scenes that come after
end
