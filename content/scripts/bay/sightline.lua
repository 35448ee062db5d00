-- Who gives way to the camera. Whoever fills the picture, or comes between the camera and those whom the player is to see, fades as she does, and is back
-- when he is out of the way. Those whom the player is to see never give way: she herself, and whoever speaks with her.
--     sightline.keepSeen(hero)                         -- from now on nobody hides her
--     sightline.giveWay(figure, delta, place, lens, true)           -- in each frame, for a figure that stands at this place
-- A lens is the place of the camera.
local distance = require "bay.distance"

local sightline = {}
local headTop <const> = 1.75                            -- metres from the ground, of somebody of size 1
local halfWidthOfBody <const> = 0.3                     -- metres
-- Whoever is too near to the camera fills the picture, and vanishes:
local fillsWithin <const> = 2                           -- metres from the camera
local fillsBefore <const> = 0.5                         -- also farther off, within this part of the way from the camera to her
local longestWayToHer <const> = 5.2                     -- metres of that way that count: when the camera is farther off, no more people vanish
-- But somebody who is hardly nearer to the camera than she stays:
local asNearAsShe <const> = 0.3                         -- metres by which he may be nearer
local alwaysFillsWithin <const> = 1.3                   -- metres from the camera within which he vanishes all the same
-- Whoever hides her vanishes, too:
local besideSight <const> = 0.4                         -- metres to each side of the line of sight within which he hides her
local besideMount <const> = 0.8                         -- metres as well, for somebody who rides: his mount reaches farther
local longestSight <const> = 12                         -- metres from the camera to her: from farther off nobody vanishes
-- Whoever was in the way of the camera is seen again only so much later, and so much farther beside it: else he would flicker.
local secondsUntilBack <const> = 0.2
local metresUntilBack <const> = 0.08
local alphaASecond <const> = 4                          -- how fast he fades and comes back
local coarseStep <const> = 0.4                          -- of alpha in a frame: whoever would fade by more comes or goes at once
local yielding = setmetatable({}, { __mode = "k" })     -- the keys are all figures for which "giveWay" has been called, while anybody has them

-- Whom the player is to see: the places of her own figure, and perhaps of whoever speaks with her. Neither gives way. Her place says "isAway" while another
-- figure plays her part: then nobody can hide her.
-- In a moment, such as a talk, the camera looks from a place that was chosen for it. Then there are also
--     viewpoint    that place: nobody else is seen who is nearer to it than those two, or stands between them
--     beside       the place of somebody who belongs to the second one, and doesn't give way either
--     alone        metres behind the nearer of the two within which nobody else is seen either; nil if others may be
local shown = {}
function sightline.keepSeen(first, second, viewpoint, beside, alone)
    shown = { first, second, viewpoint = viewpoint, beside = beside, alone = alone }
end

-- To be called in each frame. Place: of whoever speaks with her, or nil. He is to be seen, too, when the camera is behind her again and he still speaks.
function sightline.keepSpeakerSeen(place)
    if not shown.viewpoint then shown[2] = place end    -- a moment has chosen already who is to be seen
end

-- Whether somebody stands on the line from one place to another. Margin: metres by which the line is broader than usual, to each side.
function sightline.isBetween(somebody, from, to, margin)
    local wayX, wayZ = to.x - from.x, to.z - from.z
    local x, z = somebody.x - from.x, somebody.z - from.z
    local lengthSquared = wayX * wayX + wayZ * wayZ
    local along = x * wayX + z * wayZ                   -- how far on the way he stands: from 0 at its start to lengthSquared at its end
    local aside = x * wayZ - z * wayX                   -- metres beside the line, times its length
    local halfWidth = (somebody.rides and besideMount or besideSight) + (margin or 0)
    return along > 0 and along < lengthSquared and aside * aside < halfWidth * halfWidth * lengthSquared
end

-- Whether somebody stands right between two who talk, or in the triangle between them and the camera: their words would seem to be his.
local function isAmong(somebody, lens, first, second)
    if sightline.isBetween(somebody, first, second) then return true end
    -- Whoever is in the triangle is on the same side of all its edges.
    local function isLeftOf(from, to) return (to.x - from.x) * (somebody.z - from.z) - (to.z - from.z) * (somebody.x - from.x) > 0 end
    local isLeft = isLeftOf(lens, first)
    return isLeftOf(first, second) == isLeft and isLeftOf(second, lens) == isLeft
end

-- Whether somebody hides one of those whom the player is to see from the camera, and isn't one of them. Margin: as in sightline.isBetween.
function sightline.hidesShown(somebody, lens, margin)
    if somebody == shown[1] or somebody == shown[2] then return false end
    lens = shown.viewpoint or lens
    for _, other in ipairs(shown) do
        local isOnLevel = math.abs(somebody.y - other.y) < 1.5          -- not on another storey
        if isOnLevel and not other.isAway and sightline.isBetween(somebody, lens, other, margin)
            and distance.isWithin(other, lens, longestSight) then return true end
    end
    return false
end

-- Whether somebody stands between the camera and a point that is so many metres over a place: words there would lie on him.
-- HalfWidth: of the words, in metres.
function sightline.covers(somebody, place, lens, metresUp, halfWidth)
    local wayX, wayZ = place.x - lens.x, place.z - lens.z
    local x, z = somebody.x - lens.x, somebody.z - lens.z
    local lengthSquared, along = wayX * wayX + wayZ * wayZ, x * wayX + z * wayZ          -- as in sightline.isBetween
    if along <= 0 or along >= lengthSquared then return false end
    local aside = x * wayZ - z * wayX                   -- as there, too
    if aside ^ 2 > (halfWidth or halfWidthOfBody) ^ 2 * lengthSquared then return false end
    local sightHeight = lens.y + (place.y + metresUp - lens.y) * along / lengthSquared  -- of the line of sight, where he stands
    return sightHeight > somebody.y and sightHeight < somebody.y + headTop * (somebody.size or 1)
end

-- Whether her own figure stands between the camera and such a point, as in sightline.covers. In a moment that doesn't count.
function sightline.isBehindHer(place, lens, metresUp, halfWidth)
    local her = shown[1]
    return her ~= nil and her ~= place and not shown.viewpoint and sightline.covers(her, place, lens, metresUp, halfWidth)
end

-- Within how many metres of the camera somebody can be in its way, squared. Whoever is farther, and not faded, needn't be asked to give way.
function sightline.inWayWithinSquared(lens)
    local mostSquared = fillsWithin * fillsWithin
    for _, other in ipairs(shown) do
        local awaySquared = (other.x - lens.x) ^ 2 + (other.z - lens.z) ^ 2
        local sightSquared = math.min(awaySquared, longestSight * longestSight)
        mostSquared = math.max(mostSquared, sightSquared + besideSight * besideSight)  -- of a place beside the far end of the line of sight
    end
    if not shown.viewpoint then return mostSquared end
    return (math.sqrt(mostSquared) + (shown.alone or 0) + distance.between(shown.viewpoint, lens)) ^ 2
end

-- Whether somebody disturbs a moment that is seen from a viewpoint: he is nearer to it than those who are looked at, or stands among them. Second: nil if
-- only one is looked at. Margin: metres by which he has to be farther off.
function sightline.disturbs(somebody, viewpoint, first, second, margin)
    if math.abs(first.y - somebody.y) >= 1.6 then return false end      -- he is on another storey
    local away = distance.between(first, viewpoint)
    if second then away = math.min(away, distance.between(second, viewpoint)) end
    return distance.isWithin(somebody, viewpoint, away + margin) or (second ~= nil and isAmong(somebody, viewpoint, first, second))
end

-- Metres from the camera within which somebody fills the picture.
local function nearestAllowed(lens)
    local first = shown[1]
    if not first or first.isAway then return fillsWithin end
    local away = distance.between(first, lens)
    local nearest = math.max(fillsWithin, math.min(longestWayToHer, away) * fillsBefore)
    local justBeforeHer = math.max(alwaysFillsWithin, away - asNearAsShe)
    return math.min(nearest, justBeforeHer)
end

-- Whether somebody fills the picture, or stands among those who are looked at in a moment. Margin: metres by which he has to be farther off.
local function isTooClose(place, lens, margin)
    local viewpoint = shown.viewpoint
    local nearest = (viewpoint and fillsWithin or nearestAllowed(lens)) + margin
    local isOnLevel = math.abs(lens.y - 1 - place.y) < 1.6              -- with feet about a metre below the camera
    if isOnLevel and distance.isWithin(place, lens, nearest) then return true end
    return viewpoint ~= nil and sightline.disturbs(place, viewpoint, shown[1], shown[2], margin + (shown.alone or 0))
end

-- A name isn't seen without its figure, or where it would lie on somebody else: on her, or on others in a crowd, which "bay.crowd" notes as "isCovered".
-- Words that are spoken may lie there.
local function updatePlate(figure, place, lens)
    local plate = figure.plate
    if not plate then return end
    local isHidden = not figure:isVisible()
    if not isHidden and plate.speech <= 0 then isHidden = place.isCovered or sightline.isBehindHer(place, lens, figure:faceHeight()) end
    plate:hide(isHidden)
end

-- Notes whether it is in the way of the camera. "isInWay": it fills the picture, or hides somebody whom the player is to see.
-- "secondsFree": since it was in the way last; nil if it wasn't yet.
local function noteInWay(figure, delta, place, lens, fadesForHer)
    local isLookedAt = place == shown[1] or place == shown[2] or place == shown.beside
    if shown.viewpoint and isLookedAt then              -- the camera may pass right by him on its way to the viewpoint
        figure.isInWay = false
        figure.secondsFree = nil
        return
    end
    local wasInWay = figure.secondsFree and figure.secondsFree < secondsUntilBack            -- in the last frame, or shortly before
    local margin = wasInWay and metresUntilBack or 0
    figure.isInWay = isTooClose(place, lens, margin) or (fadesForHer and sightline.hidesShown(place, lens, margin))
    figure.secondsFree = figure.isInWay and 0 or (figure.secondsFree or secondsUntilBack) + delta
end

-- Which alpha it is to have. Nobody stays half seen: he would be a ghost of dots, and still cover whoever is behind him.
local function findAlpha(figure) return figure.secondsFree and figure.secondsFree < secondsUntilBack and 0 or 1 end

-- To be called in each frame in which it may be in the way of the camera. It vanishes when it fills the picture, or hides somebody whom the player is to
-- see. Place: where it stands. FadesForHer: false if it vanishes only when it fills the picture.
function sightline.giveWay(figure, delta, place, lens, fadesForHer)
    yielding[figure] = true
    figure.place, figure.fadesForHer = place, fadesForHer
    noteInWay(figure, delta, place, lens, fadesForHer)
    local wanted = findAlpha(figure)
    if figure.alpha ~= wanted then
        local step = delta * alphaASecond
        if step > coarseStep then step = 1 end
        figure:fade(math.max(figure.alpha - step, math.min(figure.alpha + step, wanted)))
    end
    updatePlate(figure, place, lens)
end

-- To be called when the camera is suddenly elsewhere: all who are in its way there vanish at once, and don't fade before it.
function sightline.allGiveWay(lens)
    for person in pairs(yielding) do
        if person.isReady then sightline.giveWay(person, 1, person.place, lens, person.fadesForHer or shown.viewpoint ~= nil) end
    end
end

return sightline
