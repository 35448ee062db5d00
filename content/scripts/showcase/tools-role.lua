-- Writes the numbers of all skills one after another, and presses the button, until somebody takes over.
local field, use = Scene.findObject("Number"):get(InputField), Scene.findObject("Use it"):get(Button)
local skills <const> = { 111002, 111001, 111003, 111004 }
local wait, turn = 1.3, 0

function Update(delta)
    if Input.mouseMovement.x ~= 0 or Input.wentDown(Key.anyKey) then wait = math.huge end
    wait = wait - delta
    if wait > 0 then return end
    wait, turn = 3, turn % #skills + 1
    field.text = tostring(skills[turn])
    use.clicked:raise()
end
