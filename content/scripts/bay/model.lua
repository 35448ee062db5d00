-- Figures inside panels. They stand far below the ground, before a camera of their own.
--     local frame = model.frame(plate.transform, 24, 24, 300, 420)
--     frame:show(figure)                               -- out of bay.figure
--     frame:turn(5)
--     frame:hide()
local day = require "bay.day"

local model = {}
model.__index = model

local manager <const> = UIModelRenderManager.Instance
local depth <const> = -300                              -- the height at which they stand, in metres
local figureHeight <const> = 1.85                       -- metres
local fieldOfView <const> = 5.3                         -- degrees
local metresToCamera <const> = 30                       -- the manager puts them there: its iBaseDepth
local screenHeight <const> = 2 * metresToCamera * math.tan(math.rad(fieldOfView / 2))       -- metres that the screen is high where they stand
local camera
local lamp                                              -- before them it is never dark
local frames = {}                                       -- by the transforms of their figures

-- The manager has put a figure's feet in the middle of its frame. It gets as large as the frame allows, and its own middle there.
local function fit(transform)
    local frame, place = frames[transform], transform.position
    if not frame then return end
    local size = frame.rect.size.y * frame.canvas.scale / Screen.height * screenHeight / (figureHeight * 1.12)
    transform.localScale = { size, size, size }
    transform.position = { place.x, place.y - figureHeight * size * 0.5, place.z }
end

-- One camera for all. It is far away and sees little, so that figures at the edge of the screen look as those in the middle.
local function open()
    if camera and camera:alive() then return end
    camera = SceneObject("Eye of the panels"):add(Camera)
    camera.transform.position, camera.fieldOfView, camera.near, camera.far = { 0, depth, 0 }, fieldOfView, 4, 60
    camera.path, camera.shadows = 1, false              -- the path "Models of the interface" of the render pipeline
    lamp = SceneObject("Lamp of the panels"):add(Light)
    lamp.kind, lamp.colour, lamp.range = LightKind.point, "#FFF0DC", 12
    manager.m_kModelCamera, manager.LuaRefreshUIModel = camera, fit
    manager.GetCameraMaxNearOffset, manager.GetCameraMaxFarOffset = function() return 14 end, function() return 0 end
end

-- A part of a panel; x and y are counted from the panel's upper left corner, to the right and down.
function model.frame(above, x, y, width, height)
    open()
    local image = SceneObject("Model", above):add(RawImage)
    local rect = image.rect
    rect:setAnchors({ 0, 1 }, { 0, 1 })
    rect.pivot, rect.size, rect.anchoredPosition = { 0, 1 }, { width, height }, { x, -y }
    image.texture = Asset.load("Clear", Texture)
    return setmetatable({ image = image, rect = rect, yaw = 180 }, model)
end

function model:show(figure)
    self:hide()
    self.figure, self.canvas, figure.isInPanel = figure, self.image.canvas, true
    frames[figure.transform] = self
    manager:AddModelUINode(self.rect, self.canvas, figure.transform)
    self:turn(0)
end

function model:turn(degrees)
    self.yaw = self.yaw + degrees
    if self.figure then self.figure.transform.eulerAngles = { 0, self.yaw, 0 } end
end

-- To be called in each frame for the figure that the player looks at: the wheel brings it nearer, and the lamp stands before it.
function model:refocus()
    if not self.figure then return end
    manager:SetLookAtTransform(self.figure.transform)
    local place = self.figure.transform.position
    lamp.transform.position = { place.x - 0.4, place.y + 2.1, place.z - 3 }
    lamp.intensity = math.max(0, day.lamps - 0.8) * 9
end

function model:hide()
    if self.figure then
        manager:RemoveModelUINode(self.figure.transform, self.canvas)
        frames[self.figure.transform] = nil
    end
    self.figure = nil
end

return model
