-- Who comes ashore: five stand on a raft before the town, and one of them looks as the player does now. She chooses one, the others fade, and from
-- then on she is that one.
local hero, figure, looks, ui, eye = require "bay.hero", require "bay.figure", require "bay.looks", require "bay.ui", require "bay.eye"
local films, deeds = require "bay.films", require "bay.deeds"

local roles = { isOpen = false }
local channel <const> = 1                               -- of this scene's film
-- The camera before the raft. It goes along with whoever is chosen, but not as far to the side as he stands, and turns a little towards him.
local raftCamera <const> = 4                            -- its number among the town's cameras
local cameraX <const> = 2                               -- metres: where it is while the one in the middle is chosen
local cameraY <const> = 2.35
local cameraZ <const> = -72.6
local cameraPitch <const> = 3                           -- degrees that it looks down
local asideAMetre <const> = 0.55                        -- metres that it goes to the side for each metre that he stands aside,
local turnAMetre <const> = 1.6                          -- and degrees that it turns for each of them
local partASecond <const> = 5                           -- of the way that is left: he and the camera go fast at first, then ever more slowly
local brightest <const> = 2.5                           -- how bright the light becomes that falls on who is welcomed
local secondsToFade <const> = 1.6                       -- in which the others go
local stepForward <const> = 0.75                        -- metres that who is chosen stands before the others
-- What they wear. One of them gets what she has on.
local guests <const> = {
    { skin = "tan", hair = "hair-long_black", hat = "straw-hat_red", top = "shirt_mustard", legs = "skirt_blue" },
    { skin = "dark", hair = "hair-fringe_black", top = "sailor-jacket_navy", legs = "trousers_cream", over = "neckerchief_yellow" },
    { skin = "rosy", hair = "hair-fringe_brown", top = "vest_teal", legs = "trousers_brown", over = "neckerchief_red" },
    { skin = "fair", hair = "hair-long_grey", hat = "scarf_rose", top = "vest_plum", legs = "skirt_green" },
    { skin = "brown", hair = "hair-knot_red", hat = "cap_red", top = "shirt_navy", legs = "trousers_slate", over = "apron_brown" },
}
local herself = 3                                       -- the number of the one who looks as she does
local chosen = 3                                        -- and of the one who is chosen

-- Their raft.
local loading                                           -- the scene, as soon as somebody has asked for it
local missing = #guests                                 -- how many figures haven't come
local manager
local places                                            -- a transform with a child for each of them, where he stands
local figures = {}
local cameraAside = 0                                   -- metres from the middle of the raft to the side, towards whoever is chosen

-- The welcome of who was chosen, which ends with a wave.
local welcome                                           -- the object that shows it
local glow                                              -- its light
local isWelcoming = false
local hasWaved = false                                  -- the welcome is over

local sheet
local warning                                           -- what is said while somebody else than she is chosen
local whenClosed

local function chooseRole(number)
    if isWelcoming then return end
    chosen = (number - 1) % #guests + 1
    warning.active = chosen ~= herself and looks.isChosen()
    figures[chosen]:play("Wave", 1, true)
end

-- The number of whoever looks most like somebody.
local function findMostAlike(wanted)
    local best, most = nil, -1
    for number, look in ipairs(guests) do
        local same = 0
        for slot in pairs(looks.wardrobe) do if look[slot] == wanted[slot] then same = same + 1 end end
        if same > most then best, most = number, same end
    end
    return best
end

-- She stands where whoever she chose the last time stood, whatever she wears by now; the first time, in place of whoever looks most like her.
local function joinThem()
    local mine, former = looks.mine(), deeds.get "role"
    herself = guests[former] and former or findMostAlike(mine)
    guests[herself], chosen = mine, herself
    if figures[herself] then figures[herself]:dress(mine) end
end

local function closePage()
    if isWelcoming then return end
    manager:StopVideo()
    films.goOn()
    roles.isOpen, hasWaved = false, false
    manager.sceneObject.active, welcome.active = false, false
    manager:ResetRoleFade()
    whenClosed()
end

local function become()
    if isWelcoming then return end
    isWelcoming, sheet.active = true, false
    for slot in pairs(looks.wardrobe) do looks.keep(slot, guests[chosen][slot]) end
    deeds.set("role", chosen)
    hero.figure:dress(looks.mine())                     -- now: it takes a moment until she stands on the pier like that
    figures[chosen]:play("Wave", 1, true)
    manager:RoleFadeOut(chosen, secondsToFade)
    glow.intensity = 0
    welcome.transform.localPosition = { places:child(chosen - 1).localPosition.x, 0.75, 0 }
    manager:PlayTimeline(welcome, function() isWelcoming, hasWaved = false, true end)
end

local function placeFigures()
    manager = Scene.find(LC_CreateOrSelectRoleManager)
    local root = manager.transform
    places, welcome = root:find("Places"), root:find("Welcome").sceneObject
    glow = welcome:getBelow(Light, true)
    manager:SetDisplayTargetToMesh(root:find("Screen/Cloth").sceneObject)
    for number, look in ipairs(guests) do
        local withHead = { head = "head_" .. look.skin }
        for slot, name in pairs(look) do withHead[slot] = name end
        local guest = figure.make(withHead)
        guest.transform:setParent(places:child(number - 1))
        guest.transform.localPosition = { 0, 0, 0 }
        guest.transform.localEulerAngles = { 0, 180 + (number - 3) * 7, 0 }         -- to the camera: the third one stands in the middle
        figures[number] = guest
    end
end

local function showThem(canvas, showSheet)
    manager.sceneObject.active, roles.isOpen, cameraAside = true, true, 0
    films.rest()
    AudioManager.SetRTPCValue("Near_Film", 0.5)
    VideoManager.Instance:PlayByChannel(channel, "boat.avi", "", nil, nil, true, true)  -- what awaits them ashore, again and again
    local page = ui.plate(canvas.transform, 0, -48, 864, 104, ui.ink, { 0.5, 0 })
    ui.button(page.transform, "other", 24, 24, 256, function() chooseRole(chosen + 1) end)
    ui.button(page.transform, "confirm", 304, 24, 256, become, true)
    ui.button(page.transform, "back", 584, 24, 256, closePage)
    warning = ui.plate(page.transform, 0, -56, 864, 48).sceneObject
    ui.text(warning.transform, "otherClothes", 20, 24, 10, 816, nil, TextAlign.centre)
    sheet = page.sceneObject
    showSheet(sheet, closePage)
    chooseRole(chosen)
end

-- Shows them once all five are there, if isWanted() still says so then. Calls showSheet(sheet, closePage) with their buttons, and whenDone() at last.
function roles.open(canvas, showSheet, whenDone, isWanted)
    whenClosed = whenDone
    joinThem()
    if missing == 0 then return showThem(canvas, showSheet) end
    loading = loading or Scene.load("roles", SceneMode.add)
    if not loading then return whenClosed() end         -- why is in the log
    loading.completed:add(function()
        placeFigures()
        for _, guest in ipairs(figures) do
            guest:whenReady(function()
                missing = missing - 1
                if missing == 0 and isWanted() then showThem(canvas, showSheet) end
            end)
        end
    end)
end

-- How much of the scene and its figures has been loaded, from 0 to 1.
function roles.part() return loading and (loading.progress + 1 - missing / #guests) / 2 or 0 end

function roles.close() if roles.isOpen then manager:StopVideo() end end

-- A click chooses whoever is nearest to it, if it isn't too far beside him.
local function readClick()
    if not Input.wentDown(Key.mouseLeft) then return end
    local mouse = Input.mousePosition
    if #Pointer.cast(Vector2(mouse.x, mouse.y)) > 0 then return end     -- it is for a button
    local best, least = nil, Screen.height * 0.12
    for number, guest in ipairs(figures) do
        local place = guest.transform.position
        local middle = Camera.main:worldToScreen { place.x, place.y + 0.9, place.z }
        local aside = math.abs(middle.x - mouse.x)
        if aside < least and math.abs(middle.y - mouse.y) < Screen.height * 0.4 then best, least = number, aside end
    end
    if best then chooseRole(best) end
end

-- Whoever is chosen steps forward, and the camera goes along.
function roles.watch(delta)
    if hasWaved and hero.figure.isDressed then return closePage() end
    readClick()
    if isWelcoming then glow.intensity = math.min(brightest, glow.intensity + delta * brightest / secondsToFade) end
    local part = math.min(1, delta * partASecond)       -- of the way that is left
    for number, guest in ipairs(figures) do
        local z, wanted = guest.transform.localPosition.z, number == chosen and -stepForward or 0
        guest.transform.localPosition = { 0, 0, z + (wanted - z) * part }
    end
    cameraAside = cameraAside + (places:child(chosen - 1).localPosition.x - cameraAside) * part
    eye.showFrom(raftCamera, { cameraX + cameraAside * asideAMetre, cameraY, cameraZ }, { cameraPitch, cameraAside * turnAMetre, 0 })
end

return roles
