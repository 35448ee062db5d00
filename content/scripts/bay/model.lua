-- Figures inside panels. They stand far below the ground, before a camera of their own.
--     local frame = model.frame(plate.transform, 24, 24, 300, 420)
--     frame:show(figure)                               -- out of bay.figure
--     frame:turn(5)
--     frame:hide()
local day = require "bay.day"

local model = {}
model.__index = model

local manager <const> = UIModelRenderManager.Instance   -- shows in each panel what the camera sees of the figure behind it
local cameraHeight <const> = -300                       -- metres: far below the ground
local figureHeight <const> = 1.85                       -- metres
local margin <const> = 1.12                             -- how much higher a frame is than the figure in it
local fieldOfView <const> = 5.3                         -- degrees
local metresToCamera <const> = 30                       -- from the figures: the "iBaseDepth" of the manager, which puts them there
local screenHeight <const> = 2 * metresToCamera * math.tan(math.rad(fieldOfView / 2))       -- how many metres the screen shows there, from edge to edge
local camera
local lamp                                              -- lights the figures by night, too
local frames = {}                                       -- by the transforms of their figures

-- The manager has put a figure's feet behind the middle of its frame. The figure gets as large as the frame allows, and sinks until its own middle is
-- there.
local function fit(transform)
    local frame, place = frames[transform], transform.position
    if not frame then return end
    local partOfScreen = frame.rect.size.y * frame.canvas.scale / Screen.height         -- how much of the screen's height the frame takes
    local size = partOfScreen * screenHeight / (figureHeight * margin)
    transform.localScale = { size, size, size }
    transform.position = { place.x, place.y - figureHeight * size * 0.5, place.z }
end

-- Makes the camera for all frames, unless there is one. It is far away and sees little, so that figures at the edge of the screen look like those in the
-- middle.
local function needCamera()
    if camera and camera:alive() then return end
    camera = SceneObject("Eye of the panels"):add(Camera)
    camera.transform.position, camera.fieldOfView = { 0, cameraHeight, 0 }, fieldOfView
    camera.near, camera.far = 4, 60
    camera.path = 1                                     -- the path "Models of the interface" of the render pipeline
    camera.shadows = false
    lamp = SceneObject("Lamp of the panels"):add(Light)
    lamp.kind, lamp.colour, lamp.range = LightKind.point, "#FFF0DC", 12
    manager.LuaRefreshUIModel = fit
    manager.m_kModelCamera = camera
    manager.GetCameraMaxNearOffset = function() return 14 end           -- metres that the wheel may bring the camera nearer
    manager.GetCameraMaxFarOffset = function() return 0 end             -- and farther away than it is at first
end

-- A part of a panel for one figure. Above: the transform of the panel; x and y are counted from its upper left corner, to the right and down.
function model.frame(above, x, y, width, height)
    needCamera()
    local image = SceneObject("Model", above):add(RawImage)
    local rect = image.rect
    rect:setAnchors({ 0, 1 }, { 0, 1 })
    rect.pivot, rect.size, rect.anchoredPosition = { 0, 1 }, { width, height }, { x, -y }
    image.texture = Asset.load("Clear", Texture)
    return setmetatable({ image = image, rect = rect, yaw = 180 }, model)
end

function model:show(figure)
    self:hide()
    self.figure, self.canvas = figure, self.image.canvas
    figure.isInPanel = true                             -- gives its body a shadow of its own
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
