-- The game begins here: the program calls Launch.Init once everything else runs, and again after every restart.
local hero, eye, keys, ui, words = require "bay.hero", require "bay.eye", require "bay.keys", require "bay.ui", require "bay.words"
local ways, sight, things, stones, plates = require "bay.ways", require "bay.sight", require "bay.things", require "bay.stones", require "bay.plates"
local signs, coast, feast, films, chat, people = require "bay.signs", require "bay.coast", require "bay.feast", require "bay.films", require "bay.chat", require "bay.people"
local windows, menu, arrival, roles, tools = require "bay.windows", require "bay.menu", require "bay.arrival", require "bay.roles", require "bay.tools"
local figure = require "bay.figure"
local touch = LC_OnHookHelper.IsMobile() and require "bay.touch" or {}

Launch = {}

local hint, hintTime, veil, goal = nil, 0, nil, nil
local isReady, isPlaying = false, false

-- ---- what joins several parts ----

local function hangSigns()
    signs.at(9.3, 5.4, 5.6, "teaSign", "tea-1", function() sight.go(Vector3(8.2, 2.03, 5)) end, "Tea")
    signs.at(8.15, 2.6, 0.9, "fishSign", "fish", function() sight.go(Vector3(6.4, 1.36, 2)) end)
    for boat, place in pairs { ["Boat 1"] = "cove", ["Boat 2"] = "shrine", ["Boat 3"] = "feast", Ferry = "town" } do
        local above = SceneObject("Sign", Scene.findObject(boat).transform).transform
        above.localPosition = { 0, 1.95, 0 }
        signs.add(above, place, "boat", function() coast.travel(place) end)
    end
end

local function lead(delta)
    local right, ahead = keys.way()
    local isAiming = stones.lead(delta, right ~= 0 or ahead ~= 0)
    if isAiming then right, ahead = 0, 0 end
    local yaw = math.rad(eye.yaw)
    local s, c = math.sin(yaw), math.cos(yaw)
    local x, z = ways.lead(delta, right, ahead)
    eye.trail(delta, x ~= nil)
    hero.move(delta, x or right * c + ahead * s, z or ahead * c - right * s, keys.isDown "Stroll", not isAiming and keys.went "Jump", keys.isDown "Hurry")
    if not isAiming and keys.went "Use" then things.use() end
end

-- Where nobody leads her she comes to rest.
local function steer(delta, leads)
    if leads then return lead(delta) end
    if not coast.isAway() then hero.move(delta, 0, 0, false, false) end
    stones.drop()
end

local function celebrate(delta)
    local view = Camera.main.transform
    local seen = view.position + view.forward * 4       -- whoever stands behind the camera needs no body
    feast.update(delta, seen.x, seen.z, hero)
end

-- What to press, as soon as she can be led. It goes by itself.
local function teach()
    if not hint then
        local canvas = ui.canvas("First steps", 5)
        local plate, wide = ui.plate(canvas.transform, 0, -48, 0, 0, ui.ink, { 0.5, 0 }), math.min(1480, canvas.transform.size.x - 96)
        keys.follow(ui.label(plate.transform, 22, 0, 0, wide, ui.paper, TextAlign.centre, { 0.5, 0.5 }), function(label)
            label.text = keys.tell(words[touch.init and "touchHint" or Input.usesPad and "padHint" or keys.isPointing and "hint" or "turnHint"])
            local high = label:measure(label.text, wide).y
            label.transform.size, plate.transform.size = { wide, high }, { wide + 40, high + 26 }
        end)
        hint = canvas.sceneObject:get(UIGroup)
        hint.blocksPointer = false
    end
    hintTime = 12
end

local function fadeHint(delta)
    if not hint or hintTime <= 0 then return end
    hintTime = hintTime - delta
    hint.alpha = windows.isWhole() and 0 or math.max(0, math.min(1, hintTime))
end

-- ---- the parts ----

-- Begun in this order, updated in it in each frame, and closed the other way round; each has those of "init", "update" and "close" that it needs.
-- An update gets the seconds, and whether the player leads her. What covers the game is known to "bay.windows" and needs nothing more here.
local parts <const> = {
    require "bay.quality", { init = feast.init, update = celebrate, close = feast.close },
    require "bay.day",                                  -- knows the lamps that are there by now
    hero, { update = steer }, plates, eye, touch, keys, things, sight, ways, signs, { init = hangSigns }, require "bay.gate", require "bay.map",
    people, require "bay.market", require "bay.diary", require "bay.mirror", films, require "bay.gulls", require "bay.alive", require "bay.far", require "bay.firefly", stones,
    windows, require "bay.bag", require "bay.tasks", require "bay.shop", require "bay.almanac", require "bay.arrange", require "bay.hud", require "bay.finds",
    menu, require "bay.line", { init = function() chat.init(people.signature, people.name) end, update = chat.update, close = chat.close },
    require "bay.sounds", tools, arrival, { update = fadeHint }, coast,
}

function menu.onStart()
    isPlaying = true
    menu.hide()
    if not arrival.isDue() then return teach() end
    hero.isAway = true
    films.rest()
    arrival.play(function()
        hero.isAway = false
        films.goOn()
        teach()
    end)
end

function Launch.Init()
    Scene.load("town").completed:add(function()
        DOTS_DotsAnimationProxy.Init()
        figure.byJobs = true
        for _, part in ipairs(parts) do if part.init then part.init() end end
        veil = ui.veil()
        goal = ui.label(veil.transform, 40, 0, 0, 1000, ui.paper, TextAlign.centre, { 0.5, 0.5 })
        isReady = true
    end)
end

function Update(delta)
    if not isReady then return end
    local top = windows.top()
    if keys.went "Menu" or top and top.hasField and Input.wentDown(Key.escape) then     -- who writes has no other keys
        if not windows.leave() then menu.open() end
    end
    local leads = not windows.top() and not coast.isAway() and not tools.isFlying
    for _, part in ipairs(parts) do if part.update then part.update(delta, leads) end end
end

function LateUpdate()
    if not isReady then return end
    if roles.isOpen then roles.watch(Time.delta) elseif not tools.isFlying then eye.move(Time.delta, isPlaying) end
    things.follow()
    goal.text, goal.alpha = coast.goal and words[coast.goal] or goal.text, coast.veil
    veil.colour = Colour(0.08, 0.1, 0.16, math.max(hero.veil, coast.veil, arrival.veil))
end

-- Before a restart, and before the program ends.
function GameMain.OnDestroy()
    AudioManager.StopAll()
    for number = #parts, 1, -1 do if parts[number].close then parts[number].close() end end
end
