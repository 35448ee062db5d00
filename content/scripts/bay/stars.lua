-- The sky over the bay in three layers: all figures, one of them, and a single star. It is brought nearer with wheel, fingers, slider or keys.
local ui, words = require "bay.ui", require "bay.words"

local stars = {}

local figures <const> = Asset.rows "ui/stars"
local fading <const> = 0.35

local map, layers, tell, slider
local figure, chosenStar, wanted, age = nil, nil, nil, fading
local isTold = false

local function dot(above, x, y, size, colour)
    local image = SceneObject("Star", above):add(Image)
    image.sprite, image.colour, image.pointerTarget = Asset.load("UI/Round", Sprite), colour, false
    image.transform.size, image.transform.anchoredPosition = { size, size }, { x, y }
    return image.transform
end

local function line(above, a, b, width)
    local image = SceneObject("Line", above):add(Image)
    local dx, dy = b.x - a.x, b.y - a.y
    image.colour, image.pointerTarget = "#7E9BD166", false
    image.transform.size, image.transform.anchoredPosition = { math.sqrt(dx * dx + dy * dy), width }, { (a.x + b.x) / 2, (a.y + b.y) / 2 }
    image.transform.localEulerAngles = { 0, 0, math.deg(math.atan(dy, dx)) }
end

local function name(above, names, x, y, size)
    local label = ui.label(above, size, 0, 0, 400, "#A9A7C4", TextAlign.centre, { 0.5, 0.5 })
    words.follow(label, function(shown) shown.text = names[words.number()] end)
    label.transform.anchoredPosition = { x, y }
end

local function draw(above, one, size, thick, lines)
    local at = {}
    for number, star in ipairs(one.below) do at[number] = { x = star.x * size, y = star.y * size } end
    for from, to in one.lines:gmatch "(%d+)-(%d+)" do line(above, at[tonumber(from)], at[tonumber(to)], lines) end
    local dots = {}
    for number, place in ipairs(at) do
        dot(above, place.x, place.y, thick * 14, "#FFE9D222")
        dots[number] = dot(above, place.x, place.y, thick * (number % 3 == 0 and 6 or 4.5), "#FFF4E0")
    end
    return dots
end

-- Small stars of no name, always the same ones.
local function dust(above, count, wide, high, seed)
    local function random() seed = (seed * 16807) % 2147483647; return seed / 2147483647 end
    for _ = 1, count do
        local x, y, size = (random() - 0.5) * wide, (random() - 0.5) * high, 2 + random() * 4
        dot(above, x, y, size, ("#C8D4F0%02X"):format(40 + math.floor(random() * 120)))
    end
end

local function clear(layer) while layer.childCount > 0 do layer:child(0).sceneObject:destroyNow() end end

local function showFigure(number)
    figure = number
    clear(layers[2])
    map:ClearLayerSnapRegions(1)
    dust(layers[2], 60, 1700, 1100, number * 77)
    for i, region in ipairs(draw(layers[2], figures[number], 330, 4, 4)) do
        map:AddLayerSnapRegion(1, region, i)
        local one = figures[number].below[i]
        name(layers[2], one.name, one.x * 330, one.y * 330 - 44, 26)
    end
end

local function showStar(number)
    chosenStar = number
    clear(layers[3])
    dust(layers[3], 50, 1600, 900, figure * 10 + number)
    for size = 520, 130, -26 do dot(layers[3], 0, 0, size, "#FFD9A80B") end          -- its shine, softer outside
    dot(layers[3], 0, 0, 120, "#FFF4E0")
end

local function describe(layer)
    local language = words.number()
    local hint = LC_OnHookHelper.IsMobile() and "skyTouchHint" or Input.usesPad and "skyPadHint" or "skyHint"
    local text = layer == 0 and words[hint] or figures[figure].name[language]
    if layer == 2 then text = text .. ": " .. figures[figure].below[chosenStar].name[language] end
    tell:Play(text, 40, nil)
end

-- Above: the view that holds the layers. Text: says what is seen.
function stars.init(view, text, near)
    map, tell = view.sceneObject:get(SeasonMapInputer), text.sceneObject:get(TypewriterController)
    layers = { view:child(0), view:child(1), view:child(2) }
    dust(layers[1], 220, 2200, 1300, 5)
    for number, one in ipairs(figures) do
        local place = SceneObject(one.name[1], layers[1]):add(UIRect)
        place.anchoredPosition = { one.x, one.y }
        draw(place, one, 150, 3, 6)
        local lowest = 0
        for _, star in ipairs(one.below) do lowest = math.min(lowest, star.y) end
        name(place, one.name, 0, lowest * 150 - 66, 56)
        map:AddLayerSnapRegion(0, place, number)
    end
    slider = ui.slider(near, 0, 0, 260, 0, function(value) if not isTold then map:SetSlider(value) end end)
    map.m_TransformScaleChangeAction = function(_, value) isTold = true; slider.value = value; isTold = false end
    map.m_TransitionAction = function(from, to, region)
        if from == 0 then showFigure(region) elseif to == 2 then showStar(region) end
        if to > from then map:SetTargetPos(0, 0) end
        wanted, age = { from = from + 1, to = to + 1 }, 0
        describe(to)
    end
    map:Init()
    words.follow(tell, function() describe(chosenStar and layers[3].sceneObject.active and 2 or figure and layers[2].sceneObject.active and 1 or 0) end)
end

-- One layer fades into the next.
function stars.update(delta)
    if not wanted then return end
    age = math.min(fading, age + delta)
    local part = age / fading
    layers[wanted.from].sceneObject:get(UIGroup).alpha, layers[wanted.to].sceneObject:get(UIGroup).alpha = 1 - part, part
    if part < 1 then return end
    map:TransitionFinish(wanted.to - 1)
    wanted = nil
end

-- For keys: nearer or farther.
function stars.zoom(by) map:SetSlider(slider.value + by) end

return stars
