-- The first minutes: what to press, one thing at a time. Each goes when it has been done, and comes no more; nobody is told what she has found out by herself.
local ui, words, keys, deeds = require "bay.ui", require "bay.words", require "bay.keys", require "bay.deeds"
local hero, bag, map, evening, account = require "bay.hero", require "bay.bag", require "bay.map", require "bay.evening", require "bay.account"
local eye, stones, menu = require "bay.eye", require "bay.stones", require "bay.menu"

local lessons = {}
local walks <const>, pier <const> = 5, 20               -- metres
local rests <const>, fade <const> = 14, 3               -- seconds that the last one stays; how fast they come and go
local far <const> = 200                                 -- metres, where the town is out of sight
local walked, rested, done = 0, 0, {}
local group, plate, label, shown

-- Each with when it has been done, perhaps with when it can be, and with what a click on it does.
local steps <const> = {
    { "stepWalk", function() return walked > walks or hero.hasLeft(pier) end },
    { "stepGreet", function() return deeds.get "greeted" > 0 end, function() return next(evening.places) ~= nil end },
    { "stepBag", function() return bag.window.isOpen end, nil, function() bag.open() end },
    { "stepMap", function() return map.isOpen end, nil, map.open },
    { "stepRest", function() return rested > rests or menu.isOpen and shown ~= nil and shown[1] == "stepRest" end, nil, keys.openMenu },
}
local throws <const> = { "stepThrow" }                  -- in place of the others while she aims

local function writeStep()
    local step = shown
    if not step then return end
    local hand = LC_OnHookHelper.IsMobile() and "Touch" or Input.usesPad and "Pad" or keys.isPointing and "Mouse" or ""
    label.text = keys.tell(words[words.has(step[1] .. hand) and step[1] .. hand or step[1]])
    local room = label:measure(label.text, plate.canvas.transform.size.x - (ui.phone and 560 or 160))       -- thumbs have the corners
    label.transform.size, plate.transform.size = { room.x + 2, room.y }, { room.x + 48, room.y + 28 }
end

-- No boat waits out there: the first time she is told how to come back.
local function tellWayBack()
    if deeds.get "far" > 0 or not hero.hasLeft(far) then return end
    deeds.set("far", 1)
    local hasButton = LC_OnHookHelper.IsMobile() or keys.isPointing and not Input.usesPad
    account.say(hasButton and words.wayBackTouch or keys.tell(words.wayBack))
end

-- As soon as she can be led.
function lessons.begin()
    if group then return end
    local canvas = ui.canvas("First steps", 5, ui.phone)
    group = canvas.sceneObject:get(UIGroup)
    group.blocksPointer, group.alpha = false, 0
    plate = ui.plate(canvas.transform, 0, -48, 0, 0, ui.ink, { 0.5, 0 })
    label = ui.label(plate.transform, 26, 0, 0, 0, ui.paper, TextAlign.centre, { 0.5, 0.5 })
    plate.sceneObject:add(PointerTrigger):on(PointerEventKind.click):add(function() shown[4]() end)
    HUD_Helper.HUDKeepFree(plate.transform)
    keys.follow(label, writeStep)
end

function lessons.update(delta, leads)
    if not group then return end
    local learned = deeds.get "learned"
    local step = steps[learned + 1]
    if leads then
        tellWayBack()
        walked = walked + hero.speed * delta
        if not steps[learned + 2] then rested = rested + delta end
    end
    for number = learned + 1, #steps do done[number] = done[number] or steps[number][2]() end
    if done[learned + 1] then
        deeds.set("learned", learned + 1)
        step = nil                                      -- the next one comes when this one has gone
    end
    if stones.isAiming then step = throws end
    local isSeen = leads and not eye.isListening and step and not evening.isOver() and (not step[3] or step[3]()) and (shown == step or group.alpha == 0)
    if isSeen and shown ~= step then
        shown = step
        writeStep()
    end
    group.blocksPointer = isSeen and step[4] ~= nil or false
    group.alpha = math.max(0, math.min(1, group.alpha + (isSeen and delta or -delta) * fade))
    account.above = group.alpha
end

return lessons
