-- One page that fits a phone, a tablet, a monitor and a very wide one. It goes from one to the next, or follows its corner when that is pulled.
local ui = require "bay.ui"

local screens <const> = { { "Phone", 420, 900 }, { "Tablet", 1180, 860 }, { "Monitor", 1600, 900 }, { "Very wide", 1840, 788 } }
local rest <const>, move <const>, narrow <const> = 2.2, 0.8, 700              -- seconds; below this width the menu goes
local cards <const> = {
    { "Pier", "Boats leave at six and at noon.", "#2B5F8A", "Boat" },
    { "Lighthouse", "Ninety-eight steps, and then the whole bay at once.", "#C8563C", "Lantern" },
    { "Tea house", "Quiet until dusk.", "#8A5A3C", "Cup" },
    { "Beach", "Shells in the morning, before the gulls are up.", "#8D8A86", "Snail" },
    { "Market", "Fish on the left, news on the right, everything else in between.", "#9DB35A", "Fish" },
    { "Tower", "The bell rings on the hour.", "#5C7F5B", "Bell" },
    { "Rope walk", "Whatever holds a boat is made here.", "#3FA7A3", "Rope" },
    { "Gull rock", "Two hundred nests, and one feather for you.", "#A9A7C4", "Feather" }
}

local pictures = {}
for _, bundle in ipairs(Bundle.all) do for _, picture in ipairs(bundle:loadAll(Sprite, "ui/things")) do pictures[picture.name] = picture end end

local axes = { both = Axes.both, width = Axes.width, height = Axes.height, none = Axes.none }

local function makePlate(above, colour)
    local plate = SceneObject("Plate", above):add(Image)
    plate.sprite, plate.kind, plate.colour = Asset.load("UI/Plate", Sprite), ImageKind.sliced, colour
    return plate
end

local function text(above, says, size, colour, align)
    local label = SceneObject("Text", above):add(Label)
    label.text, label.fontSize, label.colour, label.align, label.pointerTarget = says, size, colour or ui.paper, align or TextAlign.left, false
    return label
end

-- How large something wants to be; -1: no wish.
local function wants(one, width, height, stretchX, stretchY)
    local element = one.sceneObject:get(LayoutElement) or one.sceneObject:add(LayoutElement)
    element.minSize, element.preferredSize, element.flexibleSize = { width, height }, { width, height }, { stretchX or -1, stretchY or -1 }
    return one
end

local function margin(all, top)
    local padding = Padding()
    padding.left, padding.right, padding.top, padding.bottom = all, all, top or all, all
    return padding
end

local function makeLine(above, isColumn, spacing, expand)
    local line = (above.childCount and SceneObject("Line", above) or above):add(LineLayout)
    line.vertical, line.spacing, line.controlSize, line.expand = isColumn, spacing, axes.both, expand or axes.none
    return line
end

local function makeButton(above, says)
    local button = Asset.load("UI/Button", ObjectTemplate):instantiate(above):get(Button)
    button.sceneObject:getBelow(Label).text = says
    return button
end

-- ---- the page

local home = Scene.findObject("Page")
local canvas = home:getAbove(Canvas)

-- All the screens, faintly, behind the one that is shown.
for _, screen in ipairs(screens) do
    local frame = SceneObject(screen[1], home.transform):add(UIRect)
    frame.size = { screen[2], screen[3] }
    for side = 1, 4 do
        local edge, x, y = SceneObject("Edge", frame):add(Image), side == 1 and 0 or side == 2 and 1, side == 3 and 0 or side == 4 and 1
        edge.colour, edge.pointerTarget = "#4A5878", false
        edge.transform:setAnchors({ x or 0, y or 0 }, { x or 1, y or 1 })
        edge.transform.sizeDelta = { x and 2 or 0, y and 2 or 0 }
    end
    local name = text(frame, screen[1], 16, ui.quiet)
    name.transform:setAnchors({ 0, 1 }, { 0, 1 })
    name.transform.pivot = { 0, 1 }
    name.transform.size, name.transform.anchoredPosition = { 200, 20 }, { 12, -1 }
end
local page = makePlate(home.transform, "#1C2333").transform
local rows = makeLine(page.sceneObject, true, 16, axes.width)
rows.padding = margin(24, 20)

local head = wants(makeLine(page, false, 16), -1, 56, 1)
head.childAlign = Align.middleLeft
wants(text(head.transform, "Lantern Bay", 28), -1, -1, 1).wrap = false
local size = text(head.transform, "", 20, ui.quiet, TextAlign.right)
size.wrap = false

local body = wants(makeLine(page, false, 16, axes.height), -1, -1, 1, 1)
body.childAlign = Align.upperLeft
local menu = wants(makeLine(body.transform, true, 8, axes.width), 220, -1, 0)
menu.childAlign = Align.upperLeft
for _, entry in ipairs { "Places", "People", "Boats", "Letters", "Settings" } do wants(makeButton(menu.transform, entry), -1, 48) end

local list = wants(Asset.load("UI/ScrollView", ObjectTemplate):instantiate(body.transform):get(ScrollView), -1, -1, 1, 1)
list.content.sceneObject:get(LineLayout):destroyNow()
local grid = list.content.sceneObject:add(GridLayout)
grid.spacing, grid.padding = { 12, 12 }, margin(4)
for _, one in ipairs(cards) do
    local card = makePlate(grid.transform, ui.slate)
    makeLine(card.sceneObject, true, 8, axes.width).padding = margin(12)
    local picture = SceneObject("Picture", wants(makePlate(card.transform, one[3]), -1, 72).transform):add(Image)
    picture.sprite, picture.transform.size = pictures[one[4]], { 64, 64 }
    text(card.transform, one[1], 20, ui.accent)
    wants(text(card.transform, one[2], 16), -1, -1, -1, 1)
end

local foot = wants(makeLine(page, false, 12), -1, 48, 1)
foot.childAlign = Align.middleRight
wants(text(foot.transform, "Pull the corner", 16, ui.quiet), -1, -1, 1)
wants(makeButton(foot.transform, "Go"), 140, 48)

-- ---- its corner

local corner, isPulled, time = SceneObject("Corner", page):add(Image), false, 0
corner.sprite, corner.colour = Asset.load("UI/Round", Sprite), ui.accent
corner.sceneObject:add(LayoutElement).ignoreLayout = true
corner.transform:setAnchors({ 1, 0 }, { 1, 0 })
corner.transform.size, corner.transform.anchoredPosition = { 28, 28 }, { 0, 0 }
corner.sceneObject:add(PointerTrigger):on(PointerEventKind.drag):add(function(pointer)
    local at = home.transform:fromScreen(pointer.position)
    isPulled, page.size = true, { math.max(360, math.min(1880, at.x * 2)), math.max(480, math.min(1040, -at.y * 2)) }
end)

local function follow()
    time = (time + Time.realDelta) % (#screens * (rest + move))
    local now = math.floor(time / (rest + move))
    local part = math.max(0, math.min(1, (time % (rest + move) - rest) / move))
    part = part * part * (3 - 2 * part)
    local from, to = screens[now + 1], screens[(now + 1) % #screens + 1]
    page.size = { from[2] + (to[2] - from[2]) * part, from[3] + (to[3] - from[3]) * part }
    local isTall = Screen.height > Screen.width          -- there each page takes the whole width
    canvas.referenceSize = isTall and { page.size.x + 48, page.size.y + 48 } or { 1920, 1080 }
end

local function name()
    for _, screen in ipairs(screens) do if math.abs(screen[2] - page.size.x) + math.abs(screen[3] - page.size.y) < 1 then return screen[1] .. "  " end end
    return ""
end

function Update()
    if not isPulled then follow() end
    local isNarrow = page.size.x < narrow
    menu.sceneObject.active = not isNarrow
    -- As many columns as fit, which share the whole width.
    local width = grid.transform.size.x - 8
    local columns = math.max(1, (width + 12) // (isNarrow and 300 or 252))
    grid.cellSize = { math.floor((width + 12) / columns - 12), 212 }
    size.text = isNarrow and name() or ("%s%d × %d"):format(name(), math.floor(page.size.x), math.floor(page.size.y))
end
