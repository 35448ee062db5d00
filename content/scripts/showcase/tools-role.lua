-- Presses the button by itself, until somebody takes the mouse.
local use, wait = Scene.findObject("Use it"):get(Button), 1.6

function Update(delta)
    if Input.mouseMovement.x ~= 0 then wait = math.huge end
    wait = wait - delta
    if wait > 0 then return end
    wait = 3
    use.clicked:raise()
end
