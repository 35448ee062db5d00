-- The minimap in the corner: a round window that turns with the view. A click on it opens the large map, "bay.map", which also leads this one.
local ui, hero, eye, arrange = require "bay.ui", require "bay.hero", require "bay.eye", require "bay.arrange"
local pictures, landmarks = require "bay.pictures", require "bay.landmarks"

local minimap = {}
local reach <const> = 45                                -- metres from her to its edge
local half <const> = 106                                -- units from its middle to its edge
local view                                              -- draws it, as one of the program's views of maps
local parts                                             -- numbered as "ui/maps/small.object.json" lists them
local turningPart                                       -- the picture and its marks
local drawn <const> = {}                                -- where she was when it was drawn last, and the yaw of the camera; without yaw it is drawn anew

-- Draws it when that has changed since the last frame. Both maps share their icons, which stay upright on the one that is seen: the large one doesn't turn.
function minimap.draw(isLargeOpen)
    if drawn.yaw == eye.yaw and drawn.x == hero.x and drawn.z == hero.z and drawn.isLargeOpen == isLargeOpen then return end
    drawn.yaw, drawn.x, drawn.z, drawn.isLargeOpen = eye.yaw, hero.x, hero.z, isLargeOpen
    local picture = pictures.find(hero.x, hero.z, reach, reach)
    pictures.show(view, picture)
    local unitsOfMetre = half / reach
    local metresOfPixel = 2 * picture.CameraOrthographicSize / picture.CamPixelHeight
    view:SetScale(unitsOfMetre * metresOfPixel)
    turningPart.localEulerAngles = { 0, 0, eye.yaw }
    landmarks.turnIcons(isLargeOpen and 0 or eye.yaw)
end

function minimap.show(isShown)
    if parts.sceneObject.active == isShown then return end
    parts.sceneObject.active = isShown
    drawn.yaw = nil
    view:SetActive(isShown)
end

function minimap.init(itsView, openLarge)
    view = itsView
    parts = Asset.load("ui/maps/small", ObjectTemplate):instantiate(ui.room(ui.canvas("Small map", 4))):get(UIContainer)
    HUD_Helper.HUDKeepFree(parts.transform)
    arrange.add("map", parts)
    turningPart = parts:GetRectTransform(0)
    local arrow = parts:GetRectTransform(1)
    view:SetNodeInfo(arrow, nil)                        -- the program turns the arrow as she turns, and moves no other part
    parts.sceneObject:add(PointerTrigger):on(PointerEventKind.click):add(function() if not arrange.isOpen then openLarge() end end)
    MUIBlockMgr.Instance:AddBlockCheckTransform(parts.transform:find "Window")      -- its pictures aren't drawn while they lie behind a window
end

function minimap.close()
    if parts then MUIBlockMgr.Instance:RemoveBlockCheckTransform(parts.transform:find "Window") end
end

return minimap
