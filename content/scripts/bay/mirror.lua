-- The mirror beside the tea house: what the player chooses there she has on at once, and the next time too.
-- She steps before it, and is seen as from the glass; she can be turned. Nobody stands before or beside her meanwhile.
local hero, things, looks, ui, words = require "bay.hero", require "bay.things", require "bay.looks", require "bay.ui", require "bay.words"
local eye, windows, sight = require "bay.eye", require "bay.windows", require "bay.sight"
local figure, view, quality = require "bay.figure", require "bay.view", require "bay.quality"

local mirror = { isOpen = false, isWhole = true }
local rows <const> = { "skin", "hair", "hat", "top", "legs", "over" }
local aslant <const>, stands <const>, views <const> = 27, 4.0, 3.5      -- degrees beside the way out of the glass; metres from it, and from the camera
local alone <const> = 2                                 -- metres round her that are hers
local sees <const> = 9                                  -- metres from which the glass shows who stands before it
local page, plate, spot, face                           -- spot: where she stands; face: where the glass looks, in degrees
local glass, dim                                        -- its own eye, and one that sees only people

local function numberWorn(place)
    for number, name in ipairs(looks.wardrobe[place]) do
        if name == (hero.figure.look[place] or false) then return number end
    end
    return 1
end

local function change(place, way)
    local choice = looks.wardrobe[place]
    local name = choice[(numberWorn(place) - 1 + way) % #choice + 1]
    looks.keep(place, name)
    hero.figure:wear(place, name or nil)
end

local function buildPanel()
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

-- It sees only whoever could see that. All it looks at is drawn once more: where the machine has no time for that, people alone.
local function openGlass()
    local camera = Camera.main.transform
    local at = camera:toLocal(glass.transform.position)
    local isSeen = at.z > 0 and at.x ^ 2 + at.y ^ 2 + at.z ^ 2 < sees ^ 2
        and glass.transform:toLocal(camera.position).x > 0
    local isRich = quality.number() > 2
    glass.active, dim.active = isSeen and isRich, isSeen and not isRich
end

function mirror.update()
    openGlass()
    if not mirror.isOpen then return end
    if Input.isDown(Key.mouseLeft) and not plate.rect:contains(Input.mousePosition) then
        hero.turnTo(hero.face - Input.mouseMovement.x * 0.5)
    end
end

function mirror.init()
    local object = Scene.findObject "Mirror"
    glass, dim = object.transform:find "Glass".sceneObject, object.transform:find "Glass for people alone".sceneObject
    local round = math.rad(aslant)
    spot = object.transform:toWorld { stands * math.sin(round), 0, stands * math.cos(round) }
    face = object.transform.eulerAngles.y
    local before = object.transform:toWorld { 0, 0, 0.3 }
    local thing = { place = { x = before.x, y = before.y, z = before.z }, height = 1.7, reach = 1.6, says = function() return "look" end, use = mirror.open }
    things.add(thing)
    sight.addThing(thing, object, { 0, 1, 0 }, { 0.9, 1.9, 0.3 })
end

function mirror.open()
    if not page then buildPanel() end
    windows.cover(mirror)
    page.active = true
    local yaw = face + aslant
    if not hero.stand(spot.x, hero.y, spot.z, yaw - 180) then hero.turnTo(yaw - 180) end
    eye.hold { yaw = yaw, pitch = 5, away = views, aside = ui.phone and -0.45 or -0.3 }
    figure.keepSeen(hero, nil, view.placeOf(Vector3(hero.x, hero.y, hero.z), yaw, 0, views), nil, alone)
end

function mirror.leave()
    windows.uncover(mirror)
    page.active = false
    eye.letGo()
    figure.keepSeen(hero)
end

return mirror
