-- What a phone has in place of keys: a stick under the left thumb, buttons under the right one. They tell "bay.keys" what the player asks for.
local ui, keys, things, stones = require "bay.ui", require "bay.keys", require "bay.things", require "bay.stones"
local eye, sight, arrange = require "bay.eye", require "bay.sight", require "bay.arrange"

local touch = {}
local canvas
local room                                              -- that part of the canvas which the notch of the phone leaves free
local useButton                                         -- its group, which fades it
local cancelButton
-- Sizes, in units of the screen:
local padSize <const> = 260                             -- the round ground of the stick,
local thumbSize <const> = 112                           -- the knob on it, which follows the thumb,
local thumbReach <const> = 96                           -- and how far that moves from the middle
local large <const> = 168                               -- buttons
local middling <const> = 132
local small <const> = 112

local function drawRound(above, x, y, size, colour, corner)
    local image = SceneObject("Round", above):add(Image)
    image.sprite, image.colour = Asset.load("UI/Round", Sprite), colour
    return ui.pin(image, x, y, size, size, corner)
end

local function makeStick()
    local area = ui.pin(SceneObject("Stick", room):add(Image), 0, 0, 520, 500, { 0, 0 })    -- beside this area a finger turns the view
    area.colour = "#00000000"
    -- This comes before the stick: "bay.sight" gets a tap first. Then the stick looks for a sign there, and a sign that is hit takes the tap back.
    local trigger = area.sceneObject:add(PointerTrigger)
    trigger:on(PointerEventKind.up):add(function(event)
        if keys.leads and not Pointer.hasMoved(event) then sight.tap(event.position) end
    end)
    local pad = drawRound(area.transform, 242, -218, padSize, "#1C233380", { 0, 0 })
    pad.transform.pivot = { 0.5, 0.5 }                  -- the middle, from which the thumb moves
    local thumb = drawRound(pad.transform, 0, 0, thumbSize, "#F4EFE6C0", { 0.5, 0.5 })
    local stick = area.sceneObject:add(MyJoyStick)
    stick.pad, stick.thumb = pad.transform, thumb.transform
    stick.radius = thumbReach
    stick.deadZone = { 0.1, 0.1 }                       -- parts of the reach, to the sides and up
    stick.ThumbMoveSpeed = 20                           -- it comes after the finger within a twentieth of a second
    arrange.add("stick", area, pad)
    HUD_Helper.HUDKeepFree(pad.transform)
    return stick
end

-- Text: a word of "bay.words". X and y: from the lower right corner, so to the left and up they are below 0.
local function makeButton(text, x, y, size, action)
    local circle = drawRound(room, x, y, size, "#1C2333B0", { 1, 0 })
    circle.sceneObject:add(Button).targetGraphic = circle
    ui.text(circle.transform, text, size * 0.26, 0, 0, size, ui.paper, TextAlign.centre, { 0.5, 0.5 })
    local trigger = circle.sceneObject:add(PointerTrigger)
    local couldUse = false                              -- whether there was something to use when the finger came: it may be used by now
    trigger:on(PointerEventKind.down):add(function()
        couldUse = things.canUse()
        if not arrange.isOpen then keys.press(action) end                       -- at once, not when the finger goes
    end)
    trigger:on(PointerEventKind.up):add(function(event)
        keys.release(action)
        -- While there is nothing to use, a tap means whom or what is seen behind the button.
        local hasUse = couldUse or things.canUse()
        if action == "Use" and keys.leads and not hasUse and not Pointer.hasMoved(event) then sight.tapThrough(event.position) end
    end)
    trigger:on(PointerEventKind.drag):add(function(event) if keys.leads then eye.drag(event.movement) end end)  -- the thumb that holds it aims, too
    arrange.add(text, circle)
    HUD_Helper.HUDKeepFree(circle.transform)
    return circle.sceneObject
end

function touch.init()
    canvas = ui.canvas("UI_Sys_SkillPanel", 8)          -- the tools of testers know it by that
    room = ui.room(canvas)
    makeButton("jump", -96, -96, large, "Jump")
    useButton = makeButton("use", -296, -72, middling, "Use"):add(UIGroup)
    makeButton("throw", -104, -296, middling, "Throw")
    cancelButton = makeButton("cancel", -272, -248, small, "Back")
    makeButton("pause", -284, -924, small, "Menu")      -- beside the map
    makeButton("bag", -412, -924, small, "Bag")
    if WorldServer.Address then makeButton("chat", -540, -924, small, "Chat") end
    keys.useStick(makeStick())
end

function touch.update(_, leads)
    canvas.sceneObject.active = leads or arrange.isOpen
    useButton.alpha = (arrange.isOpen or things.canUse()) and 1 or 0.35     -- never hidden: a tap there never means the ground behind it
    cancelButton.active = arrange.isOpen or stones.isAiming
end

return touch
