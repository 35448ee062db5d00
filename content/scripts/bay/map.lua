-- The maps. The minimap in the corner turns with the view; the large one is opened with M, is zoomed and scrolled, and a click on it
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
-- Its pictures and their cameras are made by the builder: content/ui/maps/coast.map.json.
local ui, words, keys, hero, eye, ways = require "bay.ui", require "bay.words", require "bay.keys", require "bay.hero", require "bay.eye", require "bay.ways"
local windows, coast, sight, arrange = require "bay.windows", require "bay.coast", require "bay.sight", require "bay.arrange"
local marks = require "bay.marks"

local map = { isOpen = false, isWhole = true }

-- How she gets to a place: on foot, by go(), or by boat or cart. Gives whether she goes; nothing when it has said why not.
-- "launch.lua" puts evening.reach here.
function map.reach(_, go) return go() end

local isPhone <const> = LC_OnHookHelper.IsMobile()
local smallNumber <const> = 1                           -- of the small map among the program's views
local largeNumber <const> = 2
local poolNumber <const> = 1                            -- of what stands on both
local framesBetweenLooks <const> = 15                   -- at who has gone, and whose names meet

-- Both maps have their pictures out of one list, the finest first.
local pictures = {}
local objects                                           -- what stands on the maps; none without pictures
local smallView
local largeView
local shownPicture = {}                                 -- by view

-- What marks have is said in "bay.marks". Their "sign" is where the name is written.
local places = {}                                       -- marks of places, by their ids: "goThere" is what a click does
local people = {}                                       -- marks of those who walk about, by their ids: "where" gives the place to which a click leads her

-- The way that she walks.
local mostSteps <const> = 160
local stepMarks = {}
local goalMark
local wayNumber                                         -- of the way that is shown

-- The small map.
local smallReach <const> = 45                           -- metres from her to its edge
local smallHalf <const> = 106                           -- units from its middle to its edge
local smallParts
local turningPart                                       -- the picture and its marks
local drawn <const> = {}                                -- where she was when it was drawn last, and the yaw of the view; without yaw it is drawn anew

-- The large map. Its zoom is in units for a metre.
local usualZoom <const> = 12                            -- at which each mark has its place
local feastZoom <const> = 40                            -- there all whom she knows stand close together
local mostZoom <const> = 24
local zoomOfNotch <const> = 1.25                        -- how much a notch of the wheel zooms
local secondsToOpen <const> = 0.15
local page
local still
local parts                                             -- what "ui/maps/large" has; the next ones are some of them
local panel                                             -- all of it
local pane                                              -- where the world is seen
local scroll                                            -- goes with the picture, and has her arrow
local middle                                            -- a mark in the middle of the pane, for pads and keys, which have no pointer
local note                                              -- the line above the pane
local age                                               -- seconds since it was opened
local zoom = usualZoom
local clearZoom = usualZoom                             -- the zoom from which on each mark has its place, here
local middleX = 0                                       -- what of the world is in the middle of the pane
local middleZ = 0
local isAwaited = false                                 -- whether it has a coarser picture until the right one comes
local isByKeys = false                                  -- whether keys move it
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

-- ---- the pictures ----

local function read()
    local env = {}
    local make = load(Asset.load("ui/maps/coast", TextAsset).text, "maps", "t", env)
    if make then make() end
    pictures = env.MiniMapInfo or {}
    table.sort(pictures, function(a, b) return a.CameraOrthographicSize < b.CameraOrthographicSize end)
end

-- Metres from the middle of a picture to its edges: to the side, and up.
local function reachOf(picture)
    return picture.CameraOrthographicSize * picture.CameraAspect, picture.CameraOrthographicSize
end

-- The finest picture that has all round a place, so many metres to the side and up; else the coarsest. With a view it is the finest that has been loaded,
-- if any has; the second value says whether a finer one is still awaited.
local function findPicture(x, z, aside, up, view)
    local wanted
    for _, picture in ipairs(pictures) do
        local wide, high = reachOf(picture)
        local isInside = math.abs(x - picture.CameraPos.x) + aside <= wide and math.abs(z - picture.CameraPos.z) + up <= high
        if isInside or picture == pictures[#pictures] then
            if not view or view:Fetch(picture.Image) then return picture, wanted ~= nil end
            wanted = wanted or picture
        end
    end
    return wanted, true
end

local function showPicture(view, picture)
    if shownPicture[view] == picture then return end
    shownPicture[view] = picture
    local projection, columns = picture.P, {}
    for i = 0, 12, 4 do                                 -- four columns of four numbers; zeros are left out
        columns[#columns + 1] = Vector4(projection[i] or 0, projection[i + 1] or 0, projection[i + 2] or 0, projection[i + 3] or 0)
    end
    local place, turn = picture.CameraPos, picture.CameraRotation
    view:SetMapCameraInfo(Vector3(place.x, place.y, place.z), Quaternion(turn.x, turn.y, turn.z, turn.w), Matrix4(table.unpack(columns)),
        picture.CamPixelWidth, picture.CamPixelHeight, picture.CameraOrthographicSize, picture.CameraAspect, 0)
    view:SetBg(picture.Image, "")
end

-- ---- what stands there ----

function map.add(name, x, z, icon, goThere)
    if not objects then return end                      -- no pictures, no maps
    local id = objects:AddObj(MapObjType.TrsDoor, 0, x, z, icon)
    objects:SetObjUltraVision(id, true)
    drawn.yaw = nil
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

-- ---- the large one ----

-- Where the middle of a picture lies, in units to the right of the pane's middle and up from it.
local function offsetOf(picture) return (picture.CameraPos.x - middleX) * zoom, (picture.CameraPos.z - middleZ) * zoom end

-- Keeps the zoom and the middle within what there are pictures of, and shows the right one.
local function layOutLarge()
    local all, size = pictures[#pictures], pane.size
    local wide, high = reachOf(all)
    zoom = math.max(size.y / high / 2, math.min(math.max(mostZoom, clearZoom), zoom))
    local aside, up = size.x / zoom / 2, size.y / zoom / 2  -- metres from its middle to its edges
    middleX = math.max(all.CameraPos.x - wide + aside, math.min(all.CameraPos.x + wide - aside, middleX))
    middleZ = math.max(all.CameraPos.z - high + up, math.min(all.CameraPos.z + high - up, middleZ))
    local picture
    picture, isAwaited = findPicture(middleX, middleZ, aside, up, largeView)
    showPicture(largeView, picture)
    wide, high = reachOf(picture)
    local right, above = offsetOf(picture)
    largeView:SetViewSize(size.x, size.y)
    largeView:SetContentSize(wide * 2 * zoom, high * 2 * zoom)
    largeView:SetCenterOffset(right, above)
    scroll.anchoredPosition = { right, above }
end

-- What of the world lies at a place of the screen.
local function worldAt(screen)
    local place, picture = pane:toLocal { screen.x, screen.y, 0 }, shownPicture[largeView]
    local wide, high = reachOf(picture)
    local right, above = offsetOf(picture)
    -- Parts of the picture, from 0 to 1.
    local across = (place.x - right) / (wide * 2 * zoom) + 0.5
    local up = (place.y - above) / (high * 2 * zoom) + 0.5
    return largeView:ManualScreenToWorldPoint(across * picture.CamPixelWidth, up * picture.CamPixelHeight, 10, 1)   -- seen from above, any depth will do
end

-- ---- its marks and names ----

-- Marks in crowds move aside. Who has two, his own and that of a place with a picture and his name, keeps them together: his own follows its twin.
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
    local isByStick = middle.sceneObject.active         -- nobody aims as well with that, or with keys
    local function consider(mark, reach)
        if mark.isHidden then return end
        if isByStick then reach = reach * 3 elseif not isPhone then reach = math.min(reach, mouseReach) end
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

-- ---- its page ----

local function describePointed()
    if not pointed then return "" end
    if pointed.crowdSize then return words.markMany:format(pointed.crowdSize) end
    local isPerson = pointed.where or pointed.isSomebody
    return isPerson and words.goTo:format(pointed.text) or pointed.text
end

-- What a player does here, with whatever is in the hands.
local function tell()
    middle.sceneObject.active = Input.usesPad or isByKeys
    local hand = ""
    if isPhone then hand = "Touch" elseif Input.usesPad then hand = "Pad" elseif isByKeys then hand = "Keys" end
    local text = describePointed()
    note.text = text ~= "" and words.click:format(text) or keys.tell(words["map" .. hand .. "Hint"])
end

-- What the marks mean, below the map: nobody is hidden by it.
local function explain()
    local fontSize, edge = isPhone and 24 or 20, 40
    local high, wide = fontSize * 1.6, fontSize * 12
    for number, meaning in ipairs(meanings) do
        local x = edge + (number - 1) * wide
        local image = ui.pin(SceneObject("Mark", panel):add(Image), x, (high - edge) / 2, high, high, { 0, 0 })
        image.pointerTarget, image.sceneObject.active = false, false
        UT_ResourceUtils.LoadUObjectToID(meaning[1] .. ".sprite", 2, function(id)
            if image:alive() then image.sprite, image.sceneObject.active = UT_ResourceUtils.GetIDObject(id), true end
        end)
        ui.text(panel, meaning[2], fontSize, x + high + 8, (fontSize * 1.4 - edge) / 2, wide, ui.quiet, TextAlign.left, { 0, 0 })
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
        zoomBy(2 ^ (by / Screen.height * 3), Vector2(x, y))
    end
end

local function build()
    local canvas = ui.canvas("Large map", 60, isPhone and 960)
    if not isPhone then canvas.referenceSize = { 1632, 1080 } end   -- all of it is seen in a narrow window, too
    page, still = canvas.sceneObject, ui.still(canvas)
    parts = Asset.load("ui/maps/large", ObjectTemplate):instantiate(canvas.transform):get(UIContainer)
    panel, pane, scroll = parts:GetRectTransform(0), parts:GetRectTransform(1), parts:GetRectTransform(2)
    local move, arrow = parts:GetRectTransform(3), parts:GetRectTransform(4)
    middle = parts:GetRectTransform(5)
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
    keys.follow(note, tell)
    page.active = false
end

-- Before she opens the large map it is built, and the picture of where she is gets loaded.
local function prepare()
    if not page then build() end
    findPicture(hero.x, hero.z, 0, 0, largeView)
end

-- She is in the middle of the pane; but near the edge of the finest picture that has her the pane stays within that, since beyond it all is coarser.
local function lookAtHer()
    local wanted = coast.nearest(hero) == "feast" and feastZoom or usualZoom
    if wanted ~= clearZoom then clearZoom, zoom = wanted, wanted end
    middleX, middleZ = hero.x, hero.z
    for _, picture in ipairs(pictures) do
        local place, size = picture.CameraPos, pane.size
        local wide, high = reachOf(picture)
        if math.abs(middleX - place.x) < wide and math.abs(middleZ - place.z) < high then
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
    if map.isOpen or #pictures == 0 or coast.isAway() then return end   -- under way there is no place to show
    if not page then build() end
    windows.close()                                     -- they would lie over it
    windows.cover(map)
    page.active, still.active = true, true
    age, isChosen, isByKeys, pointed = 0, false, false, nil
    forgetGone()
    holdAll(true)
    lookAtHer()
    tell()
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
    if not isPhone and not middle.sceneObject.active and isInside(mouse) then mark = markAt(worldAt(mouse)) end
    if mark == pointed then return end
    pointed = mark
    tell()
end

-- Pad, keys and wheel move the map, zoom and choose. Gives whether it is still open then.
local function lead(delta)
    if Input.wheel.y ~= 0 then
        local mouse = Input.mousePosition
        zoomBy(zoomOfNotch ^ Input.wheel.y, isInside(mouse) and mouse or middle.position)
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
        tell()
    end
    right, up = right + stick.x, up + stick.y
    if closer ~= 0 then zoomBy(4 ^ (closer * delta), middle.position) end
    if right ~= 0 or up ~= 0 then
        middleX, middleZ = middleX + right * 700 * delta / zoom, middleZ + up * 700 * delta / zoom
        layOutLarge()
    end
    if not middle.sceneObject.active then return true end
    if keys.went "Choose" then isChosen = true end
    if isChosen and keys.ended "Choose" then go(middle.position) end    -- not while it is down: she would jump
    return map.isOpen
end

local function updateLarge(delta)
    if Time.frame % framesBetweenLooks == 0 then writeNames() end
    if isAwaited then layOutLarge() end
    if not lead(delta) then return end
    point()
    if age < secondsToOpen then
        age = math.min(secondsToOpen, age + delta)
        local part = 1 - (1 - age / secondsToOpen) ^ 3
        page:get(UIGroup).alpha = part
        parts.transform.localScale = { 0.96 + 0.04 * part, 0.96 + 0.04 * part, 1 }
    end
end

-- ---- the small one ----

local function drawSmall()
    if drawn.yaw == eye.yaw and drawn.x == hero.x and drawn.z == hero.z and drawn.isOpen == map.isOpen then return end
    drawn.yaw, drawn.x, drawn.z, drawn.isOpen = eye.yaw, hero.x, hero.z, map.isOpen
    local picture = findPicture(hero.x, hero.z, smallReach, smallReach)
    showPicture(smallView, picture)
    smallView:SetScale(smallHalf / smallReach * 2 * picture.CameraOrthographicSize / picture.CamPixelHeight)
    turningPart.localEulerAngles = { 0, 0, eye.yaw }
    local up = math.rad(map.isOpen and 0 or eye.yaw)    -- icons stay upright on both maps; the large one doesn't turn
    for id in pairs(places) do objects:SetObjRotationFromDirection(id, math.sin(up), math.cos(up)) end
end

local function showSmall(isShown)
    if smallParts.sceneObject.active == isShown then return end
    smallParts.sceneObject.active = isShown
    drawn.yaw = nil
    smallView:SetActive(isShown)
end

-- ---- both ----

function map.update(delta)
    if not smallParts then return end
    if keys.went "Map" then
        if map.isOpen then map.leave() elseif windows.mayOpen() then map.open() end
    end
    -- Menus that cover the whole screen hide it. At the start they don't, behind the dark picture: so its pictures get loaded.
    local isCovered = windows.isWhole() and coast.isOpen()
    showSmall(arrange.isOpen or not isCovered)
    if Time.frame % framesBetweenLooks == 0 then
        forgetGone()
        if coast.isOpen() and not windows.isWhole() then prepare() end
    end
    showWay()
    drawSmall()
    if map.isOpen then updateLarge(delta) end
end

local function makeSmall()
    smallParts = Asset.load("ui/maps/small", ObjectTemplate):instantiate(ui.room(ui.canvas("Small map", 4))):get(UIContainer)
    HUD_Helper.HUDKeepFree(smallParts.transform)
    arrange.add("map", smallParts)
    turningPart = smallParts:GetRectTransform(0)
    local arrow = smallParts:GetRectTransform(1)
    smallView:SetNodeInfo(arrow, nil)
    smallParts.sceneObject:add(PointerTrigger):on(PointerEventKind.click):add(function() if not arrange.isOpen then map.open() end end)
    MUIBlockMgr.Instance:AddBlockCheckTransform(smallParts.transform:find "Window")     -- its pictures aren't drawn while they lie behind a window
end

function map.init()
    read()
    if #pictures == 0 then return end                   -- why is in the log
    objects = MapObjMgr.singleton:GetOrCreateMapObjectPool(poolNumber)
    smallView, largeView = MapObjMgr.singleton:CreateMapView(smallNumber), MapObjMgr.singleton:CreateMapView(largeNumber)
    smallView:BindObjectPool(objects)
    largeView:BindObjectPool(objects)
    largeView:SetViewType(MapViewType.BigMap)
    goalMark = objects:AddObj(MapObjType.PathDest, 0, 0, 0, nil)
    objects:SetObjUltraVision(goalMark, true)
    objects:SetObjActive(goalMark, false)
    for _, name in ipairs(coast.places) do
        map.add(name, coast.stops[name].x, coast.stops[name].z, nil, function() return visit(name) end)
    end
    makeSmall()
    MapObjMgr.singleton.CurrentPlayer = hero.transform
    smallView:SetActive(true)
end

function map.close()
    if smallParts then MUIBlockMgr.Instance:RemoveBlockCheckTransform(smallParts.transform:find "Window") end
    for _, place in pairs(places) do words.unfollow(place) end
    MapObjMgr.singleton:DestroyMapView(smallNumber)
    MapObjMgr.singleton:DestroyMapView(largeNumber)
    MapObjMgr.singleton:DestroyMapObjectPool(poolNumber)
    MapObjMgr.singleton.CurrentPlayer = nil
end

return map
