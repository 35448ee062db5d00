-- The sky over the bay in three layers: all figures, one of them, and a single star. It is brought nearer with wheel, fingers, slider or keys.
local ui, words = require "bay.ui", require "bay.words"

local stars = {}
local figures <const> = Asset.rows "ui/stars"           -- each with its stars below it
local figureSize <const> = 330                          -- units, when it is seen alone …
local smallFigureSize <const> = 150                     -- … and among all others
local secondsToFade <const> = 0.35
local lettersPerSecond <const> = 40                     -- while it is written what is seen

-- Numbers of the layers in "layers"; for "map" they begin at 0.
local allLayer <const> = 1
local figureLayer <const> = 2
local starLayer <const> = 3

local map                                               -- the part of the program that moves the layers, and goes from one to the next
local layers
local typewriter                                        -- says what is seen
local slider
local followsMap = false                                -- whether the slider is just being moved by the map, and not by the player
local figure                                            -- the number of the figure that was chosen last …
local star                                              -- … and of the star in it
local fade                                              -- between which layers the view changes: their numbers "from" and "to"
local fadeSeconds = 0

-- ---- drawing ----

-- "Above" is the object that holds what is drawn.

local function drawDot(above, x, y, size, colour)
    local image = SceneObject("Star", above):add(Image)
    image.sprite = Asset.load("UI/Round", Sprite)
    image.colour = colour
    image.pointerTarget = false
    image.transform.size, image.transform.anchoredPosition = { size, size }, { x, y }
    return image.transform
end

local function drawLine(above, a, b, width)
    local image = SceneObject("Line", above):add(Image)
    local dx, dy = b.x - a.x, b.y - a.y
    image.colour = "#7E9BD166"
    image.pointerTarget = false
    image.transform.size, image.transform.anchoredPosition = { math.sqrt(dx * dx + dy * dy), width }, { (a.x + b.x) / 2, (a.y + b.y) / 2 }
    image.transform.localEulerAngles = { 0, 0, math.deg(math.atan(dy, dx)) }
end

local function writeName(above, names, x, y, size)
    local label = ui.label(above, size, 0, 0, 400, "#A9A7C4", TextAlign.centre, { 0.5, 0.5 })
    words.follow(label, function(shown) shown.text = names[words.number()] end)
    label.transform.anchoredPosition = { x, y }
end

-- Draws the lines and stars of a figure, and returns the dots of its stars. Each third star is a bit larger.
local function drawFigure(above, row, size, dotScale, lineWidth)
    local places = {}
    for number, each in ipairs(row.below) do places[number] = { x = each.x * size, y = each.y * size } end
    for from, to in row.lines:gmatch "(%d+)-(%d+)" do drawLine(above, places[tonumber(from)], places[tonumber(to)], lineWidth) end
    local dots = {}
    for number, place in ipairs(places) do
        drawDot(above, place.x, place.y, dotScale * 14, "#FFE9D222")    -- its shine
        dots[number] = drawDot(above, place.x, place.y, dotScale * (number % 3 == 0 and 6 or 4.5), "#FFF4E0")
    end
    return dots
end

-- Small stars of no name, always the same ones.
local function drawDust(above, count, wide, high, seed)
    local function random()
        seed = (seed * 16807) % 2147483647
        return seed / 2147483647
    end
    for _ = 1, count do
        local x, y, size = (random() - 0.5) * wide, (random() - 0.5) * high, 2 + random() * 4
        drawDot(above, x, y, size, ("#C8D4F0%02X"):format(40 + math.floor(random() * 120)))
    end
end

-- ---- the layers ----

local function clear(layer) while layer.childCount > 0 do layer:child(0).sceneObject:destroyNow() end end

local function showAll()
    local layer = layers[allLayer]
    drawDust(layer, 220, 2200, 1300, 5)
    for number, row in ipairs(figures) do
        local place = SceneObject(row.name[1], layer):add(UIRect)
        place.anchoredPosition = { row.x, row.y }
        drawFigure(place, row, smallFigureSize, 3, 6)
        local lowest = 0
        for _, each in ipairs(row.below) do lowest = math.min(lowest, each.y) end
        writeName(place, row.name, 0, lowest * smallFigureSize - 66, 56)
        map:AddLayerSnapRegion(allLayer - 1, place, number)
    end
end

local function showFigure(number)
    figure = number
    local layer = layers[figureLayer]
    clear(layer)
    map:ClearLayerSnapRegions(figureLayer - 1)
    drawDust(layer, 60, 1700, 1100, number * 77)
    for i, dot in ipairs(drawFigure(layer, figures[number], figureSize, 4, 4)) do
        map:AddLayerSnapRegion(figureLayer - 1, dot, i)
        local each = figures[number].below[i]
        writeName(layer, each.name, each.x * figureSize, each.y * figureSize - 44, 26)
    end
end

local function showStar(number)
    star = number
    local layer = layers[starLayer]
    clear(layer)
    drawDust(layer, 50, 1600, 900, figure * 10 + number)
    for size = 520, 130, -26 do drawDot(layer, 0, 0, size, "#FFD9A80B") end     -- its shine, softer outside
    drawDot(layer, 0, 0, 120, "#FFF4E0")
end

local function hint()
    if LC_OnHookHelper.IsMobile() then return words.skyTouchHint end
    return Input.usesPad and words.skyPadHint or words.skyHint
end

local function describe(layer)
    local language = words.number()
    local text
    if layer == allLayer then text = hint() else text = figures[figure].name[language] end
    if layer == starLayer then text = text .. ": " .. figures[figure].below[star].name[language] end
    typewriter:Play(text, lettersPerSecond, nil)
end

local function describeSeen()
    if star and layers[starLayer].sceneObject.active then describe(starLayer)
    elseif figure and layers[figureLayer].sceneObject.active then describe(figureLayer)
    else describe(allLayer) end
end

-- View holds the layers, text says what is seen, and below comes the slider.
function stars.init(view, text, below)
    map, typewriter = view.sceneObject:get(SeasonMapInputer), text.sceneObject:get(TypewriterController)
    layers = { view:child(0), view:child(1), view:child(2) }
    showAll()
    slider = ui.slider(below, 0, 0, 260, 0, function(value) if not followsMap then map:SetSlider(value) end end)
    map.m_TransformScaleChangeAction = function(_, value)
        followsMap = true
        slider.value = value
        followsMap = false
    end
    map.m_TransitionAction = function(from, to, region)
        from, to = from + 1, to + 1
        if from == allLayer then showFigure(region) elseif to == starLayer then showStar(region) end
        if to > from then map:SetTargetPos(0, 0) end
        fade = { from = from, to = to }
        fadeSeconds = 0
        describe(to)
    end
    map:Init()
    words.follow(typewriter, describeSeen)
end

-- One layer fades into the next.
function stars.update(delta)
    if not fade then return end
    fadeSeconds = math.min(secondsToFade, fadeSeconds + delta)
    local part = fadeSeconds / secondsToFade
    layers[fade.from].sceneObject:get(UIGroup).alpha = 1 - part
    layers[fade.to].sceneObject:get(UIGroup).alpha = part
    if part < 1 then return end
    map:TransitionFinish(fade.to - 1)
    fade = nil
end

-- For keys: nearer or farther.
function stars.zoom(by) map:SetSlider(slider.value + by) end

return stars
