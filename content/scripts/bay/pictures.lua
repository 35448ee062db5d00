-- The pictures of the land, seen from above, that both maps show. The builder makes them, with their cameras: content/ui/maps/coast.map.json.
local pictures = {
    all = {},                                           -- the finest first
    shown = {},                                         -- the picture that each map shows, by its view
}

function pictures.read()
    local env = {}
    local make = load(Asset.load("ui/maps/coast", TextAsset).text, "maps", "t", env)
    if make then make() end
    pictures.all = env.MiniMapInfo or {}
    table.sort(pictures.all, function(a, b) return a.CameraOrthographicSize < b.CameraOrthographicSize end)
end

-- Metres from the middle of a picture to its edges: to the side, and up.
function pictures.reachOf(picture)
    return picture.CameraOrthographicSize * picture.CameraAspect, picture.CameraOrthographicSize
end

-- The finest picture that has all round a place, so many metres to the side and up; else the coarsest. With a view it is the finest of them that has been
-- loaded, if any has, and the second value says whether a finer one is still awaited.
function pictures.find(x, z, aside, up, view)
    local wanted
    for _, picture in ipairs(pictures.all) do
        local wide, high = pictures.reachOf(picture)
        local isInside = math.abs(x - picture.CameraPos.x) + aside <= wide and math.abs(z - picture.CameraPos.z) + up <= high
        if isInside or picture == pictures.all[#pictures.all] then
            if not view or view:Fetch(picture.Image) then return picture, wanted ~= nil end
            wanted = wanted or picture
        end
    end
    return wanted, true
end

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
