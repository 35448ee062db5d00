-- Which control has the focus of keys and gamepad, in whatever lies in front: they go from one to the next one that way, and a frame shows which
-- one is meant. Before they have gone anywhere it is the coloured one. Whatever can be tapped is found by itself, also in lists, which scroll
-- along. A mouse needs no frame.
local ui, keys = require "bay.ui", require "bay.keys"

local focus = {}
local ways <const> = { Up = { 0, 1 }, Down = { 0, -1 }, Left = { -1, 0 }, Right = { 1, 0 } }
local frame, chosen, page
local spot <const> = {}                                 -- where the chosen one is

local function middle(rect)
    local at, size, scale, pivot = rect.position, rect.size, rect.worldScale, rect.pivot
    return at.x + (0.5 - pivot.x) * size.x * scale.x, at.y + (0.5 - pivot.y) * size.y * scale.y
end

-- A row of a list is seen whole.
local function bringIntoView(rect)
    local list = rect.sceneObject:getAbove(ScrollView)
    if not list or not list.content then return end
    local row, view = rect, list.viewport or list.transform
    while row.parent ~= list.content do
        row = row.parent
        if not row then return end
    end
    local hidden = list.content.size.y - view.size.y
    if hidden <= 0 then return end
    local _, at = middle(row)
    local _, centre = middle(view)
    local scale = view.worldScale.y
    local room = (view.size.y - row.size.y) / 2
    local away = (at - centre) / scale
    local past = away > room and away - room or away < -room and away + room or 0
    if past ~= 0 then list.position = { list.position.x, list.position.y + past / hidden } end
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
    spot.x, spot.y = middle(control.transform)
end

local function find(above)
    local all = {}
    for _, control in ipairs(above.sceneObject:getAllBelow(Selectable)) do
        if not control.sceneObject:get(ScrollBar) then all[#all + 1] = control end
    end
    return all
end

-- A list that was filled anew has put its rows elsewhere: what stands in the place of the chosen one is chosen now.
local function stay(above)
    local x, y = middle(chosen.transform)
    if math.abs(x - spot.x) + math.abs(y - spot.y) < 4 then return end
    local best, least = chosen, math.huge
    for _, control in ipairs(find(above)) do
        local toX, toY = middle(control.transform)
        local away = (toX - spot.x) ^ 2 + (toY - spot.y) ^ 2
        if away < least then best, least = control, away end
    end
    choose(best)
end

-- Where keys begin on a page: at what its colour offers.
local function first(all)
    for _, control in ipairs(all) do if control.sceneObject.name == "First" then return control end end
end

-- The nearest one that way, if there is any; those straight ahead count as nearer.
local function next(all, from, way)
    local x, y = middle(from.transform)
    local best, least = from, math.huge
    for _, control in ipairs(all) do
        local toX, toY = middle(control.transform)
        local along, across = (toX - x) * way[1] + (toY - y) * way[2], math.abs((toX - x) * way[2]) + math.abs((toY - y) * way[1])
        if along > 1 and along + across * 2 < least then best, least = control, along + across * 2 end
    end
    return best
end

local function press(object)
    local button, toggle, list, field = object:get(Button), object:get(Toggle), object:get(DropDown), object:get(InputField)
    if button then button.clicked:raise()
    elseif toggle then toggle.isOn = not toggle.isOn
    elseif list then list.value = (list.value + 1) % #list.options
    elseif field then field.hasFocus = true end
end

-- What has several values changes in its place.
local function turn(object, way)
    local slider, list = object:get(Slider), object:get(DropDown)
    if slider then slider.value = slider.value + way * 0.1 elseif list then list.value = (list.value + way) % #list.options end
    return slider or list
end

-- The one with the frame, while that is seen.
local function framed(above)
    return page == above and chosen:alive() and frame:alive() and frame.sceneObject.activeInTree and chosen or nil
end

-- Keys begin anew: something else has opened, or a mouse is in the hand.
function focus.forget() if frame and frame:alive() then frame.sceneObject.active = false end end

-- Once a frame, with the transform above all that can be chosen.
function focus.read(above)
    if Input.mouseMovement.x ~= 0 then focus.forget() end
    if framed(above) then stay(above) end
    for name, way in pairs(ways) do
        local now = framed(above)
        if keys.went(name) and not (now and now.canInteract and way[1] ~= 0 and turn(now.sceneObject, way[1])) then
            local all = find(above)
            local from = now or first(all)
            local to = from and next(all, from, way) or all[1]
            if to then page = above; choose(to) end
        end
    end
    local meant = keys.went "Choose" and (framed(above) or first(find(above)))
    if meant and meant.canInteract then press(meant.sceneObject) end
end

return focus
