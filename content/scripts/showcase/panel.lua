-- A small panel with a title, lines of names and values, and words to click:
--     local panel = Panel("Title", "speed", "height")
--     panel:show(12, "3 m")
--     panel:link("Stop", function() … end)
local Panel = {}
Panel.__index = Panel

local ink, text, accent <const> = "#1C2333D9", "#F4EFE6", "#FFB45A"

-- An element that keeps to the upper left corner of the one above it.
local function element(above, class, x, y, width, height)
    local element = SceneObject("element", above):add(class)
    element.rect:setAnchors({ 0, 1 }, { 0, 1 })
    element.rect.pivot = { 0, 1 }
    element.rect.size = { width, height }
    element.rect.anchoredPosition = { x, -y }
    return element
end

local function label(panel, words, size, colour, align)
    local label = element(panel.ground.transform, Label, 24, panel.height, 260, size * 1.4)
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
    local panel = setmetatable({ canvas = canvas, ground = element(canvas.transform, Image, 32, 32, 308, 80), height = 16, values = {}, shown = {} }, Panel)
    panel.ground.colour = ink
    label(panel, title, 28, text)
    grow(panel, 48)
    for i, name in ipairs { ... } do
        label(panel, name, 20, text)
        panel.values[i] = label(panel, "", 20, accent, TextAlign.right)
        grow(panel, 32)
    end
    return panel
end

-- One value for each name, in their order. Only what has changed is written.
function Panel:show(...)
    for i, value in ipairs { ... } do
        if self.shown[i] ~= value then
            self.shown[i], self.values[i].text = value, tostring(value)
        end
    end
end

function Panel:link(words, action)
    label(self, ("<link=it><u>%s</u></link>"):format(words), 20, accent).linkClicked:add(action)
    grow(self, 32)
end

function Panel:move(x, y)
    self.ground.rect.anchoredPosition = { x, -y }
end

function Panel:close()
    self.canvas.sceneObject:destroy()
end

return setmetatable(Panel, { __call = Panel.new })
