-- The minimap in the corner: a round window that turns with the view. A click on it opens the large map, "bay.map", which also leads this one.
local ui, hero, eye, arrange = require "bay.ui", require "bay.hero", require "bay.eye", require "bay.arrange"
local pictures = require "bay.pictures"

local minimap = {}
local reach <const> = 45                                -- metres from her to its edge
local half <const> = 106                                -- units from its middle to its edge
local view                                              -- draws it, as one of the program's views of maps
local objects                                           -- what stands on both maps
local places                                            -- marks of places, by their ids
local parts
local turningPart                                       -- the picture and its marks
local drawn <const> = {}                                -- where she was when it was drawn last, and the yaw of the view; without yaw it is drawn anew

function minimap.redraw() drawn.yaw = nil end

function minimap.draw(isLargeOpen)
    if drawn.yaw == eye.yaw and drawn.x == hero.x and drawn.z == hero.z and drawn.isLargeOpen == isLargeOpen then return end
    drawn.yaw, drawn.x, drawn.z, drawn.isLargeOpen = eye.yaw, hero.x, hero.z, isLargeOpen
    local picture = pictures.find(hero.x, hero.z, reach, reach)
    pictures.show(view, picture)
    view:SetScale(half / reach * 2 * picture.CameraOrthographicSize / picture.CamPixelHeight)       -- units for a pixel of the picture
    turningPart.localEulerAngles = { 0, 0, eye.yaw }
    local up = math.rad(isLargeOpen and 0 or eye.yaw)   -- icons stay upright on both maps; the large one doesn't turn
    for id in pairs(places) do objects:SetObjRotationFromDirection(id, math.sin(up), math.cos(up)) end
end

function minimap.show(isShown)
    if parts.sceneObject.active == isShown then return end
    parts.sceneObject.active = isShown
    minimap.redraw()
    view:SetActive(isShown)
end

function minimap.init(itsView, allObjects, allPlaces, openLarge)
    view, objects, places = itsView, allObjects, allPlaces
    parts = Asset.load("ui/maps/small", ObjectTemplate):instantiate(ui.room(ui.canvas("Small map", 4))):get(UIContainer)
    HUD_Helper.HUDKeepFree(parts.transform)
    arrange.add("map", parts)
    turningPart = parts:GetRectTransform(0)
    local arrow = parts:GetRectTransform(1)
    view:SetNodeInfo(arrow, nil)
    parts.sceneObject:add(PointerTrigger):on(PointerEventKind.click):add(function() if not arrange.isOpen then openLarge() end end)
    MUIBlockMgr.Instance:AddBlockCheckTransform(parts.transform:find "Window")      -- its pictures aren't drawn while they lie behind a window
end

function minimap.close()
    if parts then MUIBlockMgr.Instance:RemoveBlockCheckTransform(parts.transform:find "Window") end
end

return minimap
