-- Shows a newcomer where to press: all is dark but one element, which can be used through the hole.
--     guide.open(element, "guideTicket")      and a text out of bay.words
local ui, words, windows, keys = require "bay.ui", require "bay.words", require "bay.windows", require "bay.keys"

local guide = { isOpen = false }
local canvas, cover, plate, text
local element                                           -- the one that is shown
local isUsed                                            -- whether it has been clicked since

local function build()
    canvas = ui.canvas("Guide", 20000, ui.phone)        -- over all windows
    local image = SceneObject("Cover", canvas.transform):add(Image)
    image.transform:setAnchors({ 0, 0 }, { 1, 1 })
    image.transform.sizeDelta, image.colour, image.material = { 0, 0 }, "#0A0E1A99", Asset.load("ui/guide", Material)
    cover = image.sceneObject:add(GuideMaskRaycastFilter)
    cover.canvasRect = canvas.transform
    -- Whether the cover takes a click at a point of the screen. In the hole it doesn't: there a click uses the element, which is noted here.
    cover.m_kRaycastLocationValidEvent = function(point, camera)
        local isOutside = not cover:IsRectangleContainsScreenPoint(element, point, camera)
        if not isOutside and Input.wentUp(Key.mouseLeft) then isUsed = true end
        return isOutside
    end
    cover.m_kPointerClickEvent = function() guide.leave() end
    plate = ui.plate(canvas.transform, 0, 0, 0, 0, ui.accent)
    plate.pointerTarget = false
    text = ui.label(plate.transform, 24, 0, 0, 700, ui.night)
end

function guide.open(shown, key)
    if not canvas then build() end
    windows.cover(guide)                                -- this sets "guide.isOpen", and "windows.uncover" takes it back
    element = shown
    isUsed = false
    canvas.sceneObject.active = true
    words.follow(text, key)
    cover:InitGuideView(element, 16, 16, 8, false)      -- the hole is 16 units wider and higher than the element, and not round
end

function guide.leave()
    if not guide.isOpen then return end
    windows.uncover(guide)
    canvas.sceneObject.active = false
end

function guide.readKeys() if keys.went "Choose" then guide.leave() end end

-- Hole and text follow the element. The guide closes when the element is gone, or was used.
function guide.update()
    if not guide.isOpen then return end
    if isUsed or not element:alive() or not element.sceneObject.activeInTree then return guide.leave() end
    cover:RefreshGuideView(element)
    local corner, scale = element.position, canvas.scale    -- the upper left one in pixels, and how many pixels a unit has
    local left, top = corner.x / scale, canvas.transform.size.y - corner.y / scale
    local room = text:measure(text.text)
    ui.pin(plate, left, top + element.size.y + 20, room.x + 40, room.y + 20)
    ui.pin(text, 20, 10, room.x + 2, room.y)
end

return guide
