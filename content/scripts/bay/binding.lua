-- The page of the settings where the player gives actions other keys. Where another action has a key already, both can swap theirs.
local ui, words, keys = require "bay.ui", require "bay.words", require "bay.keys"

local binding = {}
-- What each one does is told by a word whose name begins with "do", such as "doJump".
local actions <const> = { "MoveForward", "MoveBackward", "MoveLeft", "MoveRight", "Jump", "Use", "Throw", "Hurry", "Stroll", "Bag", "Map", "Quests", "Chat" }
local linesInColumn <const> = 7
local columnWidth <const> = 456                         -- units of the screen
local lineHeight <const> = 72
local codeChosen <const> = 0                            -- what the host says of the key that the player has pressed: it is free …
local codeTaken <const> = 4                             -- … or another action has it
local input                                             -- of the host: it knows which keys the actions have
local note                                              -- tells of a conflict,
local swapButton                                        -- and this ends it: both actions get each other's key
local changing                                          -- the name of the action whose key is being chosen
local conflict                                          -- the "key" that was pressed, the "owner" (action) that has it, and the "action" that wants it

-- Without a conflict it hides what told of the last one.
local function showConflict(found)
    conflict = found
    swapButton.sceneObject.active = conflict ~= nil
    note.text = conflict and words.taken:format(conflict.key, words["do" .. conflict.owner]) or ""
    keys.refresh()
end

-- The keys stay as the player has them now.
local function keep()
    keys.keep(input:ApplyChangeKeyBinding())
    showConflict(nil)
end

local function askForKey(name)
    changing = name
    showConflict(nil)
    input:StartChangeKeyBinding()
    input:StartKeyCapture(name, function(key, code, owner)
        changing = nil
        if code == codeChosen then keep()
        elseif code == codeTaken then showConflict { key = key, owner = owner, action = name }
        else showConflict(nil) end
    end)
end

local function swap()
    input:SwapKeyPairs(conflict.action, conflict.owner)
    keep()
end

-- An action and its key. Number: its place in the list.
local function addLine(page, number, name)
    local column, row = (number - 1) // linesInColumn, (number - 1) % linesInColumn     -- from 0
    local x, y = 48 + column * columnWidth, 100 + row * lineHeight
    ui.text(page, "do" .. name, 24, x, y + 10, 220)
    local button = ui.button(page, "press", x + 216, y, 208, function() askForKey(name) end)
    local label = button.sceneObject:getBelow(Label)
    keys.follow(label, function()
        label.text = changing == name and words.press or keys.name(name)
        label.colour = changing == name and ui.accent or ui.paper
    end)
end

function binding.make(above, back)
    input = InputSystemManager.Instance
    local page = ui.plate(above, 0, 0, 976, 796, ui.ink, { 0.5, 0.5 }).transform
    ui.text(page, "keys", 44, 48, 24, 400)
    for number, name in ipairs(actions) do
        if name ~= "Chat" or WorldServer.Address then addLine(page, number, name) end   -- who plays alone has nobody to talk with
    end
    ui.text(page, "mouse", 24, 48, 614, 200)
    -- Two options: the mouse points, or it turns the view. The function gets their number from 1; "value" counts them from 0.
    local mouse = ui.choice(page, 264, 604, 320, {}, 1, function(number) keys.point(number == 1) end)
    words.follow(mouse, function(list)
        list:setOptions { words.points, words.turns }
        list.value = keys.isPointing and 0 or 1
    end)
    ui.button(page, "back", 48, 692, 200, back)
    ui.button(page, "first", 264, 692, 208, function()  -- all gets as it was at first
        keys.keep ""
        keys.point(true)
        mouse.value = 0
        showConflict(nil)
    end)
    swapButton = ui.button(page, "swap", 720, 692, 208, swap, true)
    note = ui.label(page, 20, 504, 706, 208, ui.quiet)
    note.transform.size = { 208, 56 }
    swapButton.sceneObject.active = false
    return page.sceneObject
end

-- The page closes: no key is being chosen any more.
function binding.close()
    changing = nil
    input:StopChangeKeyBinding()
    showConflict(nil)
end

return binding
