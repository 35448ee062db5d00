-- A thousand shells from the beach, none like another. Each is drawn from its number alone.
--     local picture = shells.draw(17, 64)
local shells = { count = 1000 }

local colours <const> = {
    { 244, 227, 200 }, { 200, 86, 60 }, { 255, 180, 90 }, { 169, 167, 196 }, { 63, 167, 163 }, { 226, 140, 140 },
    { 157, 179, 90 }, { 126, 155, 209 }, { 138, 90, 60 }, { 250, 244, 236 }, { 190, 130, 190 }, { 92, 127, 91 },
}
local dark <const> = { 70, 52, 66 }
local floor <const>, sin <const>, cos <const> = math.floor, math.sin, math.cos
local min <const>, max <const>, abs <const>, char <const> = math.min, math.max, math.abs, string.char
local grounds = {}                                      -- for each size: angle and distance of all pixels, from the hinge and from the middle

local function ground(size)
    if grounds[size] then return grounds[size] end
    local all = { {}, {} }
    for kind, low in ipairs { -0.78, 0 } do
        local angles, aways = {}, {}
        for i = 0, size * size - 1 do
            local x, y = ((i % size) + 0.5) / size * 2 - 1, (i // size + 0.5) / size * 2 - 1 - low
            angles[i + 1], aways[i + 1] = math.atan(x, y), math.sqrt(x * x + y * y)
        end
        all[kind] = { angles, aways }
    end
    grounds[size] = all
    return all
end

-- How far its edge lies in a direction, and how light it is and how much of the second colour it has at a place.
local function fan(a, b, c)
    local ribs, bands, curve = 14 + a * 3, 7 + b * 3, 0.1 + c * 0.05
    return 1, function(t)
        if abs(t) > 1.12 then return 0 end
        return (1.62 - t * t * (0.28 + curve)) * min(1, (1.12 - abs(t)) * 9) ^ 0.25 + 0.03 * cos(t * ribs)
    end, function(t, r) return 0.86 + 0.14 * cos(t * ribs), 0.5 + 0.5 * sin(r * bands + c) end
end

local function snail(a, b, c)
    local turns, bands = 1.5 + a * 0.25, 3 + b
    return 2, function(t) return 0.68 + 0.26 * (t + math.pi) / (2 * math.pi) end, function(t, r)
        local coil = (turns * math.log(r + 0.02) - t / (2 * math.pi)) % 1
        return 0.62 + 0.42 * min(1, 4 * coil * (1.25 - coil)), 0.5 + 0.5 * sin(t * bands + coil * (2 + c))
    end
end

local function urchin(a, b, c)
    local petals, bands = 4 + a, 6 + b * 2
    return 2, function(t) return 0.86 + 0.05 * cos(t * petals) end, function(t, r)
        local petal = abs(cos(t * petals / 2)) * 0.62
        return 1.02 - 0.3 * r * r - (abs(r - petal) < 0.05 and 0.25 or 0), r < petal and 1 or 0.25 + 0.25 * sin(r * bands + c)
    end
end

local kinds <const> = { fan, snail, urchin }

-- A new picture, so many pixels wide and high.
function shells.draw(number, size)
    local n = number - 1
    local first = colours[n % #colours + 1]
    local second = colours[(n + 1 + n // #colours % (#colours - 1)) % #colours + 1]
    n = n // 4
    local from, edge, look = kinds[number % 3 + 1](n % 5, n // 5 % 5, n // 25 % 5)
    local angles, aways = table.unpack(ground(size)[from])
    local bytes, sharp = {}, size / 2
    for i = 1, size * size do
        local t, r = angles[i], aways[i]
        local inside = (edge(t) - r) * sharp + 0.5
        if inside <= 0 then
            bytes[i] = "\0\0\0\0"
        else
            local light, mix = look(t, r)
            local rim = min(1, max(0, (inside - 1) / sharp * 12))
            local own = rim * light
            bytes[i] = char(
                floor(min(255, max(0, (first[1] + (second[1] - first[1]) * mix) * own + dark[1] * (1 - rim)))),
                floor(min(255, max(0, (first[2] + (second[2] - first[2]) * mix) * own + dark[2] * (1 - rim)))),
                floor(min(255, max(0, (first[3] + (second[3] - first[3]) * mix) * own + dark[3] * (1 - rim)))),
                inside >= 1 and 255 or floor(inside * 255))
        end
    end
    local picture = Texture2D(size, size)
    picture.name = "shell " .. number
    picture:setBytes(table.concat(bytes))
    picture:upload()
    return picture
end

-- ---- on images: all out of one texture, each drawn when it is first seen ----

local sheet <const>, side <const>, together <const> = "Shells of the beach", 64, 3
local atlas
local waiting = {}                                      -- images, and the numbers that they are to show

local function put(image, number)
    DynamicAtlasManager.Instance:SetTextureAtlas(image, sheet, "shell " .. number)
    image.colour = "#FFFFFF"
end

function shells.show(image, number)
    if not atlas then
        atlas = Texture2DKeyAtlas(sheet, BOX_PACKER_TYPE.GreedyRow, TextureFormat.rgba8, 100)
        atlas:Pack {}
    end
    waiting[image] = nil
    if atlas:GetIndex("shell " .. number) >= 0 then return put(image, number) end
    waiting[image], image.colour = number, "#FFFFFF00"
end

-- The image shows something else from now on.
function shells.hide(image)
    waiting[image] = nil
    DynamicAtlasManager.Instance:RemoveImageBindHandle(image)
end

-- Draws a few of those that somebody waits for.
function shells.update()
    local drawn = 0
    for image, number in pairs(waiting) do
        if drawn == together then return end
        if atlas:GetIndex("shell " .. number) < 0 then
            local picture = shells.draw(number, side)
            atlas:Add(picture.name, picture)
            picture:destroy()
            drawn = drawn + 1
        end
        waiting[image] = nil
        put(image, number)
    end
end

return shells
