-- A wall that runs along the view would cover half of the picture: the camera steps away from the wall, and looks more to what is open.
--     yaw, aside = walls.shun(delta, target, yaw, pitch, away, aside)
--                                       in each frame: changes the direction of the camera, and how many metres to the right of her it is.
--                                       Target: the point at which the camera looks. Walls count only while "aside" is 0: it is another number while the
--                                       player looks past her shoulder, and nil while one of "bay.moments" leads the camera
-- These tell what would be if the camera looked another way:
--     walls.nearness(target, yaw, away)
--                                       how near walls stand beside the way to the camera: from -1, close on the left, to 1, close on the right
--     local lens, yaw, pitch, away = walls.foresee(eye, yaw, pitch, away, nearness, aside)
--                                       for a view of her that is wanted: where the camera would really be, and how it would look; nil if there is no room.
--                                       Nearness: of the walls there. Aside: metres to the right of her where it would be. Eye: "bay.eye"
local hero, view, height = require "bay.hero", require "bay.view", require "bay.height"
local roomBehind <const> = view.roomBehind

local walls = {
    givenWay = 0,                                       -- follows "walls.nearness" slowly: so much the camera gives way by now. Other files only read it
    farthestAside = 2.2,                                -- metres that the camera steps aside from a wall …
}
local mostOfRoom <const> = 0.3                          -- … and no more than this part of the way to her, or she would be at the edge of the picture
local mostTurned <const> = 8                            -- degrees that the camera looks away from a wall
local countsWithin <const> = 2.4                        -- metres from the way to the camera to a wall
local houses <const> = UT_Layer.MASK_SCENEOBJECT | UT_Layer.MASK_GROUND         -- and terraces, piers and hills
local secondsBetweenLooks <const> = 0.1

function walls.nearness(target, yaw, away)
    local ahead, right = view.towards(yaw, 0), view.right(yaw)
    local sum = 0
    for metres = 0, away, away / 2 do                   -- from the target, from the middle of the way and from its end
        local place = target - ahead * metres
        for side = -1, 1, 2 do
            local hit = Physics.hit(Ray(place, right * side), countsWithin, houses)
            if hit then sum = sum + side * (1 - hit.distance / countsWithin) end
        end
    end
    return math.max(-1, math.min(1, sum / 2))           -- two of these three places close to a wall are as bad as all
end

function walls.foresee(eye, yaw, pitch, away, nearness, aside)
    local target = view.headOf(hero) + view.right(yaw) * aside
    yaw = yaw - nearness * mostTurned
    local rise, hasRoom = height.find(target, yaw, pitch, away, true)   -- true: she has to be in sight
    if not hasRoom then return nil end
    away = height.room(target, yaw, pitch, rise, away)
    pitch = pitch + rise
    local lens = view.lensAt(target, yaw, pitch, away)
    local pastWindows = view.turnPast(view.halfPicture, eye.seenAt)         -- degrees: no open panel covers her
    return lens, yaw + pastWindows, pitch, away
end

-- ---- each frame ----

local nearness = 0                                      -- as "walls.nearness" gave it last
local mostAside = walls.farthestAside                   -- metres that the walls behind her leave room for, at the last look
local asideNow = 0                                      -- metres to the right of her to which the camera would go
local isNarrow = false                                  -- behind that place there is less room: the camera stays behind her
local untilLook = 0

-- Whether there is less room behind a point so many metres to the right.
local function isNarrower(target, yaw, pitch, away, metres)
    local toSide = view.right(yaw) * metres
    if Physics.hit(Ray(target, toSide), math.abs(metres) + 0.3, houses) then return true end
    return roomBehind(target + toSide, yaw, pitch, away) < roomBehind(target, yaw, pitch, away) - 0.5
end

function walls.shun(delta, target, yaw, pitch, away, aside)
    untilLook = untilLook - delta
    if untilLook <= 0 then
        untilLook = secondsBetweenLooks
        nearness = walls.nearness(target, yaw, away)
        mostAside = math.min(walls.farthestAside, roomBehind(target, yaw, pitch, away) * mostOfRoom)
        isNarrow = asideNow ~= 0 and isNarrower(target, yaw, pitch, away, asideNow)
    end
    local isMoment = aside == nil
    local wanted = aside == 0 and nearness or 0
    local speed = isMoment and 8 or 2.5                 -- a moment soon has its own view
    walls.givenWay = walls.givenWay + (wanted - walls.givenWay) * math.min(1, delta * speed)
    if math.abs(wanted - walls.givenWay) < 0.001 then walls.givenWay = wanted end
    asideNow = isMoment and 0 or aside - walls.givenWay * mostAside
    return yaw - walls.givenWay * mostTurned, isNarrow and 0 or asideNow
end

return walls
