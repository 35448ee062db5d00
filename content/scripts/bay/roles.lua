-- Who comes ashore: five stand on a raft before the town, and one of them is she as she is now. One is chosen, the others fade, and from then on
-- the player is that one.
local hero, figure, looks, ui, eye = require "bay.hero", require "bay.figure", require "bay.looks", require "bay.ui", require "bay.eye"
local films, deeds = require "bay.films", require "bay.deeds"

local roles = { isOpen = false }
local secondary <const> = 1                             -- the channel of this scene's film
local guests <const> = {
    { skin = "tan", hair = "hair-long_black", hat = "straw-hat_red", top = "shirt_mustard", legs = "skirt_blue" },
    { skin = "dark", hair = "hair-fringe_black", top = "sailor-jacket_navy", legs = "trousers_cream", over = "neckerchief_yellow" },
    { skin = "rosy", hair = "hair-fringe_brown", top = "vest_teal", legs = "trousers_brown", over = "neckerchief_red" },
    { skin = "fair", hair = "hair-long_grey", hat = "scarf_rose", top = "vest_plum", legs = "skirt_green" },
    { skin = "brown", hair = "hair-knot_red", hat = "cap_red", top = "shirt_navy", legs = "trousers_slate", over = "apron_brown" },
}
local figures, chosen, manager, places, welcome, x, isLeaving, back, sheet = {}, 3, nil, nil, nil, 0, false, nil, nil
local herself, warning = 3, nil                         -- which of them she is; what is said while another one is chosen
local hasWaved = false                                  -- the chosen one has, and is awaited on the pier
local glow, warm <const>, fade <const> = nil, 2.5, 1.6   -- the light that falls on her then, how bright it becomes, and seconds in which the others go
local load, missing = nil, #guests                      -- their raft, and how many haven't come

local function chooseRole(number)
    if isLeaving then return end
    chosen = (number - 1) % #guests + 1
    warning.active = chosen ~= herself and looks.isChosen()
    figures[chosen]:play("Wave", 1, true)
end

-- She takes the place of whom she has chosen, whatever she wears by now, or else of whoever looks most like her.
local function joinThem()
    local mine, most, role = looks.mine(), -1, deeds.get "role"
    for number, look in ipairs(guests) do
        local same = 0
        for place in pairs(looks.wardrobe) do if look[place] == mine[place] then same = same + 1 end end
        if same > most then herself, most = number, same end
    end
    if guests[role] then herself = role end
    guests[herself], chosen = mine, herself
    if figures[herself] then figures[herself]:dress(mine) end
end

local function closePage()
    if isLeaving then return end
    manager:StopVideo()
    films.goOn()
    roles.isOpen, hasWaved, manager.sceneObject.active, welcome.active = false, false, false, false
    manager:ResetRoleFade()
    back()
end

local function become()
    if isLeaving then return end
    isLeaving, sheet.active = true, false
    for place in pairs(looks.wardrobe) do looks.keep(place, guests[chosen][place]) end
    deeds.set("role", chosen)
    hero.figure:dress(looks.mine())                     -- now: it takes a moment until she stands on the pier like that
    figures[chosen]:play("Wave", 1, true)
    manager:RoleFadeOut(chosen, fade)
    glow.intensity = 0
    welcome.transform.localPosition = { places:child(chosen - 1).localPosition.x, 0.75, 0 }
    manager:PlayTimeline(welcome, function() isLeaving, hasWaved = false, true end)
end

local function placeFigures()
    manager = Scene.find(LC_CreateOrSelectRoleManager)
    local root = manager.transform
    places, welcome = root:find("Places"), root:find("Welcome").sceneObject
    glow = welcome:getBelow(Light, true)
    manager:SetDisplayTargetToMesh(root:find("Screen/Cloth").sceneObject)
    for number, look in ipairs(guests) do
        local own = { head = "head_" .. look.skin }
        for place, name in pairs(look) do own[place] = name end
        local one = figure.make(own)
        one.transform:setParent(places:child(number - 1))
        one.transform.localPosition, one.transform.localEulerAngles = { 0, 0, 0 }, { 0, 180 + (number - 3) * 7, 0 }
        figures[number] = one
    end
end

local function showThem(canvas, showSheet)
    manager.sceneObject.active, roles.isOpen, x = true, true, 0
    films.rest()
    AudioManager.SetRTPCValue("Near_Film", 0.5)
    VideoManager.Instance:PlayByChannel(secondary, "boat.avi", "", nil, nil, true, true)       -- what awaits them ashore, again and again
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

-- Once all five are there; isWanted says whether anybody still waits for them then.
function roles.open(canvas, showSheet, whenClosed, isWanted)
    back = whenClosed
    joinThem()
    if missing == 0 then return showThem(canvas, showSheet) end
    load = load or Scene.load("roles", SceneMode.add)
    if not load then return whenClosed() end            -- why is in the log
    load.completed:add(function()
        placeFigures()
        for _, one in ipairs(figures) do
            one:whenReady(function()
                missing = missing - 1
                if missing == 0 and isWanted() then showThem(canvas, showSheet) end
            end)
        end
    end)
end

-- How much of them is there, from 0 to 1.
function roles.part() return load and (load.progress + 1 - missing / #guests) / 2 or 0 end

function roles.close() if roles.isOpen then manager:StopVideo() end end

-- A click on one of them means him.
local function readClick()
    if not Input.wentDown(Key.mouseLeft) then return end
    local at, best, least = Input.mousePosition, nil, Screen.height * 0.12
    if #Pointer.cast(Vector2(at.x, at.y)) > 0 then return end
    for number, one in ipairs(figures) do
        local place = one.transform.position
        local middle = Camera.main:worldToScreen { place.x, place.y + 0.9, place.z }
        local far = math.abs(middle.x - at.x)
        if far < least and math.abs(middle.y - at.y) < Screen.height * 0.4 then best, least = number, far end
    end
    if best then chooseRole(best) end
end

-- Whoever is chosen steps forward, and the camera goes along.
function roles.watch(delta)
    if hasWaved and hero.figure.isDressed then return closePage() end
    readClick()
    local near = math.min(1, delta * 5)
    if isLeaving then glow.intensity = math.min(warm, glow.intensity + delta * warm / fade) end
    for number, one in ipairs(figures) do
        local place = one.transform.localPosition
        one.transform.localPosition = { 0, 0, place.z + ((number == chosen and -0.75 or 0) - place.z) * near }
    end
    x = x + (places:child(chosen - 1).localPosition.x - x) * near
    eye.showFrom(4, { 2 + x * 0.55, 2.35, -72.6 }, { 3, x * 1.6, 0 })
end

return roles
