-- Figures inside panels. They stand far below the ground, before a camera of their own.
--     local frame = model.frame(plate.transform, 24, 24, 300, 420)
--     frame:show(one)                                  -- a figure out of bay.figure
--     frame:turn(5)
--     frame:hide()
local day = require "bay.day"

local model = {}
model.__index = model

local manager <const>, below <const>, tall <const> = UIModelRenderManager.Instance, -300, 1.85
local seen <const> = 2 * 30 * math.tan(math.rad(5.3 / 2))      -- metres from the lower to the upper edge of the screen
local eye, lamp                                         -- before them it is never dark
local frames = {}                                       -- by their figures

-- One camera for all. It is far away and sees little, so that figures at the edge of the screen look as those in the middle.
local function open()
    if eye and eye:alive() then return end
    eye = SceneObject("Eye of the panels"):add(Camera)
    eye.transform.position, eye.fieldOfView, eye.near, eye.far = { 0, below, 0 }, 5.3, 4, 60
    eye.path, eye.shadows = 1, false
    lamp = SceneObject("Lamp of the panels"):add(Light)
    lamp.kind, lamp.colour, lamp.range = LightKind.point, "#FFF0DC", 12
    manager.m_kModelCamera = eye
    manager.GetCameraMaxNearOffset, manager.GetCameraMaxFarOffset = function() return 14 end, function() return 0 end
    -- As large as the frame allows. Its feet are its place.
    manager.LuaRefreshUIModel = function(transform)
        local frame, at = frames[transform], transform.position
        if not frame then return end
        local size = frame.rect.size.y * frame.canvas.scale / Screen.height * seen / (tall * 1.12)
        transform.localScale = { size, size, size }
        transform.position = { at.x, at.y - tall * size * 0.5, at.z }
    end
end

-- A part of a panel, from its upper left corner.
function model.frame(above, x, y, width, height)
    open()
    local image = SceneObject("Model", above):add(RawImage)
    local rect = image.rect
    rect:setAnchors({ 0, 1 }, { 0, 1 })
    rect.pivot, rect.size, rect.anchoredPosition = { 0, 1 }, { width, height }, { x, -y }
    image.texture = Asset.load("Clear", Texture)
    return setmetatable({ image = image, rect = rect, face = 180 }, model)
end

function model:show(one)
    self:hide()
    self.one, self.canvas, one.isInPanel = one, self.image.canvas, true
    frames[one.transform] = self
    manager:AddModelUINode(self.rect, self.canvas, one.transform)
    self:turn(0)
end

function model:turn(by)
    self.face = self.face + by
    if self.one then self.one.transform.eulerAngles = { 0, self.face, 0 } end
end

-- What the wheel brings nearer; in each frame.
function model:refocus()
    if not self.one then return end
    manager:SetLookAtTransform(self.one.transform)
    local at = self.one.transform.position
    lamp.transform.position, lamp.intensity = { at.x - 0.4, at.y + 2.1, at.z - 3 }, math.max(0, day.lamps - 0.8) * 9
end

function model:hide()
    if self.one then
        manager:RemoveModelUINode(self.one.transform, self.canvas)
        frames[self.one.transform] = nil
    end
    self.one = nil
end

return model
