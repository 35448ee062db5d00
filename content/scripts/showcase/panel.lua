-- A small panel with a title and lines of names and values:
--     local panel = Panel("Title", "speed", "height")
--     panel:show(12, "3 m")
local Panel = {}
Panel.__index = Panel

local function label(canvas, text, size, colour, x, y, align)
    local label = SceneObject("label", canvas.transform):add(Label)
    label.text, label.fontSize, label.colour, label.align = text, size, colour, align or TextAlign.left
    label.rect:setAnchors({ 0, 1 }, { 0, 1 })
    label.rect.pivot = { 0, 1 }
    label.rect.size = { 220, size * 1.4 }
    label.rect.anchoredPosition = { x, -y }
    return label
end

local function new(_, title, ...)
    local canvas = SceneObject(title):add(Canvas)
    canvas.referenceSize = { 1920, 1080 }
    label(canvas, title, 28, "#F4EFE6", 48, 40)
    local panel = setmetatable({ values = {}, shown = {} }, Panel)
    for i, name in ipairs { ... } do
        label(canvas, name, 20, "#F4EFE6B0", 48, 60 + i * 32)
        panel.values[i] = label(canvas, "", 20, "#FFB45A", 148, 60 + i * 32, TextAlign.right)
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

return setmetatable(Panel, { __call = new })
