-- The maps. The minimap in the corner turns with the view; the large one is opened with M, is zoomed and scrolled, and a click on it
-- sends her there: to whom or what a mark means, else to the nearest place that can be reached.
--     map.add("mill", 91, 311)          a place with a name out of "bay.words", or a function that gives one;
--                                       it stays at the edge of the small map while it is far
--     map.add("mill", 91, 311, "map_lantern.png", function() … end)
--                                       with a picture, and what a click on it does; it gives whether she goes, or nothing when it has said why not
--     map.move(id, 91, 311)   map.remove(id)
--     map.follow(transform, where)      somebody who walks about; where() gives the place to which a click leads her, wherever he is by then
--     map.call(id, function() … end)    how he is called there
--     map.draw(id, "map_lantern.png", 22)         looks like this from now on; so many units beside its middle a click still means it
-- While the large one is open all marks stand still: nobody would hit one that walks away.
-- Its pictures and their cameras are made by the builder: content/ui/maps/coast.map.json.
local ui, words, keys, hero, eye, ways = require "bay.ui", require "bay.words", require "bay.keys", require "bay.hero", require "bay.eye", require "bay.ways"
local windows, coast, sight, arrange = require "bay.windows", require "bay.coast", require "bay.sight", require "bay.arrange"

local map = { isOpen = false, isWhole = true }
local small <const>, large <const>, pool <const> = 1, 2, 1              -- numbers of the views, and of what stands on both
local smallReach <const>, opening <const> = 45, 0.15                    -- metres to the edge of the small map; seconds
local finest <const>, turn <const>, mostSteps <const> = 24, 1.25, 160   -- units a metre; how much a notch of the wheel zooms
local framesBetweenLooks <const> = 15                   -- frames between two looks who has gone, and whose names meet
local nameHeight <const>, markSize <const>, below <const> = 22, 24, 28    -- units: of a name, of a mark, from its middle down to its name
local crowd <const>, gap <const> = 36, 5                -- units between two who stand close together, and beside a name
local strays <const> = 54                               -- units from somebody's place to his mark at the most
-- The zoom from which on each has one; and at the feast, where all whom she knows stand close together.
local close <const>, closer <const> = 12, 40
local sides <const> = {                                 -- where else a name can stand
    { 0, 0 }, { 1, 1 }, { -1, 1 }, { 0, 2 }, { 1, 0.4 }, { -1, 0.4 }, { 1, 1.6 }, { -1, 1.6 }, { 0.5, 0 }, { -0.5, 0 }, { 0.5, 2 }, { -0.5, 2 },
}
local tries <const> = 8                                 -- orders in which names look for their places
local maps, objects, shown = {}, nil, {}
local smallView, largeView, smallParts, parts, page, still, age
local middleX, middleZ, zoom = 0, 0, close              -- the middle of the large map, and its units for a metre
local clear = close                                     -- which of both holds
local isAwaited = false                                 -- whether the large map has a coarser picture until the right one comes
-- A mark there for pads and keys, which have no pointer; whether keys move the map; whether the button or key went down on it, not before.
local middle, isByKeys, isChosen = nil, false, false
local places, people, steps, goal, wayNumber, isDragged = {}, {}, {}, nil, nil, false
local spreadAt                                          -- the zoom for which those in crowds have moved aside
local names = {}                                        -- of places: what they are called, where they are, and what a click on them does
local thumb <const>, steady <const> = 22, 10            -- units beside the middle of a mark that still mean it, unless it says so itself; and with a mouse
local pointed                                           -- the mark under the mouse
local meanings <const> = {
    { "map_img_player_team", "greet" }, { "map_lantern_dark", "markMisses" }, { "map_lantern", "markLit" },
    { "map_icon_mini_transfer_point", "markPlace" },
}
local drawn <const> = {}                                -- from where the small one shows the world, and which way up; none when something is new on it

-- ---- the pictures ----

local function read()
    local env = {}
    local make = load(Asset.load("ui/maps/coast", TextAsset).text, "maps", "t", env)
    if make then make() end
    maps = env.MiniMapInfo or {}
    table.sort(maps, function(a, b) return a.CameraOrthographicSize < b.CameraOrthographicSize end)
end

-- The finest picture that has all of a window; else the coarsest. With a view it is one that has come already, if any has, and perhaps a finer one is still
-- awaited.
local function findPicture(x, z, wide, tall, view)
    local wanted
    for _, one in ipairs(maps) do
        local half, at = one.CameraOrthographicSize, one.CameraPos
        if math.abs(x - at.x) + wide <= half * one.CameraAspect and math.abs(z - at.z) + tall <= half or one == maps[#maps] then
            if not view or view:Fetch(one.Image) then return one, wanted ~= nil end
            wanted = wanted or one
        end
    end
    return wanted, true
end

local function showPicture(view, picture)
    if shown[view] == picture then return end
    shown[view] = picture
    local p, columns = picture.P, {}
    for i = 0, 12, 4 do columns[#columns + 1] = Vector4(p[i] or 0, p[i + 1] or 0, p[i + 2] or 0, p[i + 3] or 0) end
    local at, q = picture.CameraPos, picture.CameraRotation
    view:SetMapCameraInfo(Vector3(at.x, at.y, at.z), Quaternion(q.x, q.y, q.z, q.w), Matrix4(table.unpack(columns)),
        picture.CamPixelWidth, picture.CamPixelHeight, picture.CameraOrthographicSize, picture.CameraAspect, 0)
    view:SetBg(picture.Image, "")
end

-- ---- what stands there ----

function map.add(name, atX, atZ, icon, go)
    if not objects then return end                      -- no pictures, no maps
    local id = objects:AddObj(MapObjType.TrsDoor, 0, atX, atZ, icon)
    objects:SetObjUltraVision(id, true)
    drawn.yaw = nil
    names[id] = { id = id, x = atX, z = atZ, go = go, isLoose = icon ~= nil, isSomebody = type(name) == "function" }
    places[id] = words.follow({ alive = function() return places[id] end }, function() names[id].text = type(name) == "function" and name() or words[name] end)
    return id
end

function map.move(id, toX, toZ)
    if not id or map.isOpen then return end
    objects:SetObjWorldPosition(id, toX, toZ)
    names[id].x, names[id].z = toX, toZ
end

function map.remove(id)
    if not id then return end
    words.unfollow(places[id])
    places[id], names[id] = nil, nil
    objects:DelObjById(id)
end

function map.follow(transform, where)
    if not objects then return end
    local id = objects:AddObj(MapObjType.NPC, 0, transform, nil)
    people[id] = { id = id, transform = transform, where = where, thumb = thumb }
    return id
end

function map.draw(id, icon, reach)
    if not people[id] then return end
    objects:SetObjSpriteName(id, icon)
    people[id].thumb = reach
end

local function forgetGone()
    for id, one in pairs(people) do
        if not one.transform:alive() then
            objects:DelObjById(id)
            people[id], spreadAt = nil, nil
        end
    end
end

local function holdOne(one, isHeld)
    local at = one.transform:alive() and one.transform.position
    one.x, one.z, one.atX, one.atZ, one.joins, one.isJoined = at and at.x, at and at.z, nil, nil, nil, nil
    objects:SetObjActive(one.id, true)
    objects:SetObjTransform(one.id, not isHeld and at and one.transform or nil)
end

local function hold(isHeld)
    for _, one in pairs(people) do holdOne(one, isHeld) end
    for id, one in pairs(names) do
        if one.atX then
            one.x, one.z, one.atX, one.atZ, one.joins, one.isJoined = one.atX, one.atZ, nil, nil, nil, nil
            objects:SetObjWorldPosition(id, one.x, one.z)
            objects:SetObjActive(id, true)
        end
    end
    spreadAt = nil
end

function map.call(id, name) if people[id] then people[id].name = name end end

-- The way that is being walked: steps evenly far apart, counted from its end, so that they stay where they are.
local function showWay()
    if wayNumber == ways.number then return end
    wayNumber = ways.number
    local points, used = ways.points(), 0
    local last = points[#points]
    objects:SetObjActive(goal, last ~= nil)
    if last then
        objects:SetObjWorldPosition(goal, last[1], last[2])
        local length = 0
        for i = 2, #points do length = length + math.sqrt((points[i][1] - points[i - 1][1]) ^ 2 + (points[i][2] - points[i - 1][2]) ^ 2) end
        local apart = math.max(4, length / mostSteps)
        local left = apart
        for i = #points, 2, -1 do
            local a, b = points[i], points[i - 1]
            local far = math.sqrt((a[1] - b[1]) ^ 2 + (a[2] - b[2]) ^ 2)
            while left <= far and far > 0 do
                used = used + 1
                steps[used] = steps[used] or objects:AddObj(MapObjType.Path, 0, 0, 0, nil)
                objects:SetObjWorldPosition(steps[used], a[1] + (b[1] - a[1]) * left / far, a[2] + (b[2] - a[2]) * left / far)
                left = left + apart
            end
            left = left - far
        end
    end
    for i, id in ipairs(steps) do objects:SetObjActive(id, i <= used) end
end

-- ---- the large one ----

local function layOutLarge()
    local picture = maps[#maps]
    local half, window = picture.CameraOrthographicSize, parts:GetRectTransform(1).size
    zoom = math.max(window.y / half / 2, math.min(math.max(finest, clear), zoom))
    local wide, tall = window.x / zoom / 2, window.y / zoom / 2
    middleX = math.max(picture.CameraPos.x - half * picture.CameraAspect + wide, math.min(picture.CameraPos.x + half * picture.CameraAspect - wide, middleX))
    middleZ = math.max(picture.CameraPos.z - half + tall, math.min(picture.CameraPos.z + half - tall, middleZ))
    picture, isAwaited = findPicture(middleX, middleZ, wide, tall, largeView)
    showPicture(largeView, picture)
    local size = picture.CameraOrthographicSize * 2 * zoom
    local left, up = (picture.CameraPos.x - middleX) * zoom, (picture.CameraPos.z - middleZ) * zoom
    largeView:SetViewSize(window.x, window.y)
    largeView:SetContentSize(size * picture.CameraAspect, size)
    largeView:SetCenterOffset(left, up)
    parts:GetRectTransform(2).anchoredPosition = { left, up }
end

local function width(text)
    local units = 0
    for _, letter in utf8.codes(text) do units = units + (letter > 0x2E00 and 24 or 12) end
    return units
end

-- Behind all marks with names come those people who have none of their own.
local function nameOthers(all)
    local known, others = {}, {}
    for _, one in ipairs(all) do known[one.text] = true end
    for id, one in pairs(people) do
        one.text, one.sign = one.name and one.name() or "", nil
        if one.x and not known[one.text] and not one.isJoined then others[#others + 1] = one else objects:SetObjText(id, "") end
    end
    table.sort(others, function(a, b) return a.id < b.id end)
    table.move(others, 1, #others, #all + 1, all)
end

-- Whoever stands in a crowd moves aside until nobody's mark lies over another one. Places stay where they are.
local function part(all)
    for _ = 1, 40 do
        local isFree, apart = true, crowd / zoom
        for number, a in ipairs(all) do
            for other = number + 1, #all do
                local b = all[other]
                local dx, dz = b.x - a.x, b.z - a.z
                local isFixed, isOtherFixed = a.go and not a.isLoose, b.go and not b.isLoose
                if dx * dx + dz * dz < apart * apart * 0.98 and not (isFixed and isOtherFixed) then
                    if dx == 0 and dz == 0 then dx, dz = math.sin(other) * 0.01, math.cos(other) * 0.01 end
                    local far = math.sqrt(dx * dx + dz * dz)
                    local push, share = (apart - far) / far, isFixed and 0 or isOtherFixed and 1 or 0.5
                    a.x, a.z, b.x, b.z = a.x - dx * push * share, a.z - dz * push * share, b.x + dx * push * (1 - share), b.z + dz * push * (1 - share)
                    isFree = false
                end
            end
        end
        if isFree then break end
    end
end

-- Where so many people stand together that their marks would end up elsewhere, one stands for them all, in their middle. Gives the marks that are left.
local function join(all)
    local left, isTaken = {}, {}
    for _, first in ipairs(all) do
        if first.go and not first.isSomebody then left[#left + 1], isTaken[first] = first, true end
    end
    for _, first in ipairs(all) do
        local group, x, z = { not isTaken[first] and first or nil }, 0, 0
        isTaken[first] = true
        for _, one in ipairs(group) do                  -- it grows meanwhile
            x, z = x + one.x, z + one.z
            for _, other in ipairs(all) do
                if not isTaken[other] and (other.x - one.x) ^ 2 + (other.z - one.z) ^ 2 < (crowd / zoom) ^ 2 then
                    group[#group + 1], isTaken[other] = other, true
                end
            end
        end
        if #group > 2 then
            for _, one in ipairs(group) do one.isJoined = one ~= first end
            first.x, first.z, first.joins = x / #group, z / #group, #group
            first.middleX, first.middleZ = first.x, first.z
            group = { first }
        end
        table.move(group, 1, #group, #left + 1, left)
    end
    return left
end

-- Who has two marks keeps them together.
local function spread()
    local all, marked = {}, {}
    for _, one in pairs(names) do
        if one.isLoose then marked[one.text] = one end
        all[#all + 1] = one
    end
    for _, one in pairs(people) do if one.x and not marked[one.name and one.name()] then all[#all + 1] = one end end
    all[#all + 1] = { id = 0, x = hero.x, z = hero.z, go = map.leave }          -- her arrow stays, too
    table.sort(all, function(a, b) return a.id < b.id end)
    local function begin()
        for _, one in ipairs(all) do
            one.atX, one.atZ, one.joins, one.isJoined = one.atX or one.x, one.atZ or one.z, nil, nil
            one.x, one.z = one.atX, one.atZ
        end
    end
    begin()
    part(all)
    local isAstray = false
    for _, one in ipairs(all) do isAstray = isAstray or (one.x - one.atX) ^ 2 + (one.z - one.atZ) ^ 2 > (strays / zoom) ^ 2 end
    if isAstray and zoom < clear then
        begin()
        part(join(all))
    end
    for _, one in pairs(people) do
        local mark = one.x and marked[one.name and one.name()]
        if mark then one.x, one.z, one.isJoined = mark.x, mark.z, mark.isJoined or mark.joins ~= nil end
        if one.x then objects:SetObjWorldPosition(one.id, one.x, one.z) end
        objects:SetObjActive(one.id, not one.isJoined)
    end
    for _, one in pairs(names) do
        objects:SetObjWorldPosition(one.id, one.x, one.z)
        objects:SetObjActive(one.id, not one.isJoined)
    end
end

-- One after the other: below its mark if there is room, else beside or above it, where the edge of the map doesn't cut it. Gives their signs, and who has
-- found no place.
local function findPlaces(all, marks)
    local taken, signs, left = table.move(marks, 1, #marks, 1, {}), {}, {}
    local half = parts:GetRectTransform(1).size / 2
    local function isWhole(x, y, wide, tall)
        return math.abs(x - middleX * zoom) + wide / 2 <= half.x and math.abs(y - middleZ * zoom) + tall / 2 <= half.y
    end
    local function isFree(x, y, wide)
        if not isWhole(x, y, wide, nameHeight) then return false end
        for _, other in ipairs(taken) do
            if math.abs(x - other.x) < (wide + other.wide) / 2 + gap and math.abs(y - other.y) < (nameHeight + other.tall) / 2 then return false end
        end
        return true
    end
    for _, mark in ipairs(all) do
        local text = mark.joins and words.markMany:format(mark.joins) or mark.text
        local x, y, wide = mark.x * zoom, mark.z * zoom - below, width(text)
        local beside = (wide + markSize) / 2 + gap
        for _, way in ipairs(sides) do
            local right, up = way[1] * beside, way[2] * below
            if isFree(x + right, y + up, wide) then
                signs[mark] = { text = text, x = x + right, y = y + up, wide = wide, tall = nameHeight, right = right, up = up }
                taken[#taken + 1] = signs[mark]
                break
            end
        end
        if not signs[mark] and isWhole(mark.x * zoom, mark.z * zoom, 0, 0) then left[#left + 1] = mark end
    end
    return signs, left
end

-- Whose name has found no place chooses first the next time. One that would still lie over another one, or over a mark, comes when one looks closer;
-- rather anybody's than that of somebody who waits for her.
local function findBest(all, marks)
    local best, least = nil, math.huge
    for _ = 1, tries do
        local signs, order = findPlaces(all, marks)
        local lacks = 0
        for _, one in ipairs(order) do lacks = lacks + (one.isLoose and #all or 1) end
        if lacks < least then best, least = signs, lacks end
        if lacks == 0 then break end
        for _, one in ipairs(all) do order[#order + 1] = signs[one] and one or nil end
        all = order
    end
    return best
end

local function writeNames()
    for _, one in pairs(people) do
        if not one.x and one.transform:alive() then     -- he has come since
            holdOne(one, true)
            spreadAt = nil
        end
    end
    if spreadAt ~= zoom then
        spreadAt = zoom
        spread()
    end
    local all, taken = {}, { { x = hero.x * zoom, y = hero.z * zoom, wide = markSize, tall = markSize } }
    for _, one in pairs(names) do
        all[#all + 1] = not one.isJoined and one or nil
        taken[#taken + 1] = not one.isJoined and { x = one.x * zoom, y = one.z * zoom, wide = markSize, tall = markSize } or nil
    end
    for _, one in pairs(people) do
        if one.x and not one.isJoined then taken[#taken + 1] = { x = one.x * zoom, y = one.z * zoom, wide = markSize, tall = markSize } end
    end
    table.sort(all, function(a, b) return a.id > b.id end)         -- places were there first
    nameOthers(all)
    local signs = findBest(all, taken)
    for _, one in ipairs(all) do
        one.sign = signs[one]
        if one.sign then objects:SetObjTextOffset(one.id, one.sign.right, one.sign.up) end
        objects:SetObjText(one.id, one.sign and one.sign.text or "")
    end
end

-- What of the world lies at a place of the screen.
local function worldAt(screen)
    local at, picture, window = parts:GetRectTransform(1):toLocal { screen.x, screen.y, 0 }, shown[largeView], parts:GetRectTransform(1).size
    local config = 2 * picture.CameraOrthographicSize * zoom
    local left, up = (picture.CameraPos.x - middleX) * zoom, (picture.CameraPos.z - middleZ) * zoom
    local across, high = (at.x - left) / (config * picture.CameraAspect) + 0.5, (at.y - up) / config + 0.5
    return largeView:ManualScreenToWorldPoint(across * picture.CamPixelWidth, high * picture.CamPixelHeight, 10, 1)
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

-- To somebody, wherever he is by then.
local function meet(one)
    local at = one.where()
    return at ~= nil and map.reach(at, function() return sight.visit(one.where) end)
end

-- Those for whom one mark stands have one each again.
local function lookCloser(at)
    middleX, middleZ, zoom = at.middleX, at.middleZ, clear
    layOutLarge()
    writeNames()
end

-- What the mark or name at a place does, and which one it is; nothing where there is none. Of two equally near marks, one with a name comes first.
local function markAt(to)
    local best, meant, least, atX, atY = nil, nil, 1, to.x * zoom, to.z * zoom
    local isByStick = middle.sceneObject.active         -- nobody aims as well with that, or with keys
    local function consider(mark, go, near)
        if mark.isJoined then return end
        if mark.joins then go = function() lookCloser(mark) end end
        near = isByStick and near * 3 or LC_OnHookHelper.IsMobile() and near or math.min(near, steady)
        local far = ((mark.x * zoom - atX) ^ 2 + (mark.z * zoom - atY) ^ 2) / near ^ 2
        if far < least then best, meant, least = go, mark, far end
        local sign, edge = mark.sign, (markSize / 2 / thumb) ^ 2    -- a name counts as much as the edge of a mark, and more than what is beside one
        if not sign or least <= edge then return end
        if math.abs(sign.x - atX) < sign.wide * 0.4 and math.abs(sign.y - atY) < sign.tall / 2 then best, meant, least = go, mark, edge end
    end
    for _, one in pairs(names) do if one.go then consider(one, one.go, thumb) end end
    for _, one in pairs(people) do if one.x then consider(one, function() return meet(one) end, one.thumb) end end
    return best, meant
end

-- Where she is bound, map.reach says how she gets there.
local function visit(name)
    local x, z = coast.stops[name][1], coast.stops[name][2]
    local y = TqSpace.GetHighestWalkHeight(x, z)
    return map.reach({ x = x, y = y, z = z }, function() return ways.go(Vector3(x, y, z)) end)
end

local function go(screen)
    local to = worldAt(screen)
    local mark, height = markAt(to), TqSpace.GetHighestWalkHeight(to.x, to.z)
    if mark then
        local goes = mark()
        if goes == nil then return end                  -- she was told why
        if goes then return map.leave() end
    elseif ways.go(Vector3(to.x, height > TqSpace.InValidHeight and height or hero.y, to.z)) then return map.leave() end
    parts:GetTmpText(1).text = words.noWay
end

-- What a player does here, with whatever is in the hands.
local function tell()
    middle.sceneObject.active = Input.usesPad or isByKeys
    local hand = LC_OnHookHelper.IsMobile() and "Touch" or Input.usesPad and "Pad" or isByKeys and "Keys" or ""
    local text = pointed and (pointed.joins and words.markMany:format(pointed.joins) or pointed.text)
    if pointed and not pointed.joins and (pointed.where or pointed.isSomebody) then text = words.goTo:format(text) end
    parts:GetTmpText(1).text = text and text ~= "" and words.click:format(text) or keys.tell(words["map" .. hand .. "Hint"])
end

-- What the marks mean, below the map: nobody is hidden by it.
local function explain(isPhone)
    local size, edge = isPhone and 24 or 20, 40
    local row, wide = size * 1.6, size * 12
    for number, one in ipairs(meanings) do
        local x = edge + (number - 1) * wide
        local image = ui.pin(SceneObject("Mark", parts:GetRectTransform(0)):add(Image), x, (row - edge) / 2, row, row, { 0, 0 })
        image.pointerTarget, image.sceneObject.active = false, false
        UT_ResourceUtils.LoadUObjectToID(one[1] .. ".sprite", 2, function(id)
            if image:alive() then image.sprite, image.sceneObject.active = UT_ResourceUtils.GetIDObject(id), true end
        end)
        ui.text(parts:GetRectTransform(0), one[2], size, x + row + 8, (size * 1.4 - edge) / 2, wide, ui.quiet, TextAlign.left, { 0, 0 })
    end
end

local function build()
    local canvas = ui.canvas("Large map", 60, LC_OnHookHelper.IsMobile() and 960)
    if not LC_OnHookHelper.IsMobile() then canvas.referenceSize = { 1632, 1080 } end        -- all of it is seen in a narrow window, too
    page, still = canvas.sceneObject, ui.still(canvas)
    parts = Asset.load("ui/maps/large", ObjectTemplate):instantiate(canvas.transform):get(UIContainer)
    words.follow(parts:GetTmpText(0), "map")
    local doneButton, isPhone = ui.button(parts:GetRectTransform(0), "done", 0, 0, 0, map.leave), LC_OnHookHelper.IsMobile()
    ui.pin(doneButton, -40, isPhone and 12 or 28, isPhone and 240 or 160, isPhone and 72 or 48, { 1, 1 })
    if isPhone then
        local note = parts:GetTmpText(1)
        doneButton.sceneObject:getBelow(Label).fontSize, note.fontSize = 34, 25
        note.transform.anchoredPosition, note.transform.sizeDelta = { -312, -32 }, { 1080, 40 }
    end
    explain(isPhone)
    local trigger = parts:GetRectTransform(1).sceneObject:get(PointerTrigger)
    trigger:on(PointerEventKind.beginDrag):add(function() isDragged = true end)
    trigger:on(PointerEventKind.drag):add(function(event)
        local scale = 1 / parts:GetRectTransform(1).worldScale.x
        middleX, middleZ = middleX - event.movement.x * scale / zoom, middleZ - event.movement.y * scale / zoom
        layOutLarge()
    end)
    trigger:on(PointerEventKind.down):add(function() isDragged = false end)
    trigger:on(PointerEventKind.click):add(function(event) if not isDragged then go(event.position) end end)
    parts.sceneObject:get(CP_UIMapScroll).m_OnPinch = function(atX, atY, by)
        isDragged = true                                -- the finger that lifts last means no place to go to
        zoomBy(2 ^ (by / Screen.height * 3), Vector2(atX, atY))
    end
    largeView:SetNodeInfo(parts:GetRectTransform(4), parts:GetRectTransform(3))
    middle = parts:GetRectTransform(5)
    keys.follow(parts:GetTmpText(1), tell)
    page.active = false
end

-- Where she is, all of the large map is at hand before she opens it.
local function prepare()
    if not page then build() end
    findPicture(hero.x, hero.z, 0, 0, largeView)
end

-- She stands in the finest picture that has her, and near its edge not in the middle: beyond it all is coarser.
local function lookAtHer()
    local window, wanted = parts:GetRectTransform(1).size, coast.nearest(hero) == "feast" and closer or close
    if wanted ~= clear then clear, zoom = wanted, wanted end
    middleX, middleZ = hero.x, hero.z
    for _, one in ipairs(maps) do
        local half, at = one.CameraOrthographicSize, one.CameraPos
        local wide, tall = half * one.CameraAspect, half
        if math.abs(middleX - at.x) < wide and math.abs(middleZ - at.z) < tall then
            zoom = math.max(zoom, window.x / wide / 2 + 0.01, window.y / tall / 2 + 0.01)
            wide, tall = wide - window.x / zoom / 2, tall - window.y / zoom / 2
            middleX, middleZ = math.max(at.x - wide, math.min(at.x + wide, middleX)), math.max(at.z - tall, math.min(at.z + tall, middleZ))
            return
        end
    end
end

function map.open()
    if map.isOpen or #maps == 0 or coast.isAway() then return end      -- under way there is no place to show
    if not page then build() end
    windows.close()                                     -- they would lie over it
    windows.cover(map)
    page.active, age, isChosen, isByKeys, pointed = true, 0, false, false, nil
    still.active = true
    forgetGone()
    hold(true)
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
    hold(false)
    largeView:SetActive(false)
end

-- ---- the small one ----

local function follow()
    if drawn.yaw == eye.yaw and drawn.x == hero.x and drawn.z == hero.z and drawn.isOpen == map.isOpen then return end
    drawn.yaw, drawn.x, drawn.z, drawn.isOpen = eye.yaw, hero.x, hero.z, map.isOpen
    local picture = findPicture(hero.x, hero.z, smallReach, smallReach)
    showPicture(smallView, picture)
    smallView:SetScale(106 / smallReach * 2 * picture.CameraOrthographicSize / picture.CamPixelHeight)
    smallParts:GetRectTransform(0).localEulerAngles = { 0, 0, eye.yaw }
    local yaw = math.rad(eye.yaw)
    for id in pairs(places) do                              -- icons stay upright
        objects:SetObjRotationFromDirection(id, map.isOpen and 0 or math.sin(yaw), map.isOpen and 1 or math.cos(yaw))
    end
end

-- It gives way to menus.
local function showSmall(isShown)
    if smallParts.sceneObject.active == isShown then return end
    smallParts.sceneObject.active = isShown
    drawn.yaw = nil
    smallView:SetActive(isShown)
end

local function isInside(screen)
    local window = parts:GetRectTransform(1)
    local inside, size = window:toLocal { screen.x, screen.y, 0 }, window.size
    return math.abs(inside.x) < size.x / 2 and math.abs(inside.y) < size.y / 2
end

-- In a crowd one mark lies beside the other: the line above the map says what a click means.
local function point()
    local at, one = Input.mousePosition, nil
    if not LC_OnHookHelper.IsMobile() and not middle.sceneObject.active and isInside(at) then one = select(2, markAt(worldAt(at))) end
    if one == pointed then return end
    pointed = one
    tell()
end

-- By pad, keys and wheel; false when she has gone where they led her.
local function lead(delta)
    if Input.wheel.y ~= 0 then
        local at = Input.mousePosition
        zoomBy(turn ^ Input.wheel.y, isInside(at) and at or middle.position)
    end
    delta = math.min(delta, 0.1)                        -- nobody aims in larger steps
    local over, zooms, right, up = Input.leftStick, Input.rightStick.y, keys.arrows()
    if up == 0 and keys.isDown "MoveForward" then zooms = zooms + 1 end          -- who walks by the arrows moves the map by them
    if up == 0 and keys.isDown "MoveBackward" then zooms = zooms - 1 end
    local byKeys = not Input.usesPad and (right ~= 0 or up ~= 0 or zooms ~= 0 or isByKeys and Input.mouseMovement.x == 0)
    if byKeys ~= isByKeys then
        isByKeys = byKeys
        tell()
    end
    right, up = right + over.x, up + over.y
    if zooms ~= 0 then zoomBy(4 ^ (zooms * delta), middle.position) end
    if right ~= 0 or up ~= 0 then
        middleX, middleZ = middleX + right * 700 * delta / zoom, middleZ + up * 700 * delta / zoom
        layOutLarge()
    end
    if not middle.sceneObject.active then return true end
    if keys.went "Choose" then isChosen = true end
    if isChosen and keys.ended "Choose" then go(middle.position) end        -- she would jump if it went on
    return map.isOpen
end

function map.update(delta)
    if not smallParts then return end
    if keys.went "Map" then
        if map.isOpen then map.leave() elseif windows.mayOpen() then map.open() end
    end
    -- Behind the dark picture of the start, too: then all maps have their pictures at once.
    showSmall(arrange.isOpen or not windows.isWhole() or not coast.isOpen())
    if Time.frame % framesBetweenLooks == 0 then
        forgetGone()
        if coast.isOpen() and not windows.isWhole() then prepare() end
    end
    showWay()
    follow()
    if not map.isOpen then return end
    if Time.frame % framesBetweenLooks == 0 then writeNames() end
    if isAwaited then layOutLarge() end
    if not lead(delta) then return end
    point()
    if age < opening then
        age = math.min(opening, age + delta)
        local come = 1 - (1 - age / opening) ^ 3
        page:get(UIGroup).alpha = come
        parts.transform.localScale = { 0.96 + 0.04 * come, 0.96 + 0.04 * come, 1 }
    end
end

function map.init()
    read()
    if #maps == 0 then return end                       -- why is in the log
    objects = MapObjMgr.singleton:GetOrCreateMapObjectPool(pool)
    smallView, largeView = MapObjMgr.singleton:CreateMapView(small), MapObjMgr.singleton:CreateMapView(large)
    smallView:BindObjectPool(objects)
    largeView:BindObjectPool(objects)
    largeView:SetViewType(MapViewType.BigMap)
    goal = objects:AddObj(MapObjType.PathDest, 0, 0, 0, nil)
    objects:SetObjUltraVision(goal, true)
    objects:SetObjActive(goal, false)
    for _, name in ipairs(coast.places) do map.add(name, coast.stops[name][1], coast.stops[name][2], nil, function() return visit(name) end) end
    smallParts = Asset.load("ui/maps/small", ObjectTemplate):instantiate(ui.room(ui.canvas("Small map", 4))):get(UIContainer)
    HUD_Helper.HUDKeepFree(smallParts.transform)
    arrange.add("map", smallParts)
    smallView:SetNodeInfo(smallParts:GetRectTransform(1), nil)
    smallParts.sceneObject:add(PointerTrigger):on(PointerEventKind.click):add(function() if not arrange.isOpen then map.open() end end)
    MUIBlockMgr.Instance:AddBlockCheckTransform(smallParts.transform:find "Window")       -- its pictures aren't drawn while they lie behind a window
    MapObjMgr.singleton.CurrentPlayer = hero.transform
    smallView:SetActive(true)
end

function map.close()
    if smallParts then MUIBlockMgr.Instance:RemoveBlockCheckTransform(smallParts.transform:find "Window") end
    for id in pairs(places) do words.unfollow(places[id]) end
    MapObjMgr.singleton:DestroyMapView(small)
    MapObjMgr.singleton:DestroyMapView(large)
    MapObjMgr.singleton:DestroyMapObjectPool(pool)
    MapObjMgr.singleton.CurrentPlayer = nil
end

return map
