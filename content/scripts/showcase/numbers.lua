-- People who practise with each other: each hit is a number over whom it meets. Whoever touches nothing sees all kinds in turn.
local Panel = require "showcase.panel"

local eye, people = Scene.findObject("Eye").transform, {}
local time, wait, turn, flood, hits, chosen = 0, 0, 1, 0, 0, false
local random = math.random

local kinds <const> = {                                 -- neighbours here stand side by side in the picture
    { 1, "Hit", function() return tostring(random(8, 240)) end },
    { 202, "Shell", function() return "+1" end },
    { 302, "Star", function() return "+1" end },
    { 402, "Pearl", function() return "+1" end },
    { 102, "Coin", function() return "+" .. random(2, 9) end },
    { 101, "Strong hit", function() return random(400, 990) .. "!" end },
    { 201, "Own loss", function() return "-" .. random(31, 89) end },
    { 2, "Heal", function() return "+" .. random(21, 90) end },
    { 3, "Dodge", function() return "Dodge" end },
    { 103, "Praise", function() return "Bullseye!" end },
    { 203, "Count", function() return "×" .. random(2, 7) end },
}
local keys <const> = { Key.digit1, Key.digit2, Key.digit3, Key.digit4, Key.digit5, Key.digit6, Key.digit7, Key.digit8, Key.digit9, Key.digit0, Key.minus }

for i, name in ipairs { "sailor", "fisher", "hero", "keeper", "gardener" } do
    local object = Asset.load("people/" .. name, ObjectTemplate):instantiate()
    local head = SceneObject("Head", object.transform).transform
    head.localPosition = { 0, 1.95, 0 }
    people[i] = { transform = object.transform, head = head, x = (i - 3) * 1.5, pace = 0.5 + 0.06 * i }
end
LC_WorldManager.Instance:SetPlayer(people[3].transform)

local function show(kind, who, from)
    HUD_Helper.ShowJumpWord(1, who.head.position, from.head.position, kind[1], kind[3](), 0, who.head, 0)
end

local panel = Panel("Numbers", "in the air", "kind")

function Update(delta)
    time = time + delta
    for i, who in ipairs(people) do
        local angle = time * who.pace + i
        who.transform.position = { who.x + 0.12 * math.sin(angle), 0, 0.1 * math.cos(angle * 1.3) }
        who.transform.eulerAngles = { 0, 180 + 40 * math.sin(angle * 0.7), 0 }
    end
    for i, key in ipairs(keys) do if Input.wentDown(key) then chosen, turn = true, i end end
    if Input.wentDown(Key.space) then flood = 5000 end
    local step = (Input.isDown(Key.w) and 1 or 0) - (Input.isDown(Key.s) and 1 or 0)
    if step ~= 0 then eye.position = eye.position + eye.forward * (step * 6 * delta) end

    wait = wait - delta
    if wait <= 0 and CountWords() >= 0 then             -- one after the other, so that each number has gone before the next one over the same head
        wait, hits = 0.26, hits + 1
        if not chosen then turn = hits % #kinds + 1 end
        show(kinds[turn], people[hits % #people + 1], people[(hits + 1) % #people + 1])
    end
    if flood > 0 then
        for _ = 1, 5000 do show(kinds[random(3)], people[random(#people)], people[random(#people)]) end
        flood = 0
    end
    panel:show(math.max(0, CountWords()), chosen and kinds[turn][2] or "all")
end
