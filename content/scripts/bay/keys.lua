-- What the player asks for. Keys, gamepad, mouse, and the buttons that "bay.touch" puts on the screen all say it here, by the names of the actions,
-- whose first keys stand in "tqkeyactionmapsasset.json":
--     keys.went "Jump"                  it began in this frame
--     keys.isDown "Hurry"               it goes on
--     keys.name "Jump"                  the key for it as the player has it, or the button of the pad in the hands
--     keys.follow(label, function …)    calls that now, with each language, and whenever a key has another name
--     keys.useStick(stick)              before "keys.init": the one on the screen of a phone
local eye, words, safely = require "bay.eye", require "bay.words", require "safely"

local keys = {
    isPointing = false,                                 -- the mouse points at things and doesn't turn the view
    leads = false,                                      -- the player leads her, and no panel is open
}
local actions <const> = {
    "Jump", "Use", "Throw", "Hurry", "Stroll", "Bag", "Look", "Menu", "Choose", "Back",
    "Up", "Down", "Left", "Right", "NextPage", "PageBefore", "Chat", "Tools", "Map", "Quests",
}
local input                                             -- of the host: it knows which keys the actions have
local stick                                             -- gives the way to go: see "keys.init"
local isMenuDue = false                                 -- the player has asked for the menu, which waits until the view is free

-- By the names of the actions:
local beganFrames = {}                                  -- the frame in which each began the last time,
local endedFrames = {}                                  -- and in which it ended
local isOnScreen = {}                                   -- whether a button on the screen holds it
-- These actions have fixed keys, such as the arrows. True: the player has given the key to another action. It then does only that, and turns neither the
-- view nor a page; in menus arrows still choose.
local isGivenAway <const> = { Up = false, Down = false, Left = false, Right = false, NextPage = false, Tools = false }
local isArrow <const> = { Up = true, Down = true, Left = true, Right = true }

local followers = {}                                    -- functions that write the names of keys, by the labels on which they do
local isRenamed = false                                 -- whether any key has another name, which the followers don't know yet

local tiltsFrom <const> = 0.6                           -- of the way of a pad's stick: from there on the stick counts as an arrow
local tilted                                            -- the arrow that the stick became in this frame
local wasTilted = false

-- How far the view turns, aside and up: for a unit of the mouse, and for a second of a pad's stick or of arrows, which can't be tilted just a little.
local degreesByMouse <const> = 0.16
local degreesUpByMouse <const> = 0.12
local degreesByStick <const> = 140
local degreesUpByStick <const> = 90
local degreesByArrow <const> = 100
local degreesUpByArrow <const> = 64
local notchesByPinch <const> = 12                       -- of a wheel: for so many count two fingers that move apart by the height of the screen

-- ---- actions ----

-- A pad has other buttons for these actions.
local function hasOtherUse(name) return isGivenAway[name] and not Input.usesPad end

-- Whether an action began in this frame. A menu that is due begins as soon as the view is free.
function keys.went(name)
    if name == "Menu" and isMenuDue and not eye.isHeld() then
        beganFrames.Menu = Time.frame
        isMenuDue = false
    end
    if hasOtherUse(name) and not isArrow[name] then return false end
    return beganFrames[name] == Time.frame or tilted == name
end

function keys.ended(name) return endedFrames[name] == Time.frame end

function keys.isDown(name) return isOnScreen[name] or input:GetInputKey(name) end

-- A button on the screen goes down. The one for the menu ends a talk, and the menu opens in the same frame. But "launch" opens none while a lantern is being
-- lit: then the menu is due, and "keys.went" tells of it again as soon as the player has seen the lantern burn.
function keys.press(name)
    isMenuDue = false                                   -- another button calls off a menu that waits
    if name == "Menu" then
        local hadMoment = eye.goOn()                    -- such as a talk
        isMenuDue = hadMoment and eye.isHeld()
    end
    beganFrames[name], isOnScreen[name] = Time.frame, true
end

function keys.release(name)
    if isOnScreen[name] then endedFrames[name], isOnScreen[name] = Time.frame, nil end
end

function keys.openMenu()
    keys.press "Menu"
    keys.release "Menu"
end

-- ---- what the keys are called ----

function keys.name(name) return input and input:GetKeyCodeName(name) or "" end

-- The name of a key, to stand before what it does. Fingers have buttons for that.
function keys.sign(name) return LC_OnHookHelper.IsMobile() and "" or "<b>" .. keys.name(name) .. "</b>  " end

-- Puts the names of keys in a text, in place of {Jump} and the like.
function keys.tell(text) return (text:gsub("{(%a+)}", function(name) return "<b>" .. keys.name(name) .. "</b>" end)) end

function keys.follow(label, show)
    followers[label] = show
    return words.follow(label, show)
end

-- ---- the way to go, and the view ----

function keys.useStick(onTheScreen) stick = onTheScreen end

-- The way to go, to the right and ahead as seen from the camera, up to 1 long.
function keys.way()
    local thumb, pad = stick.value, Input.leftStick
    local right, ahead = thumb.x + pad.x, thumb.y + pad.y
    local long = math.max(1, math.sqrt(right * right + ahead * ahead))
    return right / long, ahead / long
end

-- Which way the arrows point, or their counterparts on a pad: 1 to the right and up.
function keys.arrows()
    local right, up = 0, 0
    if keys.isDown "Right" then right = right + 1 end
    if keys.isDown "Left" then right = right - 1 end
    if keys.isDown "Up" then up = up + 1 end
    if keys.isDown "Down" then up = up - 1 end
    return right, up
end

local function turnView(delta)
    local pad, right, up = Input.rightStick, keys.arrows()
    if hasOtherUse "Left" or hasOtherUse "Right" then right = 0 end
    if hasOtherUse "Up" or hasOtherUse "Down" then up = 0 end
    local bySecond, upBySecond = pad.x * degreesByStick + right * degreesByArrow, pad.y * degreesUpByStick + up * degreesUpByArrow
    local byMouse, upByMouse = 0, 0
    if Cursor.locked then
        local mouse = Input.mouseMovement
        byMouse, upByMouse = mouse.x * degreesByMouse, mouse.y * degreesUpByMouse
    end
    local closer = MyInput.IsHoveringUI(nil) and 0 or Input.wheel.y
    eye.turn(byMouse + bySecond * delta, upByMouse + upBySecond * delta, closer)
end

-- In menus the stick of a pad is an arrow, once each time that it is tilted.
local function readTilt(leads)
    local pad = Input.leftStick
    local isTilted = math.abs(pad.x) + math.abs(pad.y) > tiltsFrom
    tilted = nil
    if isTilted and not wasTilted and not leads then
        if math.abs(pad.x) > math.abs(pad.y) then tilted = pad.x > 0 and "Right" or "Left"
        else tilted = pad.y > 0 and "Up" or "Down" end
    end
    wasTilted = isTilted
end

local function tellFollowers()
    for label, show in pairs(followers) do
        if label:alive() then safely(show, label) else followers[label] = nil end
    end
end

function keys.update(delta, leads)
    keys.leads = leads
    local isSeen = not Input.usesPad
    if Cursor.visible ~= isSeen then Cursor.visible = isSeen end
    Cursor.locked = leads and not LC_OnHookHelper.IsMobile() and (not keys.isPointing or keys.isDown "Look")
    if leads then turnView(delta) end
    readTilt(leads)
    if isRenamed then
        isRenamed = false
        for name in pairs(isGivenAway) do isGivenAway[name] = input:IsGivenAway(name) end
        tellFollowers()
    end
end

-- ---- what the player has chosen ----

-- To be called when keys may have changed: all who show or use them look again.
function keys.refresh() isRenamed = true end

-- From now on the mouse points at things, or turns the view. The actions get the keys that the player has chosen for them.
function keys.point(isPointing)
    keys.isPointing = isPointing
    Settings.setInt("mouse", isPointing and 1 or 0)
    local mode = isPointing and 1 or 2                  -- the numbers by which the host knows them; 3 stands for fingers
    if LC_OnHookHelper.IsMobile() then mode = 3 end
    MyInput.m_iCurGameMode = mode
    input:SwitchActionMap(not isPointing, Settings.getText("keys", ""))
    keys.refresh()
end

-- Stores which keys the actions have, in a text of the host; an empty one stands for the first keys.
function keys.keep(text) Settings.setText("keys", text) end

-- Without a stick on the screen an invisible one is made, which the keys move.
function keys.init()
    input = InputSystemManager.Instance
    stick = stick or SceneObject("Way to go"):add(MyJoyStick)
    for _, name in ipairs(actions) do
        -- Blocked: a tool for testers keeps the keys for itself, by "LC_WorldManager.SetInputBlock".
        input:AddInputAction(name, InputEventType.Start, function(isBlocked) if not isBlocked then beganFrames[name] = Time.frame end end)
        input:AddInputAction(name, InputEventType.Canceled, function() endedFrames[name] = Time.frame end)
        input:AddKeyCodeChangeAction(name, function() isRenamed = true end)
    end
    MyInput.Init()
    Gestures.longPressSeconds = math.huge               -- a slow hand clicks, too
    local function drag(by) if keys.leads and not Cursor.locked then eye.drag(by) end end
    MyInput.DragHandler, MyInput.SwipeEnd = drag, drag  -- of a quick stroke on a slow machine, the end tells the most
    -- How far two fingers have moved apart is told in tens of pixels.
    MyInput.Scale = function(tens) if keys.leads then eye.turn(0, 0, tens / Screen.height * (10 * notchesByPinch)) end end
    keys.point(Settings.getInt("mouse", 1) == 1)
end

function keys.close()
    MyInput.UnInit()
    Cursor.locked, Cursor.visible = false, true
end

return keys
