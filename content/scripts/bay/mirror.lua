-- The mirror beside the tea house: what the player chooses there she has on at once, and the next time too.
-- She steps before it, and is seen as from the glass; she can be turned. Nobody stands before or beside her meanwhile.
local hero, things, looks, ui, words = require "bay.hero", require "bay.things", require "bay.looks", require "bay.ui", require "bay.words"
local eye, windows, sight = require "bay.eye", require "bay.windows", require "bay.sight"
local sightline, view, quality = require "bay.sightline", require "bay.view", require "bay.quality"

local mirror = {
    isOpen = false,                                     -- set by "windows.cover" and "windows.uncover"
    hidesSigns = true,                                  -- names, small map and bar: "bay.windows" hides them meanwhile
}
local rows <const> = { "skin", "hair", "hat", "top", "legs", "over" }   -- what can be chosen
local metresBefore <const> = 4                          -- from the glass to where she stands
local degreesAside <const> = 27                         -- that she stands beside the middle of the glass, as seen from there
local metresToCamera <const> = 3.5                      -- from her
local aloneWithin <const> = 2                           -- metres behind her, as seen from the glass, up to which nobody else is seen
local showsWithin <const> = 9                           -- metres from the camera within which the glass shows anything
local standPlace                                        -- where she stands
local glassYaw                                          -- where the glass looks, in degrees
local glass                                             -- shows all that is before it
local glassForPeople                                    -- shows only people, in its place
local page                                              -- what is seen only while the mirror is open
local plate                                             -- the panel on it

-- The place in the wardrobe's list of what she wears in a slot. "False" in that list is nothing to wear.
local function numberWorn(slot)
    for number, name in ipairs(looks.wardrobe[slot]) do
        if name == (hero.figure.look[slot] or false) then return number end
    end
    return 1
end

-- Step: 1 puts on the next thing in the wardrobe, -1 the one before.
local function change(slot, step)
    local choice = looks.wardrobe[slot]
    local name = choice[(numberWorn(slot) - 1 + step) % #choice + 1]
    looks.keep(slot, name)
    hero.figure:wear(slot, name or nil)
end

local function buildPanel()
    local canvas = ui.canvas("Mirror", 60, ui.phone)
    page = canvas.sceneObject
    plate = ui.plate(canvas.transform, 96, 0, 420, 176 + #rows * 64, ui.ink, { 0, 0.5 })
    for number, slot in ipairs(rows) do
        local top = number * 64 - 24
        ui.text(plate.transform, slot, 24, 120, top + 12, 180, nil, TextAlign.centre)
        for _, step in ipairs { -1, 1 } do
            local button = ui.button(plate.transform, "done", step < 0 and 40 or 324, top, 56, function() change(slot, step) end)
            local label = button.sceneObject:getBelow(Label)
            words.unfollow(label)                       -- an arrow in place of "done"
            label.text = step < 0 and "‹" or "›"
        end
    end
    ui.button(plate.transform, "done", 40, 64 + #rows * 64, 340, mirror.leave, true)
    mirror.inside = plate.transform                     -- for "bay.windows": keys and pad choose in there
end

-- The glass is on only while the player can see it, since all that it shows is drawn once more. On a slow machine it shows only people.
local function switchGlass()
    local camera = Camera.main.transform
    local place = camera:toLocal(glass.transform.position)
    local isNear = place.x ^ 2 + place.y ^ 2 + place.z ^ 2 < showsWithin ^ 2
    local isAhead = place.z > 0
    local isFromFront = glass.transform:toLocal(camera.position).x > 0
    local isSeen = isNear and isAhead and isFromFront
    local showsAll = quality.number() > 2
    glass.active, glassForPeople.active = isSeen and showsAll, isSeen and not showsAll
end

function mirror.update()
    switchGlass()
    if not mirror.isOpen then return end
    if Input.isDown(Key.mouseLeft) and not plate.rect:contains(Input.mousePosition) then
        hero.turnTo(hero.face - Input.mouseMovement.x * 0.5)          -- half a degree for each pixel
    end
end

function mirror.init()
    local object = Scene.findObject "Mirror"
    glass, glassForPeople = object.transform:find "Glass".sceneObject, object.transform:find "Glass for people alone".sceneObject
    local aside = math.rad(degreesAside)
    standPlace = object.transform:toWorld { metresBefore * math.sin(aside), 0, metresBefore * math.cos(aside) }
    glassYaw = object.transform.eulerAngles.y
    local before = object.transform:toWorld { 0, 0, 0.3 }
    local thing = {
        place = { x = before.x, y = before.y, z = before.z }, height = 1.7, reach = 1.6,
        says = function() return "look" end, use = mirror.open,
    }
    things.add(thing)
    sight.addThing(thing, object, { 0, 1, 0 }, { 0.9, 1.9, 0.3 })
end

function mirror.open()
    if not page then buildPanel() end
    windows.cover(mirror)
    page.active = true
    local yaw = glassYaw + degreesAside
    local isBeforeGlass = hero.stand(standPlace.x, hero.y, standPlace.z, yaw - 180)
    if not isBeforeGlass then hero.turnTo(yaw - 180) end
    eye.hold { yaw = yaw, pitch = 5, away = metresToCamera, aside = ui.phone and -0.45 or -0.3 }
    sightline.keepSeen(hero, nil, view.lensAt(Vector3(hero.x, hero.y, hero.z), yaw, 0, metresToCamera), nil, aloneWithin)
end

function mirror.leave()
    windows.uncover(mirror)
    page.active = false
    eye.letGo()
    sightline.keepSeen(hero)
end

return mirror
