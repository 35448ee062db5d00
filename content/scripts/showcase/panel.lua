-- A small panel with a title, lines of names and values, words to click, and values to drag:
--     local panel = Panel("Title", "speed", "height")
--     panel:show(12, "3 m")
--     local mark = panel:link("Stop", function() … end)
--     mark(true)
--     panel:slider(0.5, function(value) … end)
local Panel = {}
Panel.__index = Panel

local ink, text, accent, night <const> = "#1C2333E6", "#F4EFE6", "#FFB45A", "#141A28"
local plain <const> = Colour(0.92, 0.92, 0.92)

-- Keeps to the upper left corner of what is above.
local function pin(rect, x, y, width, height)
    rect:setAnchors({ 0, 1 }, { 0, 1 })
    rect.pivot = { 0, 1 }
    rect.size = { width, height }
    rect.anchoredPosition = { x, -y }
end

local function makeElement(above, class, x, y, width, height)
    local element = SceneObject("element", above):add(class)
    pin(element.rect, x, y, width, height)
    return element
end

local function makeLabel(panel, words, size, colour, align)
    local label = makeElement(panel.ground.transform, Label, 24, panel.height, 260, size * 1.4)
    label.text, label.fontSize, label.colour, label.align = words, size, colour, align or TextAlign.left
    return label
end

local function grow(panel, by)
    panel.height = panel.height + by
    panel.ground.rect.size = { 308, panel.height + 16 }
end

function Panel.new(_, title, ...)
    local canvas = SceneObject(title):add(Canvas)
    canvas.referenceSize = { 1920, 1080 }
    local panel = setmetatable({ canvas = canvas, ground = makeElement(canvas.transform, Image, 32, 32, 308, 80), height = 16, values = {}, shown = {} }, Panel)
    panel.ground.sprite, panel.ground.kind, panel.ground.colour = Asset.load("UI/Plate", Sprite), ImageKind.sliced, ink
    makeLabel(panel, title, 28, text)
    grow(panel, 48)
    for _, name in ipairs { ... } do panel:line(name) end
    return panel
end

local function makeButton(panel, words, x, y, width, action)
    local button = Asset.load("UI/Button", ObjectTemplate):instantiate(panel.ground.transform):get(Button)
    pin(button.transform, x, y, width, 28)
    local says = button.transform:find "Text".sceneObject:get(Label)           -- also while the panel is hidden
    says.text, says.fontSize, says.wrap, says.rect.sizeDelta = words, 18, false, { -8, 0 }
    button.normalTint = plain                           -- small as they are, they stand out from the dark plate
    button.clicked:add(action)
    return button, says
end

-- One more name with a value. With an action a short name is a button. Returns its number.
function Panel:line(name, colour, action)
    if action then makeButton(self, name, 24, self.height + 2, 80, action) else makeLabel(self, name, 20, colour or text) end
    self.values[#self.values + 1] = makeLabel(self, "", 20, colour or accent, TextAlign.right)
    grow(self, 32)
    return #self.values
end

-- One value for each name, in their order. Only what has changed is written.
function Panel:show(...)
    for i, value in ipairs { ... } do self:set(i, value) end
end

function Panel:set(i, value)
    if self.shown[i] ~= value then
        self.shown[i], self.values[i].text = value, tostring(value)
    end
end

-- A value from 0 to 1. Returns the slider, for what changes by itself.
function Panel:slider(value, changed)
    local slider = Asset.load("UI/Slider", ObjectTemplate):instantiate(self.ground.transform):get(Slider)
    pin(slider.transform, 24, self.height, 260, 32)
    slider.value = value
    slider.changed:add(changed)
    grow(self, 48)
    return slider
end

-- Two short ones share a line. Returns what shows whether it is on.
function Panel:link(words, action)
    local isShort = utf8.len(words) <= 11
    local free = isShort and self.free                  -- the room beside the last short one
    local button, says = makeButton(self, words, free and 156 or 24, free or self.height + 2, isShort and 128 or 260, action)
    if isShort then self.free = not free and self.height + 2 or nil end
    if not free then grow(self, 32) end

    local ground, wasOn = button.targetGraphic.colour, false
    return function(isOn)
        if isOn == wasOn then return end
        wasOn = isOn
        button.targetGraphic.colour, says.colour = isOn and accent or ground, isOn and night or text
    end
end

-- What a colour of the scene means.
function Panel:key(words, colour)
    makeElement(self.ground.transform, Image, 24, self.height + 6, 16, 16).colour = colour
    makeLabel(self, words, 20, text).rect.anchoredPosition = { 52, -self.height }
    grow(self, 32)
end

function Panel:move(x, y)
    self.ground.rect.anchoredPosition = { x, -y }
end

function Panel:close()
    self.canvas.sceneObject:destroy()
end

return setmetatable(Panel, { __call = Panel.new })
