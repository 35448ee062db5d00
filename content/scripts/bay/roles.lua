-- Who comes ashore: five stand on a raft before the town, and one of them looks as the player does now. She chooses one, the others fade, and from
-- then on she is that one.
local hero, figure, looks, ui, eye = require "bay.hero", require "bay.figure", require "bay.looks", require "bay.ui", require "bay.eye"
local films, deeds = require "bay.films", require "bay.deeds"

local roles = { isOpen = false }
local channel <const> = 1                               -- of the film that is shown on the raft
-- The camera before the raft. It goes to the side with whoever is chosen, but only a part of the way, and turns a little towards him.
local raftCamera <const> = 4                            -- its number among the town's cameras
-- Where the camera is while the one in the middle is chosen, in metres:
local cameraX <const> = 2
local cameraY <const> = 2.35
local cameraZ <const> = -72.6
local cameraPitch <const> = 3                           -- degrees that it looks down
-- What the camera does for each metre that the chosen one stands beside the middle:
local cameraAside <const> = 0.55                        -- metres to the side
local cameraTurn <const> = 1.6                          -- degrees
local partASecond <const> = 5                           -- of the way that is left: the chosen one and the camera go fast at first, then more slowly
local brightest <const> = 2.5                           -- how bright the light becomes that falls on who is welcomed
local secondsToFade <const> = 1.6                       -- in which the others go
local stepForward <const> = 0.75                        -- metres that who is chosen stands before the others
-- What the five wear. One of them gets what the player wears.
local outfits <const> = {
    { skin = "tan", hair = "hair-long_black", hat = "straw-hat_red", top = "shirt_mustard", legs = "skirt_blue" },
    { skin = "dark", hair = "hair-fringe_black", top = "sailor-jacket_navy", legs = "trousers_cream", over = "neckerchief_yellow" },
    { skin = "rosy", hair = "hair-fringe_brown", top = "vest_teal", legs = "trousers_brown", over = "neckerchief_red" },
    { skin = "fair", hair = "hair-long_grey", hat = "scarf_rose", top = "vest_plum", legs = "skirt_green" },
    { skin = "brown", hair = "hair-knot_red", hat = "cap_red", top = "shirt_navy", legs = "trousers_slate", over = "apron_brown" },
}
local herself = 3                                       -- the number of the one who looks as the player does
local chosen = 3                                        -- the number of the one who is chosen

-- The scene with the raft:
local loading                                           -- its loading, as soon as somebody has asked for it; also when it is done
local missing = #outfits                                -- how many figures can't be seen yet
local manager                                           -- the component that shows the raft, its film and the welcome
local places                                            -- a transform with a child for each of the five, where he stands
local figures = {}                                      -- of the five
local chosenAside = 0                                   -- metres from the middle to the chosen one; after another choice it changes little by little

-- Whoever was chosen is welcomed with light, and waves:
local welcome                                           -- the object that shows this
local glow                                              -- its light
local isWelcoming = false                               -- whether it goes on: nothing else can be chosen meanwhile
local hasWelcomed = false                               -- whether it is over, and the page waits to be closed

local sheet                                             -- the object with the buttons
local warning                                           -- the object that says, while another one is chosen, that the player loses her own clothes
local whenClosed                                        -- called when the page has been closed

local function chooseRole(number)
    if isWelcoming then return end
    chosen = (number - 1) % #outfits + 1
    warning.active = chosen ~= herself and looks.isChosen()
    figures[chosen]:play("Wave", 1, true)
end

-- The number of the one whose look has most in common with the wanted one.
local function findMostAlike(wanted)
    local best, most = nil, -1
    for number, look in ipairs(outfits) do
        local same = 0                                  -- how many slots have the same in both looks
        for slot in pairs(looks.wardrobe) do if look[slot] == wanted[slot] then same = same + 1 end end
        if same > most then best, most = number, same end
    end
    return best
end

-- One of the five gets the player's look: the one whom she chose the last time, whatever she wears by now; the first time, the one most like her.
local function joinThem()
    local mine, lastChosen = looks.mine(), deeds.get "role"
    herself = outfits[lastChosen] and lastChosen or findMostAlike(mine)
    outfits[herself] = mine
    chosen = herself
    if figures[herself] then figures[herself]:dress(mine) end
end

-- The raft is shown no more, whatever goes on there.
function roles.leave()
    if not roles.isOpen then return end
    manager:StopVideo()
    films.goOn()
    roles.isOpen, isWelcoming, hasWelcomed = false, false, false
    manager.sceneObject.active, welcome.active = false, false
    manager:ResetRoleFade()
end

local function closePage()
    if isWelcoming then return end
    roles.leave()
    whenClosed()
end

-- The player is the chosen one from now on.
local function become()
    if isWelcoming then return end
    isWelcoming, sheet.active = true, false
    for slot in pairs(looks.wardrobe) do looks.keep(slot, outfits[chosen][slot]) end
    deeds.set("role", chosen)
    hero.figure:dress(looks.mine())                     -- already now: it takes a moment until her figure on the pier has it on
    figures[chosen]:play("Wave", 1, true)
    manager:RoleFadeOut(chosen, secondsToFade)
    glow.intensity = 0
    welcome.transform.localPosition = { places:child(chosen - 1).localPosition.x, 0.75, 0 }
    manager:PlayTimeline(welcome, function() isWelcoming, hasWelcomed = false, true end)
end

local function placeFigures()
    manager = Scene.find(LC_CreateOrSelectRoleManager)
    local root = manager.transform
    places, welcome = root:find("Places"), root:find("Welcome").sceneObject
    glow = welcome:getBelow(Light, true)
    manager:SetDisplayTargetToMesh(root:find("Screen/Cloth").sceneObject)
    for number, look in ipairs(outfits) do
        local withHead = { head = "head_" .. look.skin }
        for slot, name in pairs(look) do withHead[slot] = name end
        local guest = figure.make(withHead)
        guest.transform:setParent(places:child(number - 1))             -- children count from 0
        guest.transform.localPosition = { 0, 0, 0 }
        guest.transform.localEulerAngles = { 0, 180 + (number - 3) * 7, 0 }         -- to the camera, before which the third one stands
        figures[number] = guest
    end
end

local function showThem(canvas, showSheet)
    manager.sceneObject.active, roles.isOpen = true, true
    chosenAside = 0
    films.rest()
    AudioManager.SetRTPCValue("Near_Film", 0.5)
    VideoManager.Instance:PlayByChannel(channel, "boat.avi", "", nil, nil, true, true)  -- again and again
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

-- Shows the five. Calls whenLoaded() as soon as all of them can be seen, or can't be loaded: that returns whether she is still there to see them. If so,
-- it calls showSheet(sheet, closePage) with the object that has the buttons and a function that closes the page, and whenDone() once the page is closed.
function roles.open(canvas, showSheet, whenDone, whenLoaded)
    local function show()
        if whenLoaded() then showThem(canvas, showSheet) else manager.sceneObject.active = false end
    end
    whenClosed = whenDone
    joinThem()
    if missing == 0 then return show() end
    loading = loading or Scene.load("roles", SceneMode.add)
    if not loading then return whenLoaded() end         -- there is no such scene, and the log says why
    loading.completed:add(function()
        if loading.error then                           -- the log has it; another click tries again
            loading = nil
            whenLoaded()
            return
        end
        placeFigures()
        for _, guest in ipairs(figures) do
            guest:whenReady(function()
                if missing == 0 then return end         -- somebody has only got another skin, and so another body
                missing = missing - 1
                if missing == 0 then show() end
            end)
        end
    end)
end

-- How much has been loaded, from 0 to 1: one half is for the scene, the other for the figures.
function roles.part() return loading and (loading.progress + 1 - missing / #outfits) / 2 or 0 end

function roles.close() if roles.isOpen then manager:StopVideo() end end

-- Parts of the picture's height, from the middle of a body to a click that means it:
local clickAside <const> = 0.12
local clickUpOrDown <const> = 0.4

-- A click chooses whoever is nearest to it.
local function readClick()
    if not Input.wentDown(Key.mouseLeft) then return end
    local mouse = Input.mousePosition
    if #Pointer.cast(Vector2(mouse.x, mouse.y)) > 0 then return end     -- the click is for a button
    local best, least = nil, Screen.height * clickAside
    for number, guest in ipairs(figures) do
        local place = guest.transform.position
        local middle = Camera.main:worldToScreen { place.x, place.y + 0.9, place.z }
        local aside = math.abs(middle.x - mouse.x)
        if aside < least and math.abs(middle.y - mouse.y) < Screen.height * clickUpOrDown then best, least = number, aside end
    end
    if best then chooseRole(best) end
end

-- To be called in each frame while the five are shown. The chosen one steps forward, and the camera goes along.
function roles.watch(delta)
    if hasWelcomed and hero.figure.isDressed then return closePage() end
    readClick()
    if isWelcoming then glow.intensity = math.min(brightest, glow.intensity + delta * brightest / secondsToFade) end
    local part = math.min(1, delta * partASecond)       -- of the way that is left
    for number, guest in ipairs(figures) do
        local z, wanted = guest.transform.localPosition.z, number == chosen and -stepForward or 0
        guest.transform.localPosition = { 0, 0, z + (wanted - z) * part }
    end
    chosenAside = chosenAside + (places:child(chosen - 1).localPosition.x - chosenAside) * part
    eye.showFrom(raftCamera, { cameraX + chosenAside * cameraAside, cameraY, cameraZ }, { cameraPitch, chosenAside * cameraTurn, 0 })
end

return roles
