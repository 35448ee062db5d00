-- Somebody walks round the town. The small map goes along, the large one shows all of the coast; both have the same things on them.
local Panel = require "showcase.panel"

local env, language, time, zoom, count = {}, 1, 0, 3, 0
load(Asset.load("ui/maps/coast", TextAsset).text, "maps", "t", env)()
local manager = MapObjMgr.singleton
local objects, walker = manager:GetOrCreateMapObjectPool(1), SceneObject("Walker").transform
local places <const> = {
    { 2, -10, "Pier", "码头" }, { 9, 5, "Tea house", "茶馆" }, { 27, 44, "Lighthouse", "灯塔" },
    { -418, 18, "Cove", "渔村" }, { 91, 311, "Mill", "磨坊" },
}
local panel = Panel("Maps", "objects", "zoom")

local function set(view, name)
    for _, one in ipairs(env.MiniMapInfo) do
        if one.Image == name .. "_001_pathfind.png" then
            local at, q, p, columns = one.CameraPos, one.CameraRotation, one.P, {}
            for i = 0, 12, 4 do columns[#columns + 1] = Vector4(p[i] or 0, p[i + 1] or 0, p[i + 2] or 0, p[i + 3] or 0) end
            view:SetMapCameraInfo(Vector3(at.x, at.y, at.z), Quaternion(q.x, q.y, q.z, q.w), Matrix4(table.unpack(columns)),
                one.CamPixelWidth, one.CamPixelHeight, one.CameraOrthographicSize, one.CameraAspect, 0)
            view:SetBg(one.Image, "")
        end
    end
    view:BindObjectPool(objects)
    view:SetActive(true)
end

local canvas = SceneObject("Maps"):add(Canvas)
canvas.referenceSize = { 1920, 1080 }
local small, large = manager:CreateMapView(1), manager:CreateMapView(2)
set(small, "town")
set(large, "town")
small:SetScale(1.3)
large:SetViewType(MapViewType.BigMap)
local smallParts = Asset.load("ui/maps/small", ObjectTemplate):instantiate(canvas.transform):get(UIContainer)
local largeParts = Asset.load("ui/maps/large", ObjectTemplate):instantiate(canvas.transform):get(UIContainer)
largeParts.transform.localScale, largeParts.transform.anchoredPosition = { 0.94, 0.94, 1 }, { -176, 44 }
smallParts.transform.localScale = { 1.5, 1.5, 1 }
panel:move(1580, 480)
small:SetNodeInfo(smallParts:GetRectTransform(1), nil)
small:SetPlayerPosText(smallParts:GetTmpText(0), nil)
smallParts.transform:find "Place".sceneObject.active = true
large:SetNodeInfo(largeParts:GetRectTransform(4), largeParts:GetRectTransform(3))
large:SetViewSize(1520, 760)
large:SetContentSize(1520, 760)
manager.CurrentPlayer = walker

-- What she has seen becomes known; it is safe in a circle that closes in on the next one.
local covers = Asset.load("showcase/map-covers", ObjectTemplate):instantiate(largeParts:GetRectTransform(1)).transform
covers.siblingIndex = 1                                 -- over the picture, under the icons
local known, safe = covers:find("Known").sceneObject:get(CP_UIDynamicGridMaskController), covers:find("Safe").sceneObject:get(CP_UIMiniMapPoisonMaskController)
known:ClearAll(0)
safe:Init()
safe:SetNextCenter(0.56, 0.5)
safe:SetNextRadius(0.2)
safe:SetNextRingWidth(0.006)
safe:SetDangerColor(Colour(0.5, 0.25, 0.7, 0.34))
safe:SetNextColor(Colour(0.96, 0.94, 0.9, 1))
safe:SetGlowColor(Colour(0.85, 0.6, 1, 0.9))
safe:SetGlowSmooth(0.03)

-- Where she is at a time, and what she has seen from there.
local function at(seconds) return 2 + 18 * math.sin(seconds * 0.3), 18 + 16 * math.cos(seconds * 0.3) end
local seen = {}
local function see(seconds)
    local u, v = large:WorldToMiniMapUV(at(seconds))
    for column = math.floor(u * 80) - 11, math.floor(u * 80) + 11 do
        for row = math.floor((1 - v) * 40) - 11, math.floor((1 - v) * 40) + 11 do
            local away, cell = math.sqrt((column + 0.5 - u * 80) ^ 2 + (row + 0.5 - (1 - v) * 40) ^ 2), column * 100 + row
            local level = away < 9 and 2 or away < 10.5 and 1 or 0
            if level > (seen[cell] or 0) then
                seen[cell] = level
                known:SetVisible(column, row, level)
            end
        end
    end
end

local function cover()
    local closing = math.min(1, time / 30 % 1.2)
    safe:SetCurrentCenter(0.5 + 0.06 * closing, 0.5)
    safe:SetCurrentRadius(0.46 - 0.26 * closing)
    see(time)
    known:Apply()
end
for earlier = -14, 0, 0.5 do see(earlier) end

local ids = {}
for i, place in ipairs(places) do
    ids[i] = objects:AddObj(MapObjType.TrsDoor, 0, place[1], place[2], nil)
    objects:SetObjUltraVision(ids[i], true)
end

local function write()
    for i, place in ipairs(places) do objects:SetObjText(ids[i], place[2 + language]) end
    largeParts:GetTmpText(0).text = language == 1 and "Lantern Bay" or "灯笼湾"
end
write()

local kinds <const> = { MapObjType.NPC, MapObjType.AOIMonster, MapObjType.Ally, MapObjType.AOIMINI, MapObjType.AOIEliteMonster, MapObjType.AOIMVP }
local function crowd(many)
    for i = count + 1, count + many do                  -- evenly, on land
        objects:AddObj(kinds[i % #kinds + 1], 0, i * 0.7549 % 1 * 110 - 94, i * 0.5698 % 1 * 52 + 12, nil)
    end
    count = count + many
end
crowd(12)

function Update(delta)
    time = time + delta
    local angle = time * 0.3
    local x, z = at(time)
    walker.position = { x, 0, z }
    walker.eulerAngles = { 0, math.deg(angle) + 90, 0 }
    smallParts:GetRectTransform(0).localEulerAngles = { 0, 0, math.deg(angle) + 90 }
    small:SetPlayerPosInfo(math.floor(walker.position.x), math.floor(walker.position.z))
    cover()
    zoom = math.max(1, math.min(8, zoom * 1.2 ^ Input.wheel.y))
    local scale = 1 + (zoom - 1) * 0.12
    large:SetScale(scale, scale)
    covers.localScale = { scale, scale, 1 }
    if Input.wentDown(Key.space) then crowd(2000) end
    large:SetFilterMask(time % 12 > 8 and 1 << MapObjType.TrsDoor or 0, time % 12 > 8)          -- now and then only the places
    if Input.wentDown(Key.l) then language = 3 - language; write() end
    panel:set(1, count + #places)
    panel:set(2, ("%.1f"):format(scale))
end
