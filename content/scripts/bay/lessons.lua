-- The first minutes: what to press, one thing at a time. Each goes when it has been done, and comes no more; nobody is told what she has found out by herself.
local ui, words, keys, deeds = require "bay.ui", require "bay.words", require "bay.keys", require "bay.deeds"
local hero, bag, map, evening, account = require "bay.hero", require "bay.bag", require "bay.map", require "bay.evening", require "bay.account"
local eye, stones, menu = require "bay.eye", require "bay.stones", require "bay.menu"

local lessons = {}
local metresToWalk <const> = 5                          -- until she has learned to walk …
local pierLength <const> = 20                           -- … or has gone so many metres from where she came
local secondsOfLast <const> = 14                        -- that the last step stays
local secondsToFade <const> = 1 / 3
local outOfSight <const> = 200                          -- metres from the town
local walked = 0                                        -- metres
local rested = 0                                        -- seconds for which only the last step has been left
local wasDone = {}                                      -- whether she has done each step by now, by its number
local group
local plate
local label
local shown                                             -- the step that the plate shows

-- Word: what the plate says, a key of "words". IsDone: whether she does it now, or has done it. CanBe: whether she can do it now, if that isn't always so.
-- Click: what a click on the plate does.
local steps <const> = {
    { word = "stepWalk", isDone = function() return walked > metresToWalk or hero.hasLeft(pierLength) end },
    { word = "stepGreet", isDone = function() return deeds.get "greeted" > 0 end, canBe = function() return next(evening.places) ~= nil end },
    { word = "stepBag", isDone = function() return bag.window.isOpen end, click = function() bag.open() end },
    { word = "stepMap", isDone = function() return map.isOpen end, click = map.open },
    { word = "stepRest", click = keys.openMenu },
}
local lastStep <const> = steps[#steps]
function lastStep.isDone()
    local hasFollowed = menu.isOpen and shown == lastStep
    return hasFollowed or rested > secondsOfLast
end
local throwing <const> = { word = "stepThrow" }         -- in place of the others while she aims

local function writeStep()
    if not shown then return end
    local device = ""
    if LC_OnHookHelper.IsMobile() then device = "Touch" elseif Input.usesPad then device = "Pad" elseif keys.isPointing then device = "Mouse" end
    local word = shown.word .. device                   -- some steps have a text of their own for it, such as "stepWalkPad"
    label.text = keys.tell(words[words.has(word) and word or shown.word])
    local room = label:measure(label.text, plate.canvas.transform.size.x - (ui.phone and 560 or 160))   -- thumbs have the corners
    label.transform.size, plate.transform.size = { room.x + 2, room.y }, { room.x + 48, room.y + 28 }
end

-- No boat waits out there: the first time she is told how to come back.
local function tellWayBack()
    if deeds.get "far" > 0 or not hero.hasLeft(outOfSight) then return end
    deeds.set("far", 1)
    local usesMouse = keys.isPointing and not Input.usesPad
    local hasButton = LC_OnHookHelper.IsMobile() or usesMouse
    account.say(hasButton and words.wayBackTouch or keys.tell(words.wayBack))
end

-- Called as soon as the player can lead her.
function lessons.begin()
    if group then return end
    local canvas = ui.canvas("First steps", 5, ui.phone)
    group = canvas.sceneObject:get(UIGroup)
    group.blocksPointer, group.alpha = false, 0
    plate = ui.plate(canvas.transform, 0, -48, 0, 0, ui.ink, { 0.5, 0 })
    label = ui.label(plate.transform, 26, 0, 0, 0, ui.paper, TextAlign.centre, { 0.5, 0.5 })
    plate.sceneObject:add(PointerTrigger):on(PointerEventKind.click):add(function() shown.click() end)
    HUD_Helper.HUDKeepFree(plate.transform)
    keys.follow(label, writeStep)
end

-- Leads: whether the player leads her now.
function lessons.update(delta, leads)
    if not group then return end
    local learned = deeds.get "learned"                 -- how many steps are behind her
    local step = steps[learned + 1]
    if leads then
        tellWayBack()
        walked = walked + hero.speed * delta
        if learned + 1 >= #steps then rested = rested + delta end
    end
    for number = learned + 1, #steps do wasDone[number] = wasDone[number] or steps[number].isDone() end
    if wasDone[learned + 1] then
        deeds.set("learned", learned + 1)
        step = nil                                      -- the next one comes when this one has gone
    end
    if stones.isAiming then step = throwing end
    local isTime = leads and not eye.looksOn and not evening.isOver()
    local canBe = step and (not step.canBe or step.canBe())
    local isPlateFree = shown == step or group.alpha == 0
    local isSeen = isTime and canBe and isPlateFree
    if isSeen and shown ~= step then
        shown = step
        writeStep()
    end
    group.blocksPointer = isSeen and step.click ~= nil or false
    local change = delta / secondsToFade
    group.alpha = math.max(0, math.min(1, group.alpha + (isSeen and change or -change)))
    account.lift(group.alpha)                           -- what she says is written higher up while the plate is there
end

return lessons
