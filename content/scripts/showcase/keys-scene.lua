-- Keys are chosen, collide and are swapped. The lamp of an action glows while it goes on; three controls are pressed by their keys, and say which.
-- While nobody touches anything, some keys are pressed by themselves.
local words = require "bay.words"
local ink <const>, slate <const>, paper <const>, quiet <const>, accent <const>, night <const> = "#1C2333", "#2A3349", "#F4EFE6", "#A9A7C4", "#FFB45A", "#141A28"
local actions <const> = { "MoveForward", "MoveBackward", "MoveLeft", "MoveRight", "Jump", "Use", "Throw", "Hurry", "Stroll", "Bag" }
local rows <const> = {
    { "backquote", "digit1", "digit2", "digit3", "digit4", "digit5", "digit6", "digit7", "digit8", "digit9", "digit0", "minus", "equal", "backspace" },
    { "tab", "q", "w", "e", "r", "t", "y", "u", "i", "o", "p", "leftBracket", "rightBracket", "backslash" },
    { "capsLock", "a", "s", "d", "f", "g", "h", "j", "k", "l", "semicolon", "quote", "enter" },
    { "leftShift", "z", "x", "c", "v", "b", "n", "m", "comma", "period", "slash", "rightShift" },
    { "leftCtrl", "leftMeta", "leftAlt", "space", "rightAlt", "left", "down", "up", "right" }
}
local chosen <const>, inUse <const> = 0, 4              -- how the choice of a key ends
local input, page = InputSystemManager.Instance, Scene.find(Canvas).transform
local lines, board, used = {}, {}, {}
local asked, taken, note, swapButton                    -- whose key is being chosen; { action, other } when another one has it

-- ---- pieces ----

local function pin(element, x, y, width, height)
    local rect = element.rect
    rect:setAnchors({ 0, 1 }, { 0, 1 })
    rect.pivot, rect.size, rect.anchoredPosition = { 0, 1 }, { width, height }, { x, -y }
    return element
end

local function plate(above, x, y, width, height, colour)
    local image = SceneObject("Plate", above):add(Image)
    image.sprite, image.kind, image.colour = Asset.load("UI/Plate", Sprite), ImageKind.sliced, colour
    return pin(image, x, y, width, height)
end

local function text(above, what, size, x, y, width, colour, align)
    local label = SceneObject("Text", above):add(Label)
    label.text, label.fontSize, label.colour, label.align, label.pointerTarget = what, size, colour or paper, align or TextAlign.left, false
    return pin(label, x, y, width, size * 1.4)
end

local function button(above, what, x, y, width, action)
    local made = Asset.load("UI/Button", ObjectTemplate):instantiate(above):get(Button)
    pin(made.targetGraphic, x, y, width, 44)
    local label = made.sceneObject:getBelow(Label)
    label.text, label.fontSize = what, 20
    made.clicked:add(action)
    return made, label
end

-- ---- choosing ----

local function refresh()
    used = {}
    for _, line in ipairs(lines) do
        local name = input:GetKeyCodeName(line.name) or ""
        line.label.text, line.label.colour = asked == line.name and "Press a key ..." or name, asked == line.name and accent or paper
        if not Input.usesPad then for part in name:gmatch "[^+]+" do used[part] = true end end
    end
    note.text = taken and ("This key belongs to %s."):format(taken[2]) or ""
    swapButton.sceneObject.active = taken ~= nil
end

local function ask(name)
    asked, taken = name, nil
    input:StartChangeKeyBinding()
    input:StartKeyCapture(name, function(_, code, other)
        asked, taken = nil, code == inUse and { name, other } or nil
        if code == chosen then input:ApplyChangeKeyBinding() end
        refresh()
    end)
    refresh()
end

local function swap()
    input:SwapKeyPairs(taken[1], taken[2])
    input:ApplyChangeKeyBinding()
    taken = nil
    refresh()
end

-- ---- the page ----

text(page, "Keys", 44, 64, 40, 400)
local list = plate(page, 64, 128, 1168, 432, ink).transform
for i, name in ipairs(actions) do
    local x, y = 32 + (i - 1) // 5 * 568, 32 + (i - 1) % 5 * 64
    local line = { name = name, lamp = plate(list, x, y + 6, 16, 32, slate), glow = 0 }
    words.follow(text(list, "", 20, x + 40, y + 8, 200), "do" .. name)       -- as the game calls it
    line.button, line.label = button(list, "", x + 240, y, 280, function() ask(name) end)
    input:AddInputAction(name, InputEventType.Start, function() line.glow = 1 end)
    input:AddKeyCodeChangeAction(name, function() if swapButton then refresh() end end)
    lines[i] = line
end
note = text(list, "", 20, 600, 366, 300, quiet)
swapButton = button(list, "Swap", 912, 360, 208, swap)
button(list, "As at first", 32, 360, 240, function()
    taken = nil
    input:SwitchActionMap(true, "")
    refresh()
end)

-- Each is pressed by the key of its action, and shows it.
local controls = plate(page, 1264, 128, 592, 432, ink).transform
text(controls, "What keys press", 28, 32, 24, 400)
for i, name in ipairs { "Jump", "Use", "Bag" } do
    local count = 0
    local tip = plate(controls, 456, 24 + i * 80, 104, 44, slate)
    local key = text(tip.transform, "", 20, 0, 8, 104, accent, TextAlign.centre)
    local made, label
    made, label = button(controls, name, 32, 24 + i * 80, 400, function()
        count = count + 1
        label.text = count == 1 and name .. ", once" or ("%s, %d times"):format(name, count)
    end)
    local binder = made.sceneObject:add(InputBinder)
    binder.m_button, binder.m_view, binder.m_tip = made, tip.sceneObject, key
    binder:ChangeActionName(name)
end

-- One more, which stands in a template with its key.
local lamp, isLit = Asset.load("showcase/lamp-button", ObjectTemplate):instantiate(controls), false
pin(lamp:get(Image), 32, 356, 528, 44)
lamp:get(Button).clicked:add(function()
    isLit = not isLit
    lamp:get(Image).colour, lamp:getBelow(Label).colour = isLit and accent or "#39445F", isLit and night or paper
end)

local keyboard = plate(page, 64, 592, 1792, 424, ink).transform
for r, row in ipairs(rows) do
    local rest, x = 1744 - (#row - 1) * 8 - #row * 112, 24
    for i, name in ipairs(row) do
        local isWide = r == 5 and name == "space" or r < 5 and (i == #row or r > 2 and i == 1)
        local width = 112 + (isWide and rest / ((r == 3 or r == 4) and 2 or 1) or 0)
        local face = plate(keyboard, x, 24 + (r - 1) * 77, width, 69, slate)
        board[#board + 1] = { key = Key[name], face = face, label = text(face.transform, "", 18, 0, 20, width, paper, TextAlign.centre) }
        x = x + width + 8
    end
end

-- ---- what moves ----

local steps <const> = { { 0.5, "w" }, { 0.5, "w", "d" }, { 0.2, "space" }, { 0.2, "i" }, { 3, "leftShift", "w" }, { 0.2, "e" }, { 0.2, "l" } }
local step, since, idle, isHeld = 1, 0, 9, false

-- Where nobody is, the page plays by itself.
local function play(delta)
    idle = (Input.mouseMovement.x ~= 0 or Input.mouseMovement.y ~= 0 or asked or taken) and 0 or idle + delta
    since = since + delta
    local now = steps[step]
    if isHeld and since > now[1] then
        for i = 2, #now do SimulatedInput.release(Key[now[i]]) end
        isHeld, since, step = false, 0, step % #steps + 1
    elseif not isHeld and since > 0.3 and idle > 8 then
        for i = 2, #now do SimulatedInput.press(Key[now[i]]) end
        isHeld, since = true, 0
    end
end

function Update(delta)
    play(delta)
    for _, line in ipairs(lines) do
        line.glow = math.max(input:GetInputKey(line.name) and 0.5 or 0, line.glow - delta * 2.5)
        line.lamp.colour = line.glow > 0.02 and Colour(1, 0.7, 0.35, 0.2 + line.glow * 0.8) or slate
    end
    for _, one in ipairs(board) do
        local isDown, name = Input.isDown(one.key), Input.displayName(one.key)
        if one.label.text ~= name then one.label.text = name end
        one.face.colour = isDown and accent or (used[name] or used[name:gsub("^Left ", "")]) and "#5C4B3A" or slate
        one.label.colour = isDown and night or paper
    end
end

input:LoadInputActionAsset()
refresh()
