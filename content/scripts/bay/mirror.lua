-- The mirror beside the tea house: what the player chooses there she has on at once, and the next time too.
-- She steps beside it, where all of her is seen, also in the glass, and can be turned. Nobody stands before her meanwhile.
local hero, things, looks, ui, words = require "bay.hero", require "bay.things", require "bay.looks", require "bay.ui", require "bay.words"
local eye, windows, sight = require "bay.eye", require "bay.windows", require "bay.sight"
local figure, view = require "bay.figure", require "bay.view"

local mirror = { isOpen = false, isWhole = true }
local x <const>, y <const>, z <const>, face <const> = 5.15, 1.2, 4.3, 200
local rows <const> = { "skin", "hair", "hat", "top", "legs", "over" }
local aslant <const>, away <const> = 27, 3.3            -- degrees beside the way into the glass, and metres, from where she is seen twice
local page, plate, beside, place                        -- beside: where she stands then; place: where the glass is
local glass <const>, look = Asset.load("town/glass", Material), nil          -- look: the eye behind the glass, which sees her and what she stands on

local function numberOf(place)
    for number, name in ipairs(looks.wardrobe[place]) do
        if name == (hero.figure.look[place] or false) then return number end
    end
    return 1
end

local function change(place, way)
    local choice = looks.wardrobe[place]
    local name = choice[(numberOf(place) - 1 + way) % #choice + 1]
    looks.keep(place, name)
    hero.figure:wear(place, name or nil)
end

local function build()
    local canvas = ui.canvas("Mirror", 60, ui.phone)
    page = canvas.sceneObject
    plate = ui.plate(canvas.transform, 96, 0, 420, 176 + #rows * 64, ui.ink, { 0, 0.5 })
    for number, place in ipairs(rows) do
        local top = number * 64 - 24
        ui.text(plate.transform, place, 24, 120, top + 12, 180, nil, TextAlign.centre)
        for _, way in ipairs { -1, 1 } do
            local button = ui.button(plate.transform, "done", way < 0 and 40 or 324, top, 56, function() change(place, way) end)
            local label = button.sceneObject:getBelow(Label)
            words.unfollow(label)
            label.text = way < 0 and "‹" or "›"
        end
    end
    ui.button(plate.transform, "done", 40, 64 + #rows * 64, 340, mirror.leave, true)
    mirror.inside = plate.transform
end

-- The eye behind it stands where the camera is, as the glass mirrors that.
local function reflect()
    local camera, round = Camera.main, math.rad(face)
    local node, out = camera.transform, Vector3(math.sin(round), 0, math.cos(round))
    local from, ahead = node.position, node.forward
    local before, turned = (from.x - place.x) * out.x + (from.z - place.z) * out.z, ahead.x * out.x + ahead.z * out.z
    look.transform.position, look.transform.forward = from - out * (2 * before), ahead - out * (2 * turned)
    look.fieldOfView, look.near = camera.fieldOfView, math.max(0.1, before)
end

local function show(isSeen)
    if isSeen and not look then
        look = SceneObject("Eye of the mirror"):add(Camera)
        look.clear, look.background, look.shadows, look.postProcessing = CameraClear.colour, "#00000000", false, false
        look.far, look.layers = 20, UT_Layer.MASK_PLAYER | UT_Layer.MASK_GROUND
        look.occlusionCulling = false                   -- what stands behind the glass is before it
    end
    if isSeen then
        local target = look.target
        if not target or target.width ~= Screen.width or target.height ~= Screen.height then
            look.target = RenderTexture(Screen.width, Screen.height, TextureFormat.rgba8, true)
        end
        glass:setTexture("_Her", look.target)
        reflect()
    end
    look.sceneObject.active = isSeen
    glass:setFloat("_HasHer", isSeen and 1 or 0)
end

function mirror.update()
    if not mirror.isOpen then return end
    reflect()
    if Input.isDown(Key.mouseLeft) and not plate.rect:contains(Input.mousePosition) then hero.face = hero.face - Input.mouseMovement.x * 0.5 end
end

function mirror.init()
    local object = Asset.load("town/mirror", ObjectTemplate):instantiate()
    object.transform.position, object.transform.eulerAngles = { x, y, z }, { 0, face, 0 }
    place, beside = object.transform:toWorld { 0, 0, 0.03 }, object.transform:toWorld { -0.4, 0, 1.1 }
    local before = object.transform:toWorld { 0, 0, 0.3 }
    local thing = { place = { x = before.x, y = y, z = before.z }, height = 1.7, reach = 1.6, says = function() return "look" end, use = mirror.open }
    things.add(thing)
    sight.addThing(thing, object, { 0, 1, 0 }, { 0.9, 1.9, 0.3 })
end

function mirror.open()
    if not page then build() end
    windows.cover(mirror)
    page.active = true
    if not hero.stand(beside.x, hero.y, beside.z, face) then hero.face = face end
    mirror.before = { eye.yaw, eye.pitch, eye.away }
    eye.yaw, eye.pitch, eye.away, eye.aside = face - 180 + aslant, 5, away, ui.phone and -0.45 or 0
    eye.isListening = true                              -- who covers her or the glass gives way
    figure.keepSeen(hero, place, view.placeOf(Vector3(hero.x, hero.y, hero.z), eye.yaw, 0, away))
    show(true)
end

function mirror.leave()
    windows.uncover(mirror)
    page.active = false
    eye.yaw, eye.pitch, eye.away, eye.aside = mirror.before[1], mirror.before[2], mirror.before[3], 0
    eye.isListening = false
    figure.keepSeen(hero)
    show(false)
end

return mirror
