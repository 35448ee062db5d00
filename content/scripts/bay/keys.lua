-- Keys, mouse and pad. What they ask for is read once a frame, as from the fingers of "bay.touch".
local eye = require "bay.eye"

local keys = { hint = "hint", useKey = "<b>E</b>  " }

local function axis(less, more) return (Input.isDown(more) and 1 or 0) - (Input.isDown(less) and 1 or 0) end

function keys.init() end

function keys.update(leads) Cursor.locked = leads end

-- Where to go as seen from the camera, up to 1 long; then slowly, jump, use, throw, and in a hurry.
function keys.read(delta)
    local mouse, stick, walk = Input.mouseMovement, Input.rightStick, Input.leftStick
    eye.turn(mouse.x * 0.16 + stick.x * 140 * delta, mouse.y * 0.12 + stick.y * 90 * delta, Input.wheel.y)
    local right, ahead = axis(Key.a, Key.d) + walk.x, axis(Key.s, Key.w) + walk.y
    local long = math.max(1, math.sqrt(right * right + ahead * ahead))
    return right / long, ahead / long, Input.isDown(Key.shift), Input.wentDown(Key.space) or Input.wentDown(Key.padSouth), Input.wentDown(Key.e) or Input.wentDown(Key.padWest),
        Input.isDown(Key.mouseRight) or Input.isDown(Key.padLeftTrigger), Input.isDown(Key.ctrl) or Input.isDown(Key.padLeftStick)
end

function keys.close() Cursor.locked, Cursor.visible = false, true end

return keys
