-- On a phone: a stick under the left thumb, buttons under the right one. A finger anywhere else looks round, two fingers come nearer.
local ui, eye, ways, plates = require "bay.ui", require "bay.eye", require "bay.ways", require "bay.plates"

local touch = { hint = "touchHint", useKey = "" }
local canvas, stick, useButton
local jumps, uses = false, false

local function round(above, x, y, size, colour, corner)
    local image = SceneObject("Round", above):add(Image)
    image.sprite, image.colour = Asset.load("UI/Round", Sprite), colour
    return ui.place(image, x, y, size, size, corner)
end

local function thumbStick()
    local area = ui.place(SceneObject("Stick", canvas.transform):add(Image), 0, 0, 820, 760, { 0, 0 })
    area.colour = "#00000000"
    local pad = round(area.transform, 242, -218, 260, "#1C233380", { 0, 0 })
    pad.transform.pivot = { 0.5, 0.5 }                  -- the stick turns about it
    local thumb = round(pad.transform, 0, 0, 112, "#F4EFE6C0", { 0.5, 0.5 })
    stick = area.sceneObject:add(Joystick)
    stick.pad, stick.thumb, stick.radius, stick.deadZone = pad.transform, thumb.transform, 96, { 0.1, 0.1 }
end

local function roundButton(key, x, y, size, action)
    local face = round(canvas.transform, x, y, size, "#1C2333B0", { 1, 0 })
    local button = face.sceneObject:add(Button)
    button.targetGraphic = face
    ui.text(face.transform, key, 28, 0, 0, size, ui.paper, TextAlign.centre, { 0.5, 0.5 })
    face.sceneObject:add(PointerTrigger):on(PointerEventKind.down):add(action)       -- at once, not when the finger goes
    return face.sceneObject
end

function touch.dragged(finger)
    if not finger.overUI then eye.turn(finger.movement.x / Screen.width * 200, finger.movement.y / Screen.width * 200, 0) end
end

function touch.tapped(finger)
    if canvas.sceneObject.active and not finger.overUI and not plates.tap(finger.position.x, finger.position.y) then ways.point(Camera.main:screenRay(finger.position)) end
end

function touch.pinched(fingers)
    if not fingers.overUI then eye.turn(0, 0, fingers.pinch / Screen.height * 12) end
end

function touch.init(menu)
    canvas = ui.canvas("Touch", 8)
    thumbStick()
    roundButton("jump", -96, -96, 168, function() jumps = true end)
    useButton = roundButton("use", -296, -72, 132, function() uses = true end)
    roundButton("pause", -64, -888, 112, menu)
    Gestures.dragged:add(touch.dragged)
    Gestures.tapped:add(touch.tapped)
    Gestures.pinched:add(touch.pinched)
end

function touch.update(leads, canUse)
    canvas.sceneObject.active = leads
    useButton.active = canUse
end

-- Where to go as seen from the camera, up to 1 long; then slowly, jump, use.
function touch.read()
    local value, jump, use = stick.value, jumps, uses
    jumps, uses = false, false
    return value.x, value.y, false, jump, use
end

function touch.close()
    Gestures.dragged:remove(touch.dragged)
    Gestures.tapped:remove(touch.tapped)
    Gestures.pinched:remove(touch.pinched)
end

return touch
