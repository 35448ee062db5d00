-- Buttons and other controls are chosen by keys or a gamepad, in whatever lies in front. A frame shows which control has the focus, and each key moves it to
-- the next control that way. Before the first key the coloured one has it. Whatever can be tapped is found by itself, also in lists, which scroll along. A
-- mouse needs no frame.
local ui, keys = require "bay.ui", require "bay.keys"

local focus = {}
local ways <const> = {
    Up = { x = 0, y = 1 }, Down = { x = 0, y = -1 },
    Left = { x = -1, y = 0 }, Right = { x = 1, y = 0 },
}
local frame
local chosen                                            -- the control that has the focus
local page                                              -- the transform that focus.read was given when it was chosen
local chosenPlace <const> = {}                          -- where the middle of that control was on the screen

-- Where the middle of a control is on the screen.
local function middleOf(rect)
    local place, size, scale, pivot = rect.position, rect.size, rect.worldScale, rect.pivot
    return place.x + (0.5 - pivot.x) * size.x * scale.x, place.y + (0.5 - pivot.y) * size.y * scale.y
end

-- Scrolls the list that a control is in, if any, until its row is seen whole.
local function bringIntoView(rect)
    local list = rect.sceneObject:getAbove(ScrollView)
    if not list or not list.content then return end
    local row, view = rect, list.viewport or list.transform
    while row.parent ~= list.content do
        row = row.parent
        if not row then return end
    end
    local hidden = list.content.size.y - view.size.y    -- how much of the list isn't seen
    if hidden <= 0 then return end
    local _, rowY = middleOf(row)
    local _, viewY = middleOf(view)
    local up = (rowY - viewY) / view.worldScale.y       -- how far the row is above the middle of the view
    local room = (view.size.y - row.size.y) / 2         -- how far the row can be from there, up or down, and still be seen whole
    local past = 0                                      -- how much farther it is
    if up > room then past = up - room
    elseif up < -room then past = up + room end
    if past ~= 0 then list.position = { list.position.x, list.position.y + past / hidden } end          -- 0 is the end of the list, 1 its beginning
end

local function choose(control)
    chosen = control
    if not frame or not frame:alive() then
        frame = SceneObject("Chosen", control.transform):add(Image)
        frame.sprite, frame.kind, frame.colour, frame.pointerTarget = Asset.load("UI/Frame", Sprite), ImageKind.sliced, ui.accent, false
    end
    frame.transform:setParent(control.transform)
    frame.transform:fill(-6)
    frame.sceneObject.active = true
    bringIntoView(control.transform)
    chosenPlace.x, chosenPlace.y = middleOf(control.transform)
end

local function findControls(above)
    local all = {}
    for _, control in ipairs(above.sceneObject:getAllBelow(Selectable)) do
        if not control.sceneObject:get(ScrollBar) then all[#all + 1] = control end
    end
    return all
end

-- A list that was filled anew has put its rows elsewhere: what stands in the place of the chosen one is chosen now.
local function stay(above)
    local x, y = middleOf(chosen.transform)
    local pixelsMoved = math.abs(x - chosenPlace.x) + math.abs(y - chosenPlace.y)
    if pixelsMoved < 4 then return end
    local nearest, least = chosen, math.huge
    for _, control in ipairs(findControls(above)) do
        local toX, toY = middleOf(control.transform)
        local away = (toX - chosenPlace.x) ^ 2 + (toY - chosenPlace.y) ^ 2
        if away < least then nearest, least = control, away end
    end
    choose(nearest)
end

-- Where keys begin on a page: at the coloured control, whose object is named "First".
local function findFirst(controls)
    for _, control in ipairs(controls) do if control.sceneObject.name == "First" then return control end end
end

-- The nearest control that way, or the same one if there is none. Those straight ahead count as nearer.
local function findNext(controls, from, way)
    local x, y = middleOf(from.transform)
    local nearest, least = from, math.huge
    for _, control in ipairs(controls) do
        local toX, toY = middleOf(control.transform)
        local dx, dy = toX - x, toY - y
        local along, across = dx * way.x + dy * way.y, math.abs(dx * way.y) + math.abs(dy * way.x)
        local counts = along + across * 2
        if along > 1 and counts < least then nearest, least = control, counts end
    end
    return nearest
end

local function press(object)
    local button, toggle, choice, field = object:get(Button), object:get(Toggle), object:get(DropDown), object:get(InputField)
    if button then button.clicked:raise()
    elseif toggle then toggle.isOn = not toggle.isOn
    elseif choice then choice.value = (choice.value + 1) % #choice.options
    elseif field then field.hasFocus = true end
end

-- Changes the value of a slider or a drop-down, up with a step of 1 and down with -1. False when the control has no such value.
local function changeValue(control, step)
    if step == 0 or not control.canInteract then return false end
    local slider, choice = control.sceneObject:get(Slider), control.sceneObject:get(DropDown)
    if slider then slider.value = slider.value + step * 0.1 elseif choice then choice.value = (choice.value + step) % #choice.options end
    return slider ~= nil or choice ~= nil
end

-- The control with the frame, while the frame is seen.
local function findFramed(above)
    local isSeen = page == above and chosen:alive() and frame:alive() and frame.sceneObject.activeInTree
    return isSeen and chosen or nil
end

local function go(above, way)
    local framed = findFramed(above)
    if framed and changeValue(framed, way.x) then return end
    local controls = findControls(above)
    local from = framed or findFirst(controls)
    local to = from and findNext(controls, from, way) or controls[1]
    if not to then return end
    page = above
    choose(to)
end

-- Takes the frame away: something else has opened, or a mouse is in the hand.
function focus.forget() if frame and frame:alive() then frame.sceneObject.active = false end end

-- Once a frame, with the transform above all that can be chosen.
function focus.read(above)
    if Input.mouseMovement:length() > 0 then focus.forget() end
    if findFramed(above) then stay(above) end
    for name, way in pairs(ways) do if keys.went(name) then go(above, way) end end
    if not keys.went "Choose" then return end
    local meant = findFramed(above) or findFirst(findControls(above))
    if meant and meant.canInteract then press(meant.sceneObject) end
end

return focus
