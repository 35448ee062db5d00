-- A thousand shells from the beach, none like another. Each is drawn from its number alone.
--     local picture = shells.draw(17, 64)
local shells = { count = 1000 }

local colours <const> = {
    { 244, 227, 200 }, { 200, 86, 60 }, { 255, 180, 90 }, { 169, 167, 196 }, { 63, 167, 163 }, { 226, 140, 140 },
    { 157, 179, 90 }, { 126, 155, 209 }, { 138, 90, 60 }, { 250, 244, 236 }, { 190, 130, 190 }, { 92, 127, 91 },
}
local rimColour <const> = { 70, 52, 66 }
-- Short names for what is called for each pixel.
local floor <const>, sin <const>, cos <const> = math.floor, math.sin, math.cos
local min <const>, max <const>, abs <const>, char <const> = math.min, math.max, math.abs, string.char

-- ---- directions and distances of pixels ----

local fromHinge <const> = 1
local fromMiddle <const> = 2
local heights <const> = { [fromHinge] = -0.78, [fromMiddle] = 0 }   -- of these two points in the picture, which goes from -1 to 1 each way
local measured = {}                                     -- what "measure" has worked out, by the size of the picture

-- Direction (in radians, 0 is up) and distance of all pixels, as seen from each of the two points.
local function measure(size)
    if measured[size] then return measured[size] end
    local all = {}
    for point, height in ipairs(heights) do
        local angles, distances = {}, {}
        for i = 0, size * size - 1 do
            local x, y = ((i % size) + 0.5) / size * 2 - 1, (i // size + 0.5) / size * 2 - 1 - height
            angles[i + 1], distances[i + 1] = math.atan(x, y), math.sqrt(x * x + y * y)
        end
        all[point] = { angles = angles, distances = distances }
    end
    measured[size] = all
    return all
end

-- ---- kinds of shells ----

-- Each is made from three numbers between 0 and 4, and has
--     point              from which its pixels are measured
--     edge(angle)        how far its edge lies in a direction
--     look(angle, away)  how light it is at a place, and how much of the second colour it has there, both up to about 1

-- Ribs spread out from the hinge, and bands lie across them.
local function fan(a, b, c)
    local ribs, bands, curve = 14 + a * 3, 7 + b * 3, 0.1 + c * 0.05
    local widest <const> = 1.12                         -- radians to each side
    local function edge(angle)
        if abs(angle) > widest then return 0 end
        local arch = 1.62 - angle * angle * (0.28 + curve)              -- the farther aside, the nearer to the hinge
        local roundCorner = min(1, (widest - abs(angle)) * 9) ^ 0.25    -- 0 at the very sides, 1 soon beside them
        return arch * roundCorner + 0.03 * cos(angle * ribs)            -- wavy, as the ribs end there
    end
    local function look(angle, away)
        local light = 0.86 + 0.14 * cos(angle * ribs)
        local mix = 0.5 + 0.5 * sin(away * bands + c)
        return light, mix
    end
    return { point = fromHinge, edge = edge, look = look }
end

-- One coil lies round the other, closer and closer to the middle.
local function snail(a, b, c)
    local turns, bands = 1.5 + a * 0.25, 3 + b
    local function edge(angle) return 0.68 + 0.26 * (angle + math.pi) / (2 * math.pi) end       -- farther and farther out, once round
    local function look(angle, away)
        local across = (turns * math.log(away + 0.02) - angle / (2 * math.pi)) % 1              -- from 0 to 1 over the breadth of a coil
        local light = 0.62 + 0.42 * min(1, 4 * across * (1.25 - across))                        -- dark where two coils meet
        local mix = 0.5 + 0.5 * sin(angle * bands + across * (2 + c))
        return light, mix
    end
    return { point = fromMiddle, edge = edge, look = look }
end

-- Round, with a flower in the middle.
local function urchin(a, b, c)
    local petals, bands = 4 + a, 6 + b * 2
    local function edge(angle) return 0.86 + 0.05 * cos(angle * petals) end
    local function look(angle, away)
        local endOfPetal = abs(cos(angle * petals / 2)) * 0.62
        local light = 1.02 - 0.3 * away * away
        if abs(away - endOfPetal) < 0.05 then light = light - 0.25 end  -- a dark line round the flower
        local mix = away < endOfPetal and 1 or 0.25 + 0.25 * sin(away * bands + c)
        return light, mix
    end
    return { point = fromMiddle, edge = edge, look = look }
end

local kinds <const> = { fan, snail, urchin }

-- The two colours of a shell. As the numbers go on, each colour meets each other one.
local function coloursOf(number)
    local n, count = number - 1, #colours
    local between = 1 + n // count % (count - 1)        -- colours from the first to the second: never all, which would lead back to the first
    return colours[n % count + 1], colours[(n + between) % count + 1]
end

-- The next shell is of another kind; four in a row are made from the same three numbers.
local function kindOf(number)
    local n = (number - 1) // 4
    local make = kinds[number % #kinds + 1]
    return make(n % 5, n // 5 % 5, n // 25 % 5)
end

-- A new picture, so many pixels wide and high.
function shells.draw(number, size)
    local first, second = coloursOf(number)
    local shell = kindOf(number)
    local edge, look, pixels = shell.edge, shell.look, measure(size)[shell.point]
    local angles, distances = pixels.angles, pixels.distances
    local bytes = {}
    local pixelsInOne = size / 2                        -- in a distance of 1
    for i = 1, size * size do
        local angle, away = angles[i], distances[i]
        local inside = (edge(angle) - away) * pixelsInOne + 0.5         -- pixels from the edge, below 0 outside of the shell
        if inside <= 0 then
            bytes[i] = "\0\0\0\0"
        else
            local light, mix = look(angle, away)
            local fromRim = min(1, max(0, (inside - 1) / pixelsInOne * 12))     -- 0 at the edge, which has the colour of the rim, and 1 farther in
            local own, dark = fromRim * light, 1 - fromRim                      -- how much it has of its own colours, and of that of the rim
            -- Red, green, blue, and how much of all that covers what lies below: at the very edge a pixel does only in part.
            bytes[i] = char(
                floor(min(255, max(0, (first[1] + (second[1] - first[1]) * mix) * own + rimColour[1] * dark))),
                floor(min(255, max(0, (first[2] + (second[2] - first[2]) * mix) * own + rimColour[2] * dark))),
                floor(min(255, max(0, (first[3] + (second[3] - first[3]) * mix) * own + rimColour[3] * dark))),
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

local sheet <const> = "Shells of the beach"             -- the name of the texture
local pictureSize <const> = 64                          -- pixels
local mostInFrame <const> = 3                           -- drawn in one frame
local atlas
local waiting = {}                                      -- images, and the numbers that they are to show

local function put(image, number)
    DynamicAtlasManager.Instance:SetTextureAtlas(image, sheet, "shell " .. number)
    image.colour = "#FFFFFF"
end

-- The image shows a shell, as soon as the shell is drawn.
function shells.show(image, number)
    if not atlas then
        atlas = Texture2DKeyAtlas(sheet, BOX_PACKER_TYPE.GreedyRow, TextureFormat.rgba8, 100)
        atlas:Pack {}
    end
    waiting[image] = nil
    if atlas:GetIndex("shell " .. number) >= 0 then return put(image, number) end
    waiting[image], image.colour = number, "#FFFFFF00"
end

-- The image shows no shell any more.
function shells.hide(image)
    waiting[image] = nil
    DynamicAtlasManager.Instance:RemoveImageBindHandle(image)
end

-- Draws a few of the shells that images wait for.
function shells.update()
    local drawn = 0
    for image, number in pairs(waiting) do
        if drawn == mostInFrame then return end
        if atlas:GetIndex("shell " .. number) < 0 then
            local picture = shells.draw(number, pictureSize)
            atlas:Add(picture.name, picture)
            picture:destroy()
            drawn = drawn + 1
        end
        waiting[image] = nil
        put(image, number)
    end
end

return shells
