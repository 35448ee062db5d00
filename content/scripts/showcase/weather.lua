-- A day in half a minute, and each weather in turn, snow first. Whoever presses a key decides.
local Panel, day = require "showcase.panel", require "bay.day"

local views <const> = {
    { { 5.2, 4.4, -17.2 }, { -2.5, -8, 0 } },           -- from beside the pier
    { { -14, 3, 0.5 }, { 4, 62, 0 } },                  -- along the quay
    { { 30, 22, -38 }, { 14, -28, 0 } },                -- from the sea
}
local order <const> = table.move(day.weathers, 2, #day.weathers, 1, {})         -- the first one is "changes"
local hour, weather, view, wait, isChosen, marks, eye, panel, clock = 12, #order, 1, 0, false, {}, nil, nil, nil

-- One camera of the town stands still where it is put.
local function showView(number)
    view = number
    eye.position, eye.eulerAngles = views[view][1], views[view][2]
end

local function turn(number)
    weather = number
    for i, mark in ipairs(marks) do mark(i == number) end
    day.set(hour, order[weather])
end

local function choose(number)
    isChosen = true
    turn(number)
end

Scene.load("town", SceneMode.add).completed:add(function()
    local cameras = Camera.main.sceneObject:get(CA_MainCamera).m_VirtualCameraNode
    cameras:LiveVirtualCamera(3)
    eye = cameras:GetVirtualCameraGo(3).transform
    showView(view)
    for _, renderer in ipairs(Scene.findAll(MeshRenderer)) do           -- the hill that these trees stand on belongs to the coast
        if renderer.sceneObject.name == "Cypress" and renderer.transform.position.y > 9 then renderer.sceneObject.active = false end
    end
    day.init()
    panel = Panel("The bay", "hour")
    clock = panel:slider(hour / 24, function(value)
        if math.abs(value * 24 - hour) < 0.001 then return end          -- it goes along with the hour
        hour, isChosen = value * 24, true
        day.set(hour, order[weather])
    end)
    panel:line("weather")
    for number, kind in ipairs(order) do marks[number] = panel:link(("%d  %s"):format(number, kind), function() choose(number) end) end
    turn(weather)
end)

function Update(delta)
    if not panel then return end
    local way = (Input.isDown(Key.right) and 1 or 0) - (Input.isDown(Key.left) and 1 or 0)
    for number = 1, #order do
        if Input.wentDown(Key["digit" .. number]) then choose(number) end
    end
    if Input.wentDown(Key.w) then showView(view % #views + 1) end
    if way ~= 0 or not isChosen then
        isChosen = isChosen or way ~= 0
        hour = (hour + (way ~= 0 and way * 3 or 0.8) * delta) % 24
        wait = wait + delta
        if not isChosen and wait > 10 then
            wait = 0
            turn(weather % #order + 1)
        else day.set(hour, order[weather]) end
    end
    clock.value = hour / 24
    panel:show(("%02d:%02d"):format(hour // 1, hour % 1 * 60 // 1), order[weather])
end
