-- The large map, and the marks on both maps; the small one is "bay.minimap". The large one is opened with M, is zoomed and scrolled, and a click on it
-- sends her there: to whom or what a mark means, else to the nearest place that can be reached.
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
local marks, pictures, minimap = require "bay.marks", require "bay.pictures", require "bay.minimap"

local map = {
    isOpen = false,                                     -- "windows.cover" and "windows.uncover" set it
    isWhole = true,                                     -- it covers the whole screen
}

-- Brings her to a place: on foot, which go() does, or by boat or cart. Gives whether she goes; nothing when it has said why not.
-- "launch.lua" puts "evening.reach" in its place, which knows boat and cart.
function map.reach(_, go) return go() end

local isPhone <const> = LC_OnHookHelper.IsMobile()
local smallNumber <const> = 1                           -- of the small map among the program's views
local largeNumber <const> = 2
local poolNumber <const> = 1                            -- of what stands on both
local framesBetweenLooks <const> = 15                   -- at who has gone, and whose names meet

local objects                                           -- what stands on the maps; none without pictures
local largeView

-- What marks have is said in "bay.marks". Their "sign" is where the name is written.
local places = {}                                       -- marks of places, by their ids: "goThere" is what a click does
local people = {}                                       -- marks of those who walk about, by their ids: "where" gives the place to which a click leads her

-- The way that she walks.
local mostSteps <const> = 160
local stepMarks = {}
local goalMark
local wayNumber                                         -- of the way that is shown

-- The large map. Its zoom is in units for a metre.
local usualZoom <const> = 12                            -- at which each mark has its place
local feastZoom <const> = 40                            -- there all whom she knows stand close together
local mostZoom <const> = 24
local zoomOfNotch <const> = 1.25                        -- how much a notch of the wheel zooms
local zoomOfSecond <const> = 4                          -- how much stick and keys zoom in a second
local pinchDoublings <const> = 3                        -- so often the zoom doubles when two fingers move apart by the height of the screen
local speed <const> = 700                               -- units a second, by which stick and keys move the map
local secondsToOpen <const> = 0.15
local page                                              -- the object of the whole large map
local still                                             -- a blurred picture of the game, behind the page
local parts                                             -- what "ui/maps/large" has; the next ones are some of them
local panel                                             -- all of it
local pane                                              -- where the world is seen
local scroll                                            -- goes with the picture, and has her arrow
local crosshair                                         -- a mark in the middle of the pane, for pads and keys, which have no pointer
local note                                              -- the line above the pane
local age                                               -- seconds since the large map was opened; it stays at "secondsToOpen"
local zoom = usualZoom
local clearZoom = usualZoom                             -- the zoom from which on each mark has its place, here
local middleX = 0                                       -- what of the world is in the middle of the pane
local middleZ = 0
local isAwaited = false                                 -- whether a coarser picture is shown until the right one is loaded
local isByKeys = false                                  -- whether keys move the map, and no mouse
local isChosen = false                                  -- whether the button or key that chooses went down after it was opened
local isDragged = false
local pointed                                           -- the mark under the mouse
local spreadAt                                          -- the zoom for which those in crowds have moved aside
local markReach <const> = 22                            -- units beside the middle of a mark that still mean it, unless it says so itself
local mouseReach <const> = 10                           -- the same with a mouse

-- Pictures of marks, and the words for what they mean.
local meanings <const> = {
    { "map_img_player_team", "greet" }, { "map_lantern_dark", "markMisses" }, { "map_lantern", "markLit" },
    { "map_icon_mini_transfer_point", "markPlace" },
}

-- ---- what stands there ----

function map.add(name, x, z, icon, goThere)
    if not objects then return end                      -- no pictures, no maps
    local id = objects:AddObj(MapObjType.TrsDoor, 0, x, z, icon)
    objects:SetObjUltraVision(id, true)
    minimap.redraw()
    local isSomebody = type(name) == "function"
    local place = { id = id, x = x, z = z, goThere = goThere, isSomebody = isSomebody, hasIcon = icon ~= nil }
    places[id] = place
    function place.alive() return places[id] == place end
    words.follow(place, function() place.text = isSomebody and name() or words[name] end)
    return id
end

function map.move(id, x, z)
    if not id or map.isOpen then return end
    objects:SetObjWorldPosition(id, x, z)
    places[id].x, places[id].z = x, z
end

function map.remove(id)
    if not id then return end
    words.unfollow(places[id])
    places[id] = nil
    objects:DelObjById(id)
end

function map.follow(transform, where)
    if not objects then return end
    local id = objects:AddObj(MapObjType.NPC, 0, transform, nil)
    people[id] = { id = id, transform = transform, where = where, reach = markReach }
    return id
end

function map.draw(id, icon, reach)
    if not people[id] then return end
    objects:SetObjSpriteName(id, icon)
    people[id].reach = reach
end

function map.call(id, name) if people[id] then people[id].name = name end end

local function forgetGone()
    for id, person in pairs(people) do
        if not person.transform:alive() then
            objects:DelObjById(id)
            people[id], spreadAt = nil, nil
        end
    end
end

-- What "marks.spread" has noted: where the mark was before it moved aside, and the crowd that it stands for, or is hidden in.
local function forgetCrowd(mark)
    mark.unmovedX, mark.unmovedZ = nil, nil
    mark.crowdSize, mark.isHidden = nil, nil
end

-- His mark stands still where he is now, or goes with him again. One who hasn't come yet has no place.
local function holdPerson(person, isHeld)
    local isThere = person.transform:alive()
    local place = isThere and person.transform.position or nil
    person.x, person.z = place and place.x, place and place.z
    forgetCrowd(person)
    objects:SetObjActive(person.id, true)
    objects:SetObjTransform(person.id, isThere and not isHeld and person.transform or nil)
end

local function holdAll(isHeld)
    for _, person in pairs(people) do holdPerson(person, isHeld) end
    for id, place in pairs(places) do
        if place.unmovedX then
            place.x, place.z = place.unmovedX, place.unmovedZ
            forgetCrowd(place)
            objects:SetObjWorldPosition(id, place.x, place.z)
            objects:SetObjActive(id, true)
        end
    end
    spreadAt = nil
end

-- ---- the way that is being walked ----

-- Its points are pairs: x and z.
local function lengthOf(from, to) return math.sqrt((to[1] - from[1]) ^ 2 + (to[2] - from[2]) ^ 2) end

-- Puts marks along the way, evenly far apart, and gives how many. They are counted from its end, and so stay where they are while she walks.
local function putSteps(points)
    local length = 0
    for i = 2, #points do length = length + lengthOf(points[i - 1], points[i]) end
    local apart = math.max(4, length / mostSteps)       -- metres
    local untilNext, count = apart, 0
    for i = #points, 2, -1 do
        local from, to = points[i], points[i - 1]
        local piece = lengthOf(from, to)
        while untilNext <= piece and piece > 0 do
            count = count + 1
            stepMarks[count] = stepMarks[count] or objects:AddObj(MapObjType.Path, 0, 0, 0, nil)
            local part = untilNext / piece
            objects:SetObjWorldPosition(stepMarks[count], from[1] + (to[1] - from[1]) * part, from[2] + (to[2] - from[2]) * part)
            untilNext = untilNext + apart
        end
        untilNext = untilNext - piece
    end
    return count
end

local function showWay()
    if wayNumber == ways.number then return end
    wayNumber = ways.number
    local points = ways.points()
    local goal = points[#points]
    objects:SetObjActive(goalMark, goal ~= nil)
    if goal then objects:SetObjWorldPosition(goalMark, goal[1], goal[2]) end
    local count = putSteps(points)
    for number, id in ipairs(stepMarks) do objects:SetObjActive(id, number <= count) end
end

-- ---- the large map ----

-- Where the middle of a picture lies, in units to the right of the pane's middle and up from it.
local function offsetOf(picture) return (picture.CameraPos.x - middleX) * zoom, (picture.CameraPos.z - middleZ) * zoom end

-- Keeps the zoom and the middle within what there are pictures of, and shows the right one.
local function layOutLarge()
    local whole, size = pictures.all[#pictures.all], pane.size          -- the coarsest picture has all the land
    local wide, high = pictures.reachOf(whole)
    local leastZoom = size.y / high / 2                 -- at which the whole land fills the pane
    zoom = math.max(leastZoom, math.min(math.max(mostZoom, clearZoom), zoom))
    local aside, up = size.x / zoom / 2, size.y / zoom / 2  -- metres from the middle of the pane to its edges
    middleX = math.max(whole.CameraPos.x - wide + aside, math.min(whole.CameraPos.x + wide - aside, middleX))
    middleZ = math.max(whole.CameraPos.z - high + up, math.min(whole.CameraPos.z + high - up, middleZ))
    local picture
    picture, isAwaited = pictures.find(middleX, middleZ, aside, up, largeView)
    pictures.show(largeView, picture)
    wide, high = pictures.reachOf(picture)
    local right, above = offsetOf(picture)
    largeView:SetViewSize(size.x, size.y)
    largeView:SetContentSize(wide * 2 * zoom, high * 2 * zoom)
    largeView:SetCenterOffset(right, above)
    scroll.anchoredPosition = { right, above }
end

-- What of the world lies at a place of the screen.
local function worldAt(screen)
    local place, picture = pane:toLocal { screen.x, screen.y, 0 }, pictures.shown[largeView]
    local wide, high = pictures.reachOf(picture)
    local right, above = offsetOf(picture)
    -- Parts of the picture, from 0 to 1.
    local across = (place.x - right) / (wide * 2 * zoom) + 0.5
    local up = (place.y - above) / (high * 2 * zoom) + 0.5
    return largeView:ManualScreenToWorldPoint(across * picture.CamPixelWidth, up * picture.CamPixelHeight, 10, 1)   -- seen from above, any depth will do
end

-- ---- marks and names on the large map ----

-- Marks in crowds move aside. Somebody can have two marks: his own, and that of a place with a picture and his name. His own goes where that twin is.
local function spread()
    local all, placeByName = {}, {}
    for _, place in pairs(places) do
        if place.hasIcon then placeByName[place.text] = place end
        all[#all + 1] = place
    end
    for _, person in pairs(people) do
        person.twin = person.name and placeByName[person.name()]
        if person.x and not person.twin then all[#all + 1] = person end
    end
    all[#all + 1] = { id = 0, x = hero.x, z = hero.z, goThere = map.leave }     -- her arrow stays, too
    table.sort(all, function(a, b) return a.id < b.id end)
    marks.spread(all, zoom, zoom < clearZoom)
    for _, person in pairs(people) do
        local twin = person.twin
        if person.x and twin then
            person.x, person.z = twin.x, twin.z
            person.isHidden = twin.isHidden or twin.crowdSize ~= nil
        end
        if person.x then objects:SetObjWorldPosition(person.id, person.x, person.z) end
        objects:SetObjActive(person.id, not person.isHidden)
    end
    for _, place in pairs(places) do
        objects:SetObjWorldPosition(place.id, place.x, place.z)
        objects:SetObjActive(place.id, not place.isHidden)
    end
end

-- Adds to the places those people whose name none of them has.
local function addPeople(all)
    local isKnown, others = {}, {}
    for _, place in ipairs(all) do isKnown[place.text] = true end
    for id, person in pairs(people) do
        person.text, person.sign = person.name and person.name() or "", nil
        if person.x and not isKnown[person.text] and not person.isHidden then
            others[#others + 1] = person
        else objects:SetObjText(id, "") end
    end
    table.sort(others, function(a, b) return a.id < b.id end)
    table.move(others, 1, #others, #all + 1, all)
end

-- The area that a mark covers, in units.
local function coveredBy(mark) return { x = mark.x * zoom, y = mark.z * zoom, wide = marks.size, tall = marks.size } end

local function writeNames()
    for _, person in pairs(people) do
        if not person.x and person.transform:alive() then   -- he has come since
            holdPerson(person, true)
            spreadAt = nil
        end
    end
    if spreadAt ~= zoom then
        spreadAt = zoom
        spread()
    end
    local all, covered = {}, { coveredBy(hero) }
    for _, place in pairs(places) do
        if not place.isHidden then all[#all + 1], covered[#covered + 1] = place, coveredBy(place) end
    end
    for _, person in pairs(people) do
        if person.x and not person.isHidden then covered[#covered + 1] = coveredBy(person) end
    end
    table.sort(all, function(a, b) return a.id > b.id end)  -- places were there first
    addPeople(all)
    local view = { x = middleX * zoom, y = middleZ * zoom, wide = pane.size.x, tall = pane.size.y, zoom = zoom }
    local signs = marks.findSigns(all, covered, view)
    for _, mark in ipairs(all) do
        mark.sign = signs[mark]
        if mark.sign then objects:SetObjTextOffset(mark.id, mark.sign.right, mark.sign.up) end
        objects:SetObjText(mark.id, mark.sign and mark.sign.text or "")
    end
end

local function zoomBy(factor, screen)
    local before = worldAt(screen)
    zoom = zoom * factor
    layOutLarge()
    local now = worldAt(screen)                         -- what lies under the pointer stays there
    middleX, middleZ = middleX + before.x - now.x, middleZ + before.z - now.z
    layOutLarge()
    writeNames()
end

-- ---- where a click leads ----

-- The mark that a click at a place means, or its name; nothing where there is none. Of two equally near marks, one with a name comes first.
local function markAt(place)
    local x, y = place.x * zoom, place.z * zoom
    -- How far away a mark is counts as a part of its reach, squared: 0 in its middle, 1 where a click no longer means it.
    local nearest, least = nil, 1
    local edge <const> = (marks.size / 2 / markReach) ^ 2   -- a click on a name counts like one on the edge of its mark
    local isByCrosshair = crosshair.sceneObject.active  -- nobody aims as well with it as with a pointer
    local function consider(mark, reach)
        if mark.isHidden then return end
        if isByCrosshair then reach = reach * 3 elseif not isPhone then reach = math.min(reach, mouseReach) end
        local away = ((mark.x * zoom - x) ^ 2 + (mark.z * zoom - y) ^ 2) / reach ^ 2
        if away < least then nearest, least = mark, away end
        local sign = mark.sign
        if not sign or least <= edge then return end
        if math.abs(sign.x - x) < sign.wide * 0.4 and math.abs(sign.y - y) < sign.tall / 2 then nearest, least = mark, edge end
    end
    for _, mark in pairs(places) do if mark.goThere then consider(mark, markReach) end end
    for _, mark in pairs(people) do if mark.x then consider(mark, mark.reach) end end
    return nearest
end

-- Zooms to a crowd for which one mark stands, until each has his own again.
local function lookCloser(mark)
    middleX, middleZ, zoom = mark.crowdX, mark.crowdZ, clearZoom
    layOutLarge()
    writeNames()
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
    return ways.go(Vector3(place.x, height > TqSpace.InValidHeight and height or hero.y, place.z))
end

-- A click at a place of the screen sends her there.
local function go(screen)
    local place = worldAt(screen)
    local mark = markAt(place)
    local goes
    if mark then
        goes = followMark(mark)
        if goes == nil then return end                  -- she knows why not, or has a closer look
    else goes = goOnGround(place) end
    if goes then map.leave() else note.text = words.noWay end
end

-- ---- the page of the large map ----

local function describePointed()
    if not pointed then return "" end
    if pointed.crowdSize then return words.markMany:format(pointed.crowdSize) end
    local isPerson = pointed.where or pointed.isSomebody
    return isPerson and words.goTo:format(pointed.text) or pointed.text
end

-- The line above the map: what a click would do, else how the map is used with whatever the player has in her hands.
local function writeNote()
    crosshair.sceneObject.active = Input.usesPad or isByKeys
    local hand = ""
    if isPhone then hand = "Touch" elseif Input.usesPad then hand = "Pad" elseif isByKeys then hand = "Keys" end
    local text = describePointed()
    note.text = text ~= "" and words.click:format(text) or keys.tell(words["map" .. hand .. "Hint"])
end

-- What the marks mean, below the map: nobody is hidden by it.
local function explain()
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

local function listenToPointer()
    local trigger = pane.sceneObject:get(PointerTrigger)
    trigger:on(PointerEventKind.beginDrag):add(function() isDragged = true end)
    trigger:on(PointerEventKind.drag):add(function(event)
        local scale = 1 / pane.worldScale.x
        middleX, middleZ = middleX - event.movement.x * scale / zoom, middleZ - event.movement.y * scale / zoom
        layOutLarge()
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
    panel, pane, scroll = parts:GetRectTransform(0), parts:GetRectTransform(1), parts:GetRectTransform(2)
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
    else ui.pin(doneButton, -40, 28, 160, 48, { 1, 1 }) end
    explain()
    listenToPointer()
    largeView:SetNodeInfo(arrow, move)
    keys.follow(note, writeNote)
    page.active = false
end

-- Before she opens the large map it is built, and the picture of where she is gets loaded.
local function prepare()
    if not page then build() end
    pictures.find(hero.x, hero.z, 0, 0, largeView)
end

-- She is in the middle of the pane; but near the edge of the finest picture that has her the pane stays within that, since beyond it all is coarser.
local function lookAtHer()
    local wanted = coast.nearest(hero) == "feast" and feastZoom or usualZoom
    if wanted ~= clearZoom then clearZoom, zoom = wanted, wanted end
    middleX, middleZ = hero.x, hero.z
    for _, picture in ipairs(pictures.all) do
        local place, size = picture.CameraPos, pane.size
        local wide, high = pictures.reachOf(picture)
        if math.abs(middleX - place.x) < wide and math.abs(middleZ - place.z) < high then
            -- So close that the picture fills the pane.
            zoom = math.max(zoom, size.x / wide / 2 + 0.01, size.y / high / 2 + 0.01)
            -- Metres that the middle of the pane can be away from the middle of the picture.
            local aside, up = wide - size.x / zoom / 2, high - size.y / zoom / 2
            middleX = math.max(place.x - aside, math.min(place.x + aside, middleX))
            middleZ = math.max(place.z - up, math.min(place.z + up, middleZ))
            return
        end
    end
end

function map.open()
    if map.isOpen or #pictures.all == 0 or coast.isAway() then return end   -- under way there is no place to show
    if not page then build() end
    windows.close()                                     -- they would lie over it
    windows.cover(map)
    page.active, still.active = true, true
    age = 0
    isChosen, isByKeys = false, false
    pointed = nil
    forgetGone()
    holdAll(true)
    lookAtHer()
    writeNote()
    layOutLarge()
    writeNames()
    largeView:SetActive(true)
    largeView:ForceRedraw()
end

function map.leave()
    if not map.isOpen then return end
    windows.uncover(map)
    page.active, still.active = false, false
    holdAll(false)
    largeView:SetActive(false)
end

local function isInside(screen)
    local place, size = pane:toLocal { screen.x, screen.y, 0 }, pane.size
    return math.abs(place.x) < size.x / 2 and math.abs(place.y) < size.y / 2
end

-- The line above the map says which mark a click would mean.
local function point()
    local mouse, mark = Input.mousePosition, nil
    if not isPhone and not crosshair.sceneObject.active and isInside(mouse) then mark = markAt(worldAt(mouse)) end
    if mark == pointed then return end
    pointed = mark
    writeNote()
end

-- Pad, keys and wheel move the map, zoom and choose. Gives whether the map is still open afterwards.
local function lead(delta)
    if Input.wheel.y ~= 0 then
        local mouse = Input.mousePosition
        zoomBy(zoomOfNotch ^ Input.wheel.y, isInside(mouse) and mouse or crosshair.position)
    end
    delta = math.min(delta, 0.1)                        -- nobody aims in larger steps
    local stick, closer, right, up = Input.leftStick, Input.rightStick.y, keys.arrows()
    if up == 0 and keys.isDown "MoveForward" then closer = closer + 1 end   -- who walks by the arrows moves the map by them
    if up == 0 and keys.isDown "MoveBackward" then closer = closer - 1 end
    local isKeyDown = right ~= 0 or up ~= 0 or closer ~= 0
    local isStillByKeys = isByKeys and Input.mouseMovement.x == 0
    local byKeys = not Input.usesPad and (isKeyDown or isStillByKeys)
    if byKeys ~= isByKeys then
        isByKeys = byKeys
        writeNote()
    end
    right, up = right + stick.x, up + stick.y
    if closer ~= 0 then zoomBy(zoomOfSecond ^ (closer * delta), crosshair.position) end
    if right ~= 0 or up ~= 0 then
        middleX, middleZ = middleX + right * speed * delta / zoom, middleZ + up * speed * delta / zoom
        layOutLarge()
    end
    if not crosshair.sceneObject.active then return true end
    if keys.went "Choose" then isChosen = true end
    if isChosen and keys.ended "Choose" then go(crosshair.position) end    -- not while it is down: she would jump
    return map.isOpen
end

local function updateLarge(delta)
    if Time.frame % framesBetweenLooks == 0 then writeNames() end
    if isAwaited then layOutLarge() end
    if not lead(delta) then return end
    point()
    if age < secondsToOpen then
        age = math.min(secondsToOpen, age + delta)
        local openness = 1 - (1 - age / secondsToOpen) ^ 3      -- from 0 to 1, fast at first
        local scale = 0.96 + 0.04 * openness
        page:get(UIGroup).alpha = openness
        parts.transform.localScale = { scale, scale, 1 }
    end
end

-- ---- both ----

function map.update(delta)
    if not objects then return end
    if keys.went "Map" then
        if map.isOpen then map.leave() elseif windows.mayOpen() then map.open() end
    end
    -- Menus that cover the whole screen hide the small map. At the start they don't, behind the dark picture: so the pictures of the map get loaded.
    local isCovered = windows.isWhole() and coast.isOpen()
    minimap.show(arrange.isOpen or not isCovered)
    if Time.frame % framesBetweenLooks == 0 then
        forgetGone()
        if coast.isOpen() and not windows.isWhole() then prepare() end
    end
    showWay()
    minimap.draw(map.isOpen)
    if map.isOpen then updateLarge(delta) end
end

function map.init()
    pictures.read()
    if #pictures.all == 0 then return end               -- why is in the log
    objects = MapObjMgr.singleton:GetOrCreateMapObjectPool(poolNumber)
    local smallView = MapObjMgr.singleton:CreateMapView(smallNumber)
    largeView = MapObjMgr.singleton:CreateMapView(largeNumber)
    smallView:BindObjectPool(objects)
    largeView:BindObjectPool(objects)
    largeView:SetViewType(MapViewType.BigMap)
    goalMark = objects:AddObj(MapObjType.PathDest, 0, 0, 0, nil)
    objects:SetObjUltraVision(goalMark, true)
    objects:SetObjActive(goalMark, false)
    for _, name in ipairs(coast.places) do
        map.add(name, coast.stops[name].x, coast.stops[name].z, nil, function() return visit(name) end)
    end
    minimap.init(smallView, objects, places, map.open)
    MapObjMgr.singleton.CurrentPlayer = hero.transform
    smallView:SetActive(true)
end

function map.close()
    minimap.close()
    for _, place in pairs(places) do words.unfollow(place) end
    MapObjMgr.singleton:DestroyMapView(smallNumber)
    MapObjMgr.singleton:DestroyMapView(largeNumber)
    MapObjMgr.singleton:DestroyMapObjectPool(poolNumber)
    MapObjMgr.singleton.CurrentPlayer = nil
end

return map
