-- How the camera looks at her among people.
--     local pitch, away = company.closeUp(delta, eye)
--                                       in each frame: in a crowd the camera comes nearer to her, and looks down a little unless the player looks up
--     eye.yaw = company.freeSide(eye, arrives, partner)
--                                       the yaw from which nobody is taken for her, nor hidden by her: the nearest one to that of the player.
--                                       Arrives: she has just got out somewhere. Partner: the place of whoever has just talked with her, or nil
-- Eye: "bay.eye". A lens is the place of the camera.
local hero, view, sightline, fades = require "bay.hero", require "bay.view", require "bay.sightline", require "bay.fades"
local height, walls = require "bay.height", require "bay.walls"
local bearing, distance = require "bay.bearing", require "bay.distance"
local headOf <const> = view.headOf
local lensAt <const> = view.lensAt

local company = {}
local pitchInCrowd <const> = 10                         -- degrees
local awayInCrowd <const> = 3.6                         -- metres
local crowded = 0                                       -- how much of a crowd is round her, from 0 to 1

function company.closeUp(delta, eye)
    local wanted = math.min(1, #hero.crowd / 3)
    crowded = crowded + (wanted - crowded) * math.min(1, delta * 1.5)
    if math.abs(wanted - crowded) < 0.01 then crowded = wanted end
    local looksDown = math.max(0, math.min(1, (eye.pitch + 4) / 6))     -- from 0, when the player looks up by 4 degrees, to 1, when down by 2
    local lower = math.max(0, pitchInCrowd - eye.pitch) * crowded * looksDown
    local nearer = math.max(0, eye.away - awayInCrowd) * crowded
    return eye.pitch + lower, eye.away - nearer
end

-- ---- who hides whom ----

local companyWithin <const> = 5                         -- metres from her to whoever belongs to her
local halfWidthOfBack <const> = 0.6                     -- metres: farther beside the middle of her back somebody is seen

-- Whether her back hides somebody to whom she has come.
local function isBehindHer(other, lens)
    if not distance.isWithin(other, hero, companyWithin) or math.abs(other.y - hero.y) > 1.5 then return false end
    local toHerX, toHerZ = hero.x - lens.x, hero.z - lens.z
    local toHimX, toHimZ = other.x - lens.x, other.z - lens.z
    local isBeyond = toHerX * toHimX + toHerZ * toHimZ > toHerX ^ 2 + toHerZ ^ 2
    if not isBeyond then return false end
    local aside = (toHerX * toHimZ - toHerZ * toHimX) / distance.between(lens, other)   -- metres from her to the line on which he is seen
    return math.abs(aside) < halfWidthOfBack
end

-- Whether somebody is clearly nearer to a lens than she is: there he would fill the picture, or fade.
local function isNearer(other, lens) return distance.between(other, lens) ^ 2 < 0.7 * distance.between(hero, lens) ^ 2 end

-- From where the camera would look at her with another yaw: right behind her, and beside that if the player looks past her shoulder.
local function lensesBehindHer(eye, yaw)
    local lens = lensAt(headOf(hero), yaw, eye.pitch, eye.away)
    return lens, lens + view.right(yaw) * eye.aside
end

-- Whether somebody before her would be taken for her; or, where she has just got out, whether she would hide somebody behind her.
local function isAnybodyTakenForHer(eye, yaw, arrives)
    local lens, pastShoulder = lensesBehindHer(eye, yaw)
    for _, other in ipairs(hero.others) do
        if sightline.hidesShown(other, lens) then return true end
        if arrives and isBehindHer(other, pastShoulder) then return true end
    end
    return false
end

-- ---- after a talk ----

-- How much each of these counts against a direction.
local counts <const> = {
    her = 4, him = 2,                                   -- one of them is hidden by a thing
    behind = 2,                                         -- one of them is behind the other, or he is nearer than she is
    other = 1,                                          -- somebody else hides one of them, and would have to vanish
    outside = 1,                                        -- he isn't in the picture
    filled = 3,                                         -- all of the picture is filled
    metre = 0.5,                                        -- each metre that the camera is too near
    turn = 1,                                           -- half a turn
}
local edgeOfPicture <const> = 32                        -- degrees from its middle

local function isOneBehindOther(eye, yaw, partner)
    local lens, pastShoulder = lensesBehindHer(eye, yaw)
    return sightline.hidesShown(partner, lens) or isBehindHer(partner, pastShoulder) or isNearer(partner, lens)
end

-- The sum of "counts" for a view that has come round by so many degrees.
local function faults(eye, turn, partner)
    local nearness = walls.nearness(headOf(hero), eye.yaw + turn, eye.away)      -- from -1, a wall close on the left, to 1, one on the right
    local aside = eye.aside - nearness * walls.farthestAside            -- the camera steps away from it
    local lens, yaw, pitch, away = walls.foresee(eye, eye.yaw + turn, eye.pitch, eye.away, nearness, aside)
    if not lens then return math.huge end               -- there is no room for the camera
    local sum = math.abs(turn) / 180 * counts.turn
    if fades.isCovered(lens, hero) then sum = sum + counts.her end
    if fades.isCovered(lens, partner) then sum = sum + counts.him end
    if isOneBehindOther(eye, eye.yaw + turn, partner) then sum = sum + counts.behind end
    for _, other in ipairs(hero.others) do
        local isOnLevel = math.abs(other.y - hero.y) < 1.6          -- metres; else he is on another storey
        local isBefore = sightline.isBetween(other, lens, hero) or sightline.isBetween(other, lens, partner)
        if other ~= partner and isOnLevel and isBefore then sum = sum + counts.other end
    end
    local offMiddle = bearing(yaw, math.deg(math.atan(partner.x - lens.x, partner.z - lens.z)))         -- where he is seen, in degrees
    if math.abs(offMiddle) > edgeOfPicture then sum = sum + counts.outside end
    local filled = view.filled(lens, yaw, pitch, away * view.keptFree)
    local tooNear = math.max(0, math.min(eye.away, awayInCrowd) - away)         -- metres nearer than in a crowd, from where she is still seen well
    return sum + math.max(0, filled - view.hardlyFilled) * counts.filled + tooNear * counts.metre
end

-- Both are still seen, from as near to the player's direction as can be, and rather from that side from which both were seen in the talk.
local function sideAfterTalk(eye, partner)
    local best, least = 0, math.huge                    -- degrees to turn, and their faults
    local sideOfTalk = bearing(eye.yaw, eye.shown.yaw) > 0 and 1 or -1  -- where the camera is now: 1 is to the right
    for off = 0, 180, 20 do
        if least <= off / 180 * counts.turn then break end      -- nothing farther round is better
        for _, side in ipairs { sideOfTalk, -sideOfTalk } do
            local sum = faults(eye, off * side, partner)
            if sum < least then best, least = off * side, sum end
        end
    end
    return eye.yaw + best
end

function company.freeSide(eye, arrives, partner)
    if partner then return sideAfterTalk(eye, partner) end
    if not isAnybodyTakenForHer(eye, eye.yaw, arrives) then return eye.yaw end
    local head = headOf(hero)
    for off = 20, 180, 20 do
        for side = -1, 1, 2 do
            local yaw = eye.yaw + off * side
            local isFree = not isAnybodyTakenForHer(eye, yaw, arrives) and view.roomBehind(head, yaw, eye.pitch, eye.away) > view.enoughRoom
            if isFree and not height.hiddenPart(lensAt(head, yaw, eye.pitch, view.enoughRoom)) then return yaw end
        end
    end
    return eye.yaw
end

return company
