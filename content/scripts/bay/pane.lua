-- The pane of the large map, "bay.map": where the land is seen from above. Its x and z are those of the world in its middle, its zoom is in units for a
-- metre. Whoever changes them calls pane.layOut() afterwards.
local hero, coast, pictures = require "bay.hero", require "bay.coast", require "bay.pictures"

local usualZoom <const> = 12                            -- at which each mark has its place
local feastZoom <const> = 40                            -- the same at the feast, where all whom she knows stand close together
local mostZoom <const> = 24                             -- anywhere else than at the feast
local heartWithin <const> = 60                          -- metres from a place: from there its heart fits on the pane with her
local pane = {
    x = 0, z = 0,
    zoom = usualZoom,
    clearZoom = usualZoom,                              -- the zoom from which on each mark has its place, where she is now
}
local view                                              -- draws the land and the marks, as one of the program's views of maps
local rect                                              -- of the pane on the page
local scroll                                            -- an object in the pane that goes with the picture, and has her arrow
local isAwaited = false                                 -- whether a coarser picture is shown until the right one is loaded

local function clamp(value, least, most) return math.max(least, math.min(most, value)) end

-- Metres from the middle of the pane to its edges: to the side, and up.
local function halfSize(size) return size.x / pane.zoom / 2, size.y / pane.zoom / 2 end

-- Moves the pane until it shows nothing beyond the edges of a picture.
local function stayWithin(picture, size)
    local place = picture.CameraPos
    local pictureAside, pictureUp = pictures.halfSize(picture)
    local paneAside, paneUp = halfSize(size)
    -- Metres that the middle of the pane can be away from the middle of the picture.
    local mostAside, mostUp = pictureAside - paneAside, pictureUp - paneUp
    pane.x = clamp(pane.x, place.x - mostAside, place.x + mostAside)
    pane.z = clamp(pane.z, place.z - mostUp, place.z + mostUp)
end

-- Where the middle of a picture lies, in units to the right of the pane's middle and up from it.
local function offsetOf(picture) return (picture.CameraPos.x - pane.x) * pane.zoom, (picture.CameraPos.z - pane.z) * pane.zoom end

-- How large a picture is at this zoom, in units.
local function sizeOf(picture)
    local aside, up = pictures.halfSize(picture)
    return aside * 2 * pane.zoom, up * 2 * pane.zoom
end

-- Shows what x, z and zoom say. Where there is no picture of that, they are changed first.
function pane.layOut()
    local size = rect.size
    local land = pictures.all[#pictures.all]            -- the coarsest picture has all of it
    local _, landUp = pictures.halfSize(land)
    local leastZoom = size.y / landUp / 2               -- at which the land fills the pane from below to above
    pane.zoom = clamp(pane.zoom, leastZoom, math.max(mostZoom, pane.clearZoom))
    stayWithin(land, size)
    local aside, up = halfSize(size)
    local picture
    picture, isAwaited = pictures.find(pane.x, pane.z, aside, up, view)
    pictures.show(view, picture)
    view:SetViewSize(size.x, size.y)
    view:SetContentSize(sizeOf(picture))
    local right, above = offsetOf(picture)
    view:SetCenterOffset(right, above)
    scroll.anchoredPosition = { right, above }
end

-- Looks whether the right picture is loaded by now.
function pane.update() if isAwaited then pane.layOut() end end

-- What of the world lies at a place of the screen.
function pane.worldAt(screen)
    local place, picture = rect:toLocal { screen.x, screen.y, 0 }, pictures.shown[view]
    local width, height = sizeOf(picture)
    local right, up = offsetOf(picture)
    -- Where that is in the picture: from 0 at its left and lower edge to 1 at the others.
    local partRight, partUp = (place.x - right) / width + 0.5, (place.y - up) / height + 0.5
    return view:ManualScreenToWorldPoint(partRight * picture.CamPixelWidth, partUp * picture.CamPixelHeight, 10, 1)     -- seen from above, any depth will do
end

-- Whether a place of the screen lies in the pane.
function pane.has(screen)
    local place, size = rect:toLocal { screen.x, screen.y, 0 }, rect.size
    return math.abs(place.x) < size.x / 2 and math.abs(place.y) < size.y / 2
end

-- So many units to the right and up.
function pane.moveBy(right, up)
    pane.x, pane.z = pane.x + right / pane.zoom, pane.z + up / pane.zoom
    pane.layOut()
end

-- What lies at this place of the screen stays there.
function pane.zoomBy(factor, screen)
    local before = pane.worldAt(screen)
    pane.zoom = pane.zoom * factor
    pane.layOut()
    local now = pane.worldAt(screen)
    pane.x, pane.z = pane.x + before.x - now.x, pane.z + before.z - now.z
    pane.layOut()
end

-- At the next "pane.layOut" her place is in the middle, or near it: the pane shows the heart of a place, too, and stays within the finest picture that has
-- her, since beyond it all is coarser.
function pane.lookAtHer()
    local name, metres = coast.nearest(hero)
    local heart = metres < heartWithin and coast.stops[name].heart or hero
    local clearZoom = name == "feast" and feastZoom or usualZoom
    if clearZoom ~= pane.clearZoom then pane.clearZoom, pane.zoom = clearZoom, clearZoom end
    pane.x, pane.z = (hero.x + heart.x) / 2, (hero.z + heart.z) / 2
    local size = rect.size
    for _, picture in ipairs(pictures.all) do
        local place = picture.CameraPos
        local aside, up = pictures.halfSize(picture)
        if math.abs(hero.x - place.x) < aside and math.abs(hero.z - place.z) < up then
            -- At least so close that the picture fills the pane.
            pane.zoom = math.max(pane.zoom, size.x / aside / 2 + 0.01, size.y / up / 2 + 0.01)
            return stayWithin(picture, size)
        end
    end
end

-- Begins to load the picture of where she is, before the map is opened.
function pane.prepare() pictures.find(hero.x, hero.z, 0, 0, view) end

-- What the pane shows, as "marks.findSigns" wants to know it.
function pane.area()
    local size = rect.size
    return { x = pane.x * pane.zoom, y = pane.z * pane.zoom, wide = size.x, tall = size.y, zoom = pane.zoom }
end

function pane.init(itsView, itsRect, itsScroll) view, rect, scroll = itsView, itsRect, itsScroll end

return pane
