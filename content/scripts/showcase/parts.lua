-- What the pages of the showcases "controls" and "lists" are put together of.
local ui, pages = require "bay.ui", require "bay.pages"

local parts, drawn, named = { updates = {} }, {}, {}
for _, bundle in ipairs(Bundle.all) do
    for _, picture in ipairs(bundle:loadAll(Sprite, "ui/things")) do drawn[#drawn + 1], named[picture.name] = picture, picture end
end
table.sort(drawn, function(a, b) return a.name < b.name end)

-- Pictures of things, by number and by name.
parts.drawn, parts.named = drawn, named

function parts.text(above, says, size, x, y, width, colour, align)
    local label = ui.label(above, size, x, y, width, colour, align)
    label.text = says
    return label
end

function parts.panel(above, title, x, y, width, height)
    local plate = ui.plate(above, x, y, width, height, "#1C2333")
    parts.text(plate.transform, title, 24, 28, 20, width - 56)
    return plate.transform
end

function parts.image(above, sprite, x, y, size)
    local image = ui.pin(SceneObject("Picture", above):add(Image), x, y, size, size)
    image.sprite = sprite
    return image
end

-- The same held by its middle, for what changes its size.
function parts.button(above, sprite, x, y, size)
    local image = parts.image(above, sprite, x, y, size)
    image.transform.pivot, image.transform.anchoredPosition = { 0.5, 0.5 }, { x + size / 2, -y - size / 2 }
    return image
end

-- Calls it in every frame while its page is shown.
function parts.update(page, call) parts.updates[#parts.updates + 1] = { page = page.sceneObject, call = call } end

-- Pages that tabs lead to: each a name and what fills it.
function parts.pages(canvas, all)
    local sheets, names = {}, {}
    for number, one in ipairs(all) do
        sheets[number] = ui.pin(SceneObject("Sheet " .. number, canvas):add(UIRect), 64, 156, 1792, 860)
        names[number] = function(label) label.text = one[1] end
        for i = 2, #one do one[i](sheets[number].transform) end
    end
    local row = ui.pin(SceneObject("Pages", canvas):add(UIRect), 64, 88, 1000, 48)
    local tabs = pages.new(row, names, function(number) for i, sheet in ipairs(sheets) do sheet.sceneObject.active = i == number end end)
    tabs.choose(1)
    parts.leaf(tabs)
end

-- Leafs through the pages once, unless somebody takes the mouse.
function parts.leaf(tabs)
    local since, isTaken = 0, false
    parts.updates[#parts.updates + 1] = { page = Scene.findObject "Canvas", call = function(delta)
        isTaken, since = isTaken or Input.mouseMovement.x ~= 0 or Input.wentDown(Key.anyKey), since + delta
        if isTaken or since < 0.9 then return end
        since = 0
        tabs.turn(1)
        isTaken = tabs.number == 1
    end }
end

function parts.step(delta) for _, one in ipairs(parts.updates) do if one.page.activeInTree then one.call(delta) end end end

return parts
