-- A figure walks round a bell, over a stream and past a tavern; W A S D lead it elsewhere. Sliders are the player's volumes, meters show
-- what comes out. What sounds where is said by the zones of the scene.
local ui, bearing = require "bay.ui", require "bay.bearing"

local pace <const>, bellSeconds <const>, patience <const> = 1.7, 7, 4      -- metres a second, seconds, seconds until it goes on by itself
local way <const> = {
    { -1.6, 1.2 }, { 0.6, 1.2 }, { 3.4, 1.2 }, { 6, 2.1 }, { 9.4, 2.4 }, { 10.2, 0.8 }, { 6.4, 0.2 }, { 3.4, 1.1 },
    { 0.6, 1.1 }, { -3, 1 }, { -5, 0.4 }, { -8.4, 0.8 }, { -9, 3.6 }, { -6.8, 5.2 }, { -4.4, 3.6 },
}
local buses <const> = {
    { "All", "RPTC_Volume_Master" }, { "Music", "RPTC_Volume_BGM" },
    { "World", "RPTC_Volume_SFX" }, { "Voices", "RPTC_Volume_VO" },
}

local bell = Scene.findObject("Bell")
local walker = Asset.load("people/hero", ObjectTemplate):instantiate()
local animator = walker:get(Animator)
local x, z, face, next, byHand, stride = way[1][1], way[1][2], 90, 2, 0, 0
local isWalking, sinceBell = false, bellSeconds - 3.4
local languages, speaks, untilSwitch = { "English", "ChineseSimplified" }, 1, nil

-- ---- what sounds has a sign, and sends rings over the ground ----

local words, signs = ui.canvas("Words", -1), {}
for i, one in ipairs { { "Bell", -6.6, 3.7, 2.8 }, { "Stream", 0.5, 0.2, -3.6 }, { "Music", 8.2, 4.7, 4 } } do
    signs[i] = ui.sign(words.transform, 26, 400)
    signs[i].set(one[1])
    signs[i].stand = (function(stand) return function() stand(one[2], one[3], one[4]) end end)(signs[i].stand)
end

local Rings = {}
Rings.__index = Rings
function Rings.new(atX, atZ, size, colour)
    local rings = SceneObject("Rings"):add(MeshRenderer)
    rings.mesh, rings.material = Asset.load("Quad", Mesh), Asset.load("showcase/sound-rings", Material)
    rings.transform.position, rings.transform.eulerAngles, rings.transform.localScale = { atX, 0.12, atZ }, { 90, 0, 0 }, { size, size, 1 }
    rings.values:setColour("_Color", colour)
    return setmetatable({ look = rings, age = 100 }, Rings)
end
function Rings:update(delta)
    self.age = self.age + delta
    self.look.values:setFloat("_Age", self.age)
end
local ofBell, ofMusic = Rings.new(-6.6, 2.8, 13, "#FFE08A"), Rings.new(8.2, 1.9, 9, "#FFB0A0")

-- The tavern is heard from the stream on.
local function hearsMusic() return x > 1 and z > -0.6 and z < 7.6 end

local function ring()
    sinceBell, ofBell.age = 0, 0
    AudioManager.PostEvent("Play_Bell", bell.transform)
end

-- ---- the panel ----

local panel = ui.plate(ui.canvas("Panel").transform, 32, 912, 1856, 136).transform
for i, bus in ipairs(buses) do
    local left = 32 + (i - 1) * 272
    -- A click on the name switches it off and on; that is kept, like its volume.
    local name = ui.label(panel, 24, left, 16, 240)
    local function show() name.text = ("<link=mute>%s</link>"):format(bus[1]); name.colour = AudioManager.GetMuteState(bus[2]) and "#6E7590" or ui.paper end
    name.pointerTarget = true
    name.linkClicked:add(function() AudioManager.SetMuteState(bus[2], not AudioManager.GetMuteState(bus[2])); show() end)
    show()
    ui.slider(panel, left, 68, 240, AudioManager.GetVolume(bus[2]) / 100, function(value) AudioManager.SetVolume(bus[2], value * 100) end)
end
local function button(left, y, text, press)
    local made = ui.pin(Asset.load("UI/Button", ObjectTemplate):instantiate(panel):get(Button), left, y, 144, 44)
    made.sceneObject:getBelow(Label).text = text
    made.clicked:add(press)
end
button(1136, 18, "Ring", ring)
button(1292, 18, "Hello", function()                     -- the next one is in the other language
    AudioManager.PostEvent("Play_Greeting", walker.transform)
    untilSwitch = 1.2
end)
button(1136, 74, "Banks", WwisePerformanceRuntimePanel.Toggle)
button(1292, 74, "Zones", function() DebugDraw.showShapes = not DebugDraw.showShapes end)

local meters = {}
for i, side in ipairs { "L", "R" } do
    local y = 24 + (i - 1) * 32
    ui.label(panel, 20, 1472, y - 6, 24, ui.quiet).text = side
    ui.plate(panel, 1504, y, 320, 16, ui.slate)
    meters[i] = { bar = ui.plate(panel, 1504, y, 16, 16, ui.accent), y = y, shown = 0 }
end
local figures = ui.label(panel, 20, 1504, 88, 340, ui.quiet)

-- From -48 decibels on, as ears judge it.
local function show(meter, peak, delta)
    local part = math.max(0, math.min(1, 1 + 20 * math.log(math.max(peak, 1e-6), 10) / 48))
    meter.shown = meter.shown + (part - meter.shown) * math.min(1, delta * (part > meter.shown and 20 or 4))
    ui.pin(meter.bar, 1504, meter.y, math.max(16, 320 * meter.shown), 16)
end

-- ---- the walk ----

local function held(more, less) return (Input.isDown(more) and 1 or 0) - (Input.isDown(less) and 1 or 0) end

-- Where to, by hand or along the way.
local function wish(delta)
    local right, ahead = held(Key.d, Key.a), held(Key.w, Key.s)
    if right ~= 0 or ahead ~= 0 then byHand = patience return right, ahead end
    byHand = byHand - delta
    if byHand > 0 then return 0, 0 end
    if (way[next][1] - x) ^ 2 + (way[next][2] - z) ^ 2 < 0.25 then next = next % #way + 1 end
    return way[next][1] - x, way[next][2] - z
end

local function ground(isOnBridge)
    local isPaved = (x + 6.6) ^ 2 + (z - 2.6) ^ 2 < 2.8 ^ 2 or x > 2.2 and x < 11.8 and z > 0.4 and z < 3.4
    return isOnBridge and "Wood" or isPaved and "Stone" or "Grass"
end

local function walk(delta)
    local right, ahead = wish(delta)
    local walks = right ~= 0 or ahead ~= 0
    if walks then
        face = face + bearing(face, math.deg(math.atan(right, ahead))) * math.min(1, delta * 5)
        x = math.max(-12, math.min(13, x + math.sin(math.rad(face)) * pace * delta))
        z = math.max(-5, math.min(10, z + math.cos(math.rad(face)) * pace * delta))
    end
    if walks ~= isWalking then animator:play(walks and "Walk" or "Idle", 0, 0.2) end
    isWalking, animator.speed = walks, walks and pace / 1.3 or 1
    local isOnBridge = x > -2 and x < 3.1 and math.abs(z - 1.2) < 0.9
    local height = isOnBridge and 0.34 * math.cos((x - 0.55) / 2.6 * 1.25) or 0.05
    walker.transform.position, walker.transform.eulerAngles = { x, height, z }, { 0, face, 0 }

    local before = stride                               -- a foot comes down twice in each second of the walk
    stride = walks and stride + delta * animator.speed or 0
    if stride // 0.5 > before // 0.5 then
        AudioManager.SetSwitch("Ground", ground(isOnBridge), walker)
        AudioManager.PostEvent("Play_Step", walker.transform)
    end
end

AudioManager.PreloadBank { "Town.bnk", "Common.bnk" }   -- they stay, whoever comes and goes
AudioManager.SetListenerTarget(walker)                  -- heard is what is round it, turned like the picture

function Update(delta)
    walk(delta)
    if untilSwitch then
        untilSwitch = untilSwitch - delta
        if untilSwitch < 0 then
            speaks, untilSwitch = 3 - speaks, nil
            AudioManager.SetLanguage(languages[speaks])
        end
    end
    sinceBell = sinceBell + delta
    if sinceBell > bellSeconds then
        ring()
        AudioManager.Play3DSound("Play_Gull", Vector3(x + 6, 5, z + 4), 4000)          -- at a place where nothing stands
    end
    bell.transform.localEulerAngles = { 30 * 0.4 ^ sinceBell * math.sin(sinceBell * 5.5), 0, 0 }
    if ofMusic.age > 2.4 and hearsMusic() then ofMusic.age = 0 end
    ofBell:update(delta)
    ofMusic:update(delta)
    for _, sign in ipairs(signs) do sign.stand() end
    local now = Sound.figures
    show(meters[1], now.peakLeft, delta)
    show(meters[2], now.peakRight, delta)
    if Time.frame % 15 == 0 then figures.text = ("%d heard, %d silent, %.1f %% of a core"):format(now.voices, now.silentVoices, now.cpu) end
end

function Close()
    DebugDraw.showShapes = false
    WwisePerformanceRuntimePanel.Close()
end
