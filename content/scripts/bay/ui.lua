-- The pieces that all panels are made of. Places count from the upper left, in units of a screen 1080 high.
local words, sounds = require "bay.words", require "bay.sounds"

local ui = { ink = "#1C2333E6", slate = "#2A3349", paper = "#F4EFE6", quiet = "#A9A7C4", accent = "#FFB45A", night = "#141A28" }

function ui.place(element, x, y, width, height, corner)
    local rect = element.rect or element.transform
    corner = corner or { 0, 1 }
    rect:setAnchors(corner, corner)
    rect.pivot = corner
    rect.size = { width, height }
    rect.anchoredPosition = { x, -y }
    return element
end

function ui.canvas(name, order)
    local canvas = SceneObject(name):add(Canvas)
    canvas.referenceSize, canvas.sortingOrder = { 1920, 1080 }, order or 0
    canvas.sceneObject:add(UIGroup)
    return canvas
end

function ui.plate(above, x, y, width, height, colour, corner)
    local plate = SceneObject("Plate", above):add(Image)
    plate.sprite, plate.kind, plate.colour = Asset.load("UI/Plate", Sprite), ImageKind.sliced, colour or ui.ink
    return ui.place(plate, x, y, width, height, corner)
end

function ui.label(above, size, x, y, width, colour, align, corner)
    local label = SceneObject("Text", above):add(Label)
    label.fontSize, label.colour, label.align, label.pointerTarget = size, colour or ui.paper, align or TextAlign.left, false
    return ui.place(label, x, y, width, size * 1.4, corner)
end

-- A label that shows one of our words, in whatever language.
function ui.text(above, key, ...) return words.follow(ui.label(above, ...), key) end

local function control(above, class, name, x, y, width, height)
    return ui.place(Asset.load("UI/" .. name, ObjectTemplate):instantiate(above):get(class), x, y, width, height)
end

function ui.button(above, key, x, y, width, action, isFirst)
    local button = control(above, Button, "Button", x, y, width, 56)
    local label = button.sceneObject:getBelow(Label)
    label.fontSize = 24
    words.follow(label, key)
    if isFirst then
        button.targetGraphic.colour, label.colour = ui.accent, ui.night
        button.normalTint = Colour(0.94, 0.94, 0.94)        -- the full colour, a little brighter under the pointer
    end
    button.clicked:add(sounds.click)
    button.clicked:add(action)
    return button
end

function ui.slider(above, x, y, width, value, changed)
    local slider = control(above, Slider, "Slider", x, y, width, 40)
    slider.value = value
    slider.changed:add(changed)
    return slider
end

function ui.toggle(above, x, y, isOn, changed)
    local toggle = control(above, Toggle, "Toggle", x, y, 40, 40)
    toggle.sceneObject:getBelow(Label).text = ""
    toggle.isOn, toggle.targetGraphic.colour = isOn, "#7A8BB5"
    toggle.changed:add(changed)
    return toggle
end

function ui.choice(above, x, y, width, options, number, changed)
    local list = control(above, DropDown, "DropDown", x, y, width, 44)
    list:setOptions(options)
    list.value = number - 1
    list.changed:add(function(value) changed(value + 1) end)
    return list
end

return ui
