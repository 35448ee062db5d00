-- The pictures of the land, seen from above, that both maps show. The builder makes them, with their cameras: content/ui/maps/coast.map.json.
local pictures = {
    all = {},                                           -- the finest first
    shown = {},                                         -- the picture that each map shows, by its view
}

-- The builder has listed them in Lua: the text sets "MiniMapInfo".
function pictures.read()
    local globals = {}
    local setInfo = load(Asset.load("ui/maps/coast", TextAsset).text, "maps", "t", globals)
    if setInfo then setInfo() end
    pictures.all = globals.MiniMapInfo or {}
    table.sort(pictures.all, function(a, b) return a.CameraOrthographicSize < b.CameraOrthographicSize end)
end

-- Metres from the middle of a picture to its edges: to the side, and up.
function pictures.halfSize(picture)
    return picture.CameraOrthographicSize * picture.CameraAspect, picture.CameraOrthographicSize
end

-- The finest picture that has all round a place, so many metres to the side and up. If none has, it is the coarsest, which has all the land.
-- For a view the picture has to be loaded, which begins here. While it is on its way this gives the finest coarser one that is there already, or else the
-- right one all the same, and true: ask again.
function pictures.find(x, z, aside, up, view)
    local awaited                                       -- the right picture, while it is on its way
    for _, picture in ipairs(pictures.all) do
        local place = picture.CameraPos
        local mostAside, mostUp = pictures.halfSize(picture)
        local hasAll = math.abs(x - place.x) + aside <= mostAside and math.abs(z - place.z) + up <= mostUp
        if hasAll or picture == pictures.all[#pictures.all] then
            local isReady = not view or view:Fetch(picture.Image)       -- "Fetch" also begins to load it
            local isFinerAwaited = awaited ~= nil
            if isReady then return picture, isFinerAwaited end
            awaited = awaited or picture
        end
    end
    return awaited, true
end

-- A view shows this picture from now on, and knows the camera that has taken it.
function pictures.show(view, picture)
    if pictures.shown[view] == picture then return end
    pictures.shown[view] = picture
    local projection, columns = picture.P, {}
    for i = 0, 12, 4 do                                 -- four columns of four numbers; zeros are left out
        columns[#columns + 1] = Vector4(projection[i] or 0, projection[i + 1] or 0, projection[i + 2] or 0, projection[i + 3] or 0)
    end
    local place, turn = picture.CameraPos, picture.CameraRotation
    view:SetMapCameraInfo(Vector3(place.x, place.y, place.z), Quaternion(turn.x, turn.y, turn.z, turn.w), Matrix4(table.unpack(columns)),
        picture.CamPixelWidth, picture.CamPixelHeight, picture.CameraOrthographicSize, picture.CameraAspect, 0)
    view:SetBg(picture.Image, "")
end

return pictures
