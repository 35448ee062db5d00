-- The pieces that all panels are made of. Places count from the upper left, in units of a screen 1080 high.
-- "above" is always the element that a new one lies in.
local words, sounds = require "bay.words", require "bay.sounds"

local isPhone <const> = LC_OnHookHelper.IsMobile()
local leastWidth <const> = 1296                         -- units that fit on the screen at the least: in a narrow window all becomes smaller

local ui = {
    ink = "#1C2333E6",                                  -- of panels
    slate = "#2A3349",                                  -- of buttons
    paper = "#F4EFE6",                                  -- of texts
    quiet = "#A9A7C4",                                  -- of texts that matter less
    accent = "#FFB45A",                                 -- of what is chosen, or to be pressed next …
    night = "#141A28",                                  -- … and of the text on it
    told = 15000,                                       -- order of what is told for a while: over all windows
    -- How many units high a canvas is on a phone, where thumbs need more room. The fewer, the larger is all that lies on it.
    phone = isPhone and 620,
}

-- Puts an element at a place in what is above it, measured from the upper left, or from another corner: { 1, 1 } is the upper right.
function ui.pin(element, x, y, width, height, corner)
    local rect = element.rect or element.transform
    corner = corner or { 0, 1 }
    rect:setAnchors(corner, corner)
    rect.pivot = corner
    rect.size = { width, height }
    rect.anchoredPosition = { x, -y }
    rect.sceneObject.layer = UT_Layer.ID_UI             -- a click on the element is none on the world
    return element
end

-- What panels lie on. A canvas with a higher order lies over the others. Tall: its height in units, in place of 1080.
function ui.canvas(name, order, tall)
    local canvas = SceneObject(name):add(Canvas)
    canvas.referenceSize = tall and { tall * 16 / 9, tall } or { leastWidth, 1080 }
    canvas.sortingOrder = order or 0
    canvas.sceneObject:add(UIGroup)
    return canvas
end

-- Units at each side that the notch of a phone hides.
function ui.notch(canvas) return Screen.safeArea.x / canvas.scale end

-- An element as large as that part of a canvas which the notch leaves free.
function ui.room(canvas)
    local room = SceneObject("Room", canvas.transform):add(UIRect)
    room:fill(0)
    room.sceneObject:add(UISafeArea)
    return room
end

-- An image that covers all but the menu. It can't be seen until it is given a colour.
function ui.veil()
    local veil = SceneObject("Veil", ui.canvas("Veil", 80).transform):add(Image)
    veil.transform:setAnchors({ 0, 0 }, { 1, 1 })
    veil.transform.sizeDelta, veil.colour, veil.pointerTarget = { 0, 0 }, "#00000000", false
    return veil
end

-- A blurred picture of the game, to lie behind what covers it. The picture is taken anew whenever the object becomes active.
function ui.still(canvas)
    local still = SceneObject("Still", canvas.transform)
    still.active = false
    local image = still:add(RawImage)
    image.colour, image.pointerTarget = Colour(0.8, 0.8, 0.86), false
    image.transform:fill(0)
    still:add(UICaptureBlur).BlurSize = 1.6
    return still
end

function ui.plate(above, x, y, width, height, colour, corner)
    local plate = SceneObject("Plate", above):add(Image)
    plate.sprite, plate.kind, plate.colour = Asset.load("UI/Plate", Sprite), ImageKind.sliced, colour or ui.ink
    return ui.pin(plate, x, y, width, height, corner)
end

function ui.label(above, size, x, y, width, colour, align, corner)
    local label = SceneObject("Text", above):add(Label)
    label.fontSize = size
    label.colour = colour or ui.paper
    label.align = align or TextAlign.left
    label.pointerTarget = false
    return ui.pin(label, x, y, width, size * 1.4, corner)       -- high enough for one line
end

local smallThing <const> = 1                            -- metres: a sign would hide what is less tall
local halfHerWidth <const> = 0.35                       -- metres

-- A dark plate with a text, for something in the world. It is as large as the text, which has lines of at most "widest" units.
function ui.sign(above, fontSize, widest)
    local plate = ui.plate(above, 0, 0, 0, 0, ui.ink, { 0, 0 })
    local label = ui.label(plate.transform, fontSize, 0, 0, 0, ui.paper, TextAlign.centre)
    local sign = { text = "", rect = plate.transform }
    local sideEdge, highEdge = fontSize * 0.6, fontSize * 0.42  -- units round the text
    local wayOut = Vector2(0, 0)                        -- pixels that it stands aside, so that it lies on nothing that one taps
    plate.transform.pivot = { 0.5, 0 }
    plate.pointerTarget = false
    plate.sceneObject.active = false
    local rim = SceneObject("Rim", plate.transform):add(Image)  -- without it nobody sees where the plate ends before something dark
    rim.sprite, rim.kind, rim.colour, rim.pointerTarget = Asset.load("UI/Frame", Sprite), ImageKind.sliced, "#F4EFE640", false
    rim.transform:fill(0)

    function sign.set(text)
        if text == sign.text then return end
        sign.text, label.text = text, text
        plate.sceneObject.active = text ~= ""
        local room = label:measure(text, widest)
        local width = room.x + 1                        -- in exactly its own width a text may get another line
        ui.pin(label, sideEdge, highEdge, width, room.y)
        plate.transform.size = { width + sideEdge * 2, room.y + highEdge * 2 }
    end

    -- Makes the sign a button, too.
    function sign.press(action)
        plate.pointerTarget = true
        plate.sceneObject:add(PointerTrigger):on(PointerEventKind.click):add(action)
    end

    -- Puts the middle of the sign's lower edge at a point of the screen, in pixels. The sign never goes beyond the screen.
    function sign.at(x, y)
        local size, scale = plate.transform.size, plate.transform.worldScale
        local half, high = size.x * scale.x / 2, size.y * scale.y
        x = math.max(half, math.min(Screen.width - half, x))
        y = math.max(0, math.min(Screen.height - high, y))
        plate.transform.position = { x, y, 0 }
    end

    -- Puts the sign over a point of the world.
    function sign.stand(x, y, z)
        if sign.text == "" then return end
        local point = Camera.main:worldToScreen { x, y, z }
        plate.sceneObject.active = point.z > 0          -- not behind the camera
        sign.at(point.x, point.y)
    end

    -- Puts the sign under a thing so many metres tall, or under her feet where she stands before it; on nothing that one taps.
    -- The sign never lies below "lowest", a height on the screen in pixels; where it would hide a small thing there, it stands over the thing.
    function sign.under(place, tall, her, lowest)
        if sign.text == "" then return end
        local camera, size, scale = Camera.main, plate.transform.size, plate.transform.worldScale
        local foot, herFoot = camera:worldToScreen(place), camera:worldToScreen(her)
        local herSide = camera:worldToScreen(her + camera.transform.right * halfHerWidth)
        local apart = math.abs(foot.x - herFoot.x)                          -- pixels from her middle to that of the sign …
        local apartBesideHer = herSide.x - herFoot.x + size.x * scale.x / 2 -- … and as many as it takes not to lie on her
        local onHer = 1 - apart / apartBesideHer        -- how much the sign would lie on her: 1 at her middle, 0 or less beside her
        local partOfDrop = math.max(0, math.min(1, onHer / 0.25))           -- from a quarter on all the way down to her feet, before that little by little
        local drop = math.max(0, foot.y - herFoot.y) * partOfDrop
        local y = foot.y - drop - size.y * scale.y
        if y < lowest and tall < smallThing then y = camera:worldToScreen(place + Vector3(0, tall, 0)).y end
        sign.at(foot.x, math.max(lowest, y))
        wayOut = HUD_Helper.HUDWayOut(plate.transform, wayOut)              -- told its last answer, it keeps the sign on that side if it can
        local now = plate.transform.position
        sign.at(now.x + wayOut.x, now.y + wayOut.y)
    end

    return sign
end

-- A label that shows a text of "bay.words", in the player's language. What follows the key is as for ui.label.
function ui.text(above, key, ...) return words.follow(ui.label(above, ...), key) end

-- ---- controls ----

local function makeControl(above, class, name, ...) return ui.pin(Asset.load("UI/" .. name, ObjectTemplate):instantiate(above):get(class), ...) end

-- Marks a button as the chosen one, or the one to be pressed next. Unmarked it has the colour that is given, or that of all buttons.
function ui.mark(button, label, isMarked, colour)
    local unmarked = colour or ui.slate
    button.targetGraphic.colour = isMarked and ui.accent or unmarked
    label.colour = isMarked and ui.night or ui.paper
    button.normalTint = isMarked and Colour(0.94, 0.94, 0.94) or Colour(0.77, 0.77, 0.77)      -- under the pointer it becomes brighter
end

function ui.button(above, key, x, y, width, action, isFirst)
    local button = makeControl(above, Button, "Button", x, y, width, 56)
    local label = button.sceneObject:getBelow(Label)
    label.fontSize = 24
    words.follow(label, key)
    if isFirst then
        button.sceneObject.name = "First"               -- "bay.focus" knows it by that
        ui.mark(button, label, true)
    end
    button.clicked:add(sounds.click)
    button.clicked:add(action)
    return button
end

function ui.slider(above, x, y, width, value, changed)
    local slider = makeControl(above, Slider, "Slider", x, y, width, 40)
    slider.value = value
    slider.changed:add(changed)
    return slider
end

function ui.toggle(above, x, y, isOn, changed)
    local toggle = makeControl(above, Toggle, "Toggle", x, y, 40, 40)
    toggle.sceneObject:getBelow(Label).text = ""
    toggle.targetGraphic.colour = "#5C6C94"             -- also without its mark one sees that it is there
    toggle.isOn = isOn
    toggle.changed:add(changed)
    return toggle
end

-- All fields to write in, and all lists to choose from, as keys. Weak tables won't do: they may still have what is being collected, and asking that fails.
local fields = {}
local lists = {}

function ui.choice(above, x, y, width, options, number, changed)
    local list = makeControl(above, DropDown, "DropDown", x, y, width, 56)
    local option = list.transform:find "List/Viewport/Content/Item"
    list.transform:find "Caption".sceneObject:get(Label).fontSize = 24
    option:find "Text".sceneObject:get(Label).fontSize = 22
    if isPhone then option.sizeDelta = { 0, 56 } end    -- a finger is broader than a row
    list:setOptions(options)
    list.value = number - 1
    list.changed:add(function(value) changed(value + 1) end)
    lists[list] = true
    return list
end

-- Closes the list that is open, and says whether there was one. Whoever goes back closes first the list, and only then the page.
function ui.closeList()
    for list in pairs(lists) do
        if not list:alive() then lists[list] = nil
        elseif list.isOpen then
            list:close()
            return true
        end
    end
    return false
end

-- Whether the player writes in a field: then keys are letters, and nothing else.
function ui.isWriting()
    for field in pairs(fields) do
        if not field:alive() then fields[field] = nil elseif field.hasFocus then return true end
    end
    return false
end

-- A line to write in. Its hint follows the language.
function ui.field(above, hint, x, y, width)
    local field = makeControl(above, InputField, "InputField", x, y, width, 56)
    fields[field] = true
    words.follow(field.hint, hint)
    field.label.fontSize, field.hint.fontSize = 22, 22
    return field
end

return ui
