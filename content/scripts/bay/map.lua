-- The maps: this is the large one, and what both have. It is opened with M, is zoomed and scrolled, and a click on it sends her there: to whom or what a
-- mark means, else to the nearest place that can be reached. "bay.pane" shows the land on it, "bay.landmarks" has the marks, "bay.minimap" is the small map.
--     map.add("mill", 91, 311)          a place with a name out of "bay.words", or a function that gives one;
--                                       it stays at the edge of the small map while it is far
--     map.add("mill", 91, 311, "map_lantern.png", function() … end)
--                                       with a picture, and what a click on it does; it gives whether she goes, or nothing when it has said why not
--     map.move(id, 91, 311)   map.remove(id)
--     map.follow(transform, where)      somebody who walks about; where() gives the place to which a click leads her, wherever he is by then
--     map.call(id, function() … end)    how he is called there
--     map.draw(id, "map_lantern.png", 22)         his mark looks like this from now on; so many units beside its middle a click still means it
-- While the large map is open all marks stand still: nobody would hit one that walks away.
local ui, words, keys, hero, ways = require "bay.ui", require "bay.words", require "bay.keys", require "bay.hero", require "bay.ways"
local windows, coast, sight, arrange = require "bay.windows", require "bay.coast", require "bay.sight", require "bay.arrange"
local pictures, pane, minimap = require "bay.pictures", require "bay.pane", require "bay.minimap"
local landmarks, waymarks = require "bay.landmarks", require "bay.waymarks"

local map = {
    isOpen = false,                                     -- "windows.cover" and "windows.uncover" set it
    hidesSigns = true,                                  -- it covers the whole screen
    add = landmarks.add, move = landmarks.move, remove = landmarks.remove,
    follow = landmarks.follow, call = landmarks.call, draw = landmarks.draw,
}

-- Brings her to a place: on foot, which go() does, or by boat or cart. Gives whether she goes; nothing when it has said why not.
-- "launch.lua" puts "evening.reach" in its place, which knows boat and cart.
function map.reach(_, go) return go() end

local isPhone <const> = LC_OnHookHelper.IsMobile()
local smallNumber <const> = 1                           -- of the small map among the program's views
local largeNumber <const> = 2
local poolNumber <const> = 1                            -- of what stands on both
local framesBetweenLooks <const> = 15                   -- at who has gone, and whose names meet
local largeView                                         -- the view of the large map; none without pictures of the land

-- How the player moves the large map.
local zoomOfNotch <const> = 1.25                        -- how much a notch of the wheel zooms
local zoomOfSecond <const> = 4                          -- how much stick and keys zoom in a second
local pinchDoublings <const> = 3                        -- so often the zoom doubles when two fingers move apart by the height of the screen
local speed <const> = 700                               -- units a second, by which stick and keys move the map
local isByKeys = false                                  -- whether keys move the map, and no mouse
local hasPressedChoose = false                          -- since it was opened; before that the key or button may be down already
local isDragged = false                                 -- whether the pointer that is down has moved the map: it means no place to go to
local pointed                                           -- the mark under the mouse

-- The page of the large map.
local secondsToOpen <const> = 0.15
local page                                              -- the object of all of it
local still                                             -- a blurred picture of the game, behind the page
local parts                                             -- what "ui/maps/large" has; the crosshair and the note are two of them
local crosshair                                         -- a mark in the middle of the pane, for pads and keys, which have no pointer
local note                                              -- the line above the pane
local age                                               -- seconds since the large map was opened; it stays at "secondsToOpen"

-- Pictures of marks, and the words for what they mean.
local meanings <const> = {
    { "map_img_player_team", "greet" }, { "map_lantern_dark", "markMisses" }, { "map_lantern", "markLit" },
    { "map_icon_mini_transfer_point", "markPlace" },
}

-- ---- where a click leads ----

-- Zooms to a crowd for which one mark stands, until each has his own again.
local function lookCloser(mark)
    pane.x, pane.z = mark.crowdX, mark.crowdZ
    pane.zoom = pane.clearZoom
    pane.layOut()
    landmarks.writeNames()
end

-- To somebody, wherever he is by then.
local function meet(person)
    local place = person.where()
    return place ~= nil and map.reach(place, function() return sight.visit(person.where) end)
end

-- To one of the places of "bay.coast".
local function visit(name)
    local x, z = coast.stops[name].x, coast.stops[name].z
    local y = TqSpace.GetHighestWalkHeight(x, z)
    return map.reach({ x = x, y = y, z = z }, function() return ways.go(Vector3(x, y, z)) end)
end

-- Gives whether she goes; nothing when she has been told why not, or has a closer look instead.
local function followMark(mark)
    if mark.crowdSize then return lookCloser(mark) end
    if mark.goThere then return mark.goThere() end
    return meet(mark)
end

local function goOnGround(place)
    local height = TqSpace.GetHighestWalkHeight(place.x, place.z)
    local isGround = height > TqSpace.InValidHeight
    return ways.go(Vector3(place.x, isGround and height or hero.y, place.z))
end

-- A click at a place of the screen sends her there.
local function go(screen)
    local place = pane.worldAt(screen)
    local mark = landmarks.at(place, crosshair.sceneObject.active)
    local goes
    if mark then
        goes = followMark(mark)
        if goes == nil then return end
    else
        goes = goOnGround(place)
    end
    if goes then map.leave() else note.text = words.noWay end
end

-- ---- the page of the large map ----

local function describePointed()
    if not pointed then return "" end
    if pointed.crowdSize then return words.markMany:format(pointed.crowdSize) end
    local isPerson = pointed.where or pointed.isSomebody
    return isPerson and words.goTo:format(pointed.text) or pointed.text
end

-- Pads and keys get the crosshair. The line above the map says what a click would do, else how the map is used with what the player has in her hands.
local function showHelp()
    crosshair.sceneObject.active = Input.usesPad or isByKeys
    local hand = ""
    if isPhone then hand = "Touch" elseif Input.usesPad then hand = "Pad" elseif isByKeys then hand = "Keys" end
    local text = describePointed()
    note.text = text ~= "" and words.click:format(text) or keys.tell(words["map" .. hand .. "Hint"])
end

-- What the marks mean, below the pane: nobody is hidden by it.
local function explain(panel)
    local fontSize = isPhone and 24 or 20
    local edge = 40                                     -- units: the border of the panel, beside the pane and below it
    local high, wide = fontSize * 1.6, fontSize * 12
    for number, meaning in ipairs(meanings) do
        local picture, word = table.unpack(meaning)
        local x = edge + (number - 1) * wide
        local image = ui.pin(SceneObject("Mark", panel):add(Image), x, (high - edge) / 2, high, high, { 0, 0 })
        image.pointerTarget, image.sceneObject.active = false, false
        UT_ResourceUtils.LoadUObjectToID(picture .. ".sprite", 2, function(id)
            if image:alive() then image.sprite, image.sceneObject.active = UT_ResourceUtils.GetIDObject(id), true end
        end)
        ui.text(panel, word, fontSize, x + high + 8, (fontSize * 1.4 - edge) / 2, wide, ui.quiet, TextAlign.left, { 0, 0 })
    end
end

local function zoomBy(factor, screen)
    pane.zoomBy(factor, screen)
    landmarks.writeNames()
end

local function listenToPointer(paneRect)
    local trigger = paneRect.sceneObject:get(PointerTrigger)
    trigger:on(PointerEventKind.beginDrag):add(function() isDragged = true end)
    trigger:on(PointerEventKind.drag):add(function(event)
        local unitsOfPixel = 1 / paneRect.worldScale.x
        pane.moveBy(-event.movement.x * unitsOfPixel, -event.movement.y * unitsOfPixel)
    end)
    trigger:on(PointerEventKind.down):add(function() isDragged = false end)
    trigger:on(PointerEventKind.click):add(function(event) if not isDragged then go(event.position) end end)
    parts.sceneObject:get(CP_UIMapScroll).m_OnPinch = function(x, y, by)
        isDragged = true                                -- the finger that lifts last means no place to go to
        zoomBy(2 ^ (by / Screen.height * pinchDoublings), Vector2(x, y))
    end
end

-- The parts are numbered as "ui/maps/large.object.json" lists them.
local function build()
    local canvas = ui.canvas("Large map", 60, isPhone and 960)
    if not isPhone then canvas.referenceSize = { 1632, 1080 } end   -- all of it is seen in a narrow window, too
    page, still = canvas.sceneObject, ui.still(canvas)
    parts = Asset.load("ui/maps/large", ObjectTemplate):instantiate(canvas.transform):get(UIContainer)
    local panel, paneRect, scroll = parts:GetRectTransform(0), parts:GetRectTransform(1), parts:GetRectTransform(2)
    local move, arrow = parts:GetRectTransform(3), parts:GetRectTransform(4)
    crosshair = parts:GetRectTransform(5)
    local title = parts:GetTmpText(0)
    note = parts:GetTmpText(1)
    words.follow(title, "map")
    local doneButton = ui.button(panel, "done", 0, 0, 0, map.leave)
    if isPhone then
        ui.pin(doneButton, -40, 12, 240, 72, { 1, 1 })
        doneButton.sceneObject:getBelow(Label).fontSize, note.fontSize = 34, 25
        note.transform.anchoredPosition, note.transform.sizeDelta = { -312, -32 }, { 1080, 40 }
    else
        ui.pin(doneButton, -40, 28, 160, 48, { 1, 1 })
    end
    explain(panel)
    pane.init(largeView, paneRect, scroll)
    listenToPointer(paneRect)
    largeView:SetNodeInfo(arrow, move)
    keys.follow(note, showHelp)
    page.active = false
end

-- Before she opens the large map it is built, and the picture of where she is gets loaded.
local function prepare()
    if not page then build() end
    pane.prepare()
end

function map.open()
    if map.isOpen or not largeView or coast.isAway() then return end    -- under way there is no place to show
    if not page then build() end
    windows.close()                                     -- they would lie over it
    windows.cover(map)
    page.active, still.active = true, true
    age = 0
    hasPressedChoose, isByKeys = false, false
    pointed = nil
    landmarks.forgetGone()
    landmarks.hold(true)
    pane.lookAtHer()
    showHelp()
    pane.layOut()
    landmarks.writeNames()
    largeView:SetActive(true)
    largeView:ForceRedraw()
end

function map.leave()
    if not map.isOpen then return end
    windows.uncover(map)
    page.active, still.active = false, false
    landmarks.hold(false)
    largeView:SetActive(false)
end

-- The line above the map says which mark a click would mean.
local function point()
    local mouse, mark = Input.mousePosition, nil
    local isByMouse = not isPhone and not crosshair.sceneObject.active
    if isByMouse and pane.has(mouse) then mark = landmarks.at(pane.worldAt(mouse), false) end
    if mark == pointed then return end
    pointed = mark
    showHelp()
end

-- ---- wheel, keys and pad ----

local function zoomByWheel()
    if Input.wheel.y == 0 then return end
    local mouse = Input.mousePosition
    zoomBy(zoomOfNotch ^ Input.wheel.y, pane.has(mouse) and mouse or crosshair.position)
end

-- Keys have a crosshair as soon as one is down, until the mouse moves.
local function noteKeys(isKeyDown)
    local isStillByKeys = isByKeys and Input.mouseMovement:length() == 0
    local byKeys = not Input.usesPad and (isKeyDown or isStillByKeys)
    if byKeys == isByKeys then return end
    isByKeys = byKeys
    showHelp()
end

-- Arrows and left stick move the map. The right stick zooms, and so do the keys by which she walks, unless those are the arrows.
local function moveByKeys(delta)
    delta = math.min(delta, 0.1)                        -- nobody aims in larger steps
    local right, up = keys.arrows()
    local closer = Input.rightStick.y
    if up == 0 and keys.isDown "MoveForward" then closer = closer + 1 end
    if up == 0 and keys.isDown "MoveBackward" then closer = closer - 1 end
    noteKeys(right ~= 0 or up ~= 0 or closer ~= 0)
    local stick = Input.leftStick
    right, up = right + stick.x, up + stick.y
    if closer ~= 0 then zoomBy(zoomOfSecond ^ (closer * delta), crosshair.position) end
    if right ~= 0 or up ~= 0 then pane.moveBy(right * speed * delta, up * speed * delta) end
end

-- She goes to what is in the crosshair once the key is up again: while it is down she would jump.
local function chooseByKeys()
    if not crosshair.sceneObject.active then return end
    if keys.went "Choose" then hasPressedChoose = true end
    if hasPressedChoose and keys.ended "Choose" then go(crosshair.position) end
end

-- ---- in each frame ----

-- The page fades in, and grows a little meanwhile.
local function goOnOpening(delta)
    if age == secondsToOpen then return end
    age = math.min(secondsToOpen, age + delta)
    local openness = 1 - (1 - age / secondsToOpen) ^ 3  -- from 0 to 1, fast at first
    local scale = 0.96 + 0.04 * openness
    page:get(UIGroup).alpha = openness
    parts.transform.localScale = { scale, scale, 1 }
end

local function updateLarge(delta)
    if Time.frame % framesBetweenLooks == 0 then landmarks.writeNames() end
    pane.update()
    zoomByWheel()
    moveByKeys(delta)
    chooseByKeys()
    if not map.isOpen then return end                   -- she goes where she has chosen
    point()
    goOnOpening(delta)
end

function map.update(delta)
    if not largeView then return end
    if keys.went "Map" then
        if map.isOpen then map.leave() elseif windows.mayOpen() then map.open() end
    end
    -- Menus that cover the whole screen hide the small map. At the start they don't, behind the dark picture: so the pictures of the map get loaded.
    local isCovered = windows.hidesSigns() and coast.isOpen()
    minimap.show(arrange.isOpen or not isCovered)
    if Time.frame % framesBetweenLooks == 0 then
        landmarks.forgetGone()
        if coast.isOpen() and not windows.hidesSigns() then prepare() end
    end
    waymarks.update()
    minimap.draw(map.isOpen)
    if map.isOpen then updateLarge(delta) end
end

-- ---- from the beginning to the end ----

function map.init()
    pictures.read()
    if #pictures.all == 0 then return end               -- why is in the log
    local program = MapObjMgr.singleton
    local objects = program:GetOrCreateMapObjectPool(poolNumber)
    local smallView = program:CreateMapView(smallNumber)
    largeView = program:CreateMapView(largeNumber)
    smallView:BindObjectPool(objects)
    largeView:BindObjectPool(objects)
    largeView:SetViewType(MapViewType.BigMap)
    waymarks.init(objects)
    landmarks.init(objects)
    for _, name in ipairs(coast.places) do
        map.add(name, coast.stops[name].x, coast.stops[name].z, nil, function() return visit(name) end)
    end
    minimap.init(smallView, map.open)
    program.CurrentPlayer = hero.transform
    smallView:SetActive(true)
end

function map.close()
    minimap.close()
    landmarks.close()
    local program = MapObjMgr.singleton
    program:DestroyMapView(smallNumber)
    program:DestroyMapView(largeNumber)
    program:DestroyMapObjectPool(poolNumber)
    program.CurrentPlayer = nil
end

return map
