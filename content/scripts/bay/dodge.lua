-- With her back to a wall there is no room for the camera behind her, at whatever height: the camera comes round to another side. In a passage it follows her.
--     local turn, isCut = dodge.swing(delta, eye, isLed, wayAhead)
--                                       in each frame: by how many degrees the camera comes round; isCut: it is there at once, since she can't be seen.
--                                       Eye: "bay.eye". IsLed: the player makes her walk. WayAhead: as for "passage.follow"
--     dodge.comeRound(yaw, evenIfLed)   lets the camera come round to a direction, until the player turns the view.
--                                       EvenIfLed: also while the player makes her walk
local hero, view, height, passage = require "bay.hero", require "bay.view", require "bay.height", require "bay.passage"
local distance = require "bay.distance"
local headOf <const> = view.headOf

-- Other files only read these fields.
local dodge = {
    to = nil,                                           -- the yaw to which the camera comes round; nil while it doesn't
    turned = 0,                                         -- how the player has turned the view since she is here: below 0 to the left, 0 not at all
}
local fastestSwing <const> = 150                        -- degrees a second
local hidesHerWithin <const> = 1.2                      -- metres: from so near she isn't seen
local longestUnseen <const> = 0.15                      -- seconds: when she hasn't been seen for longer, the camera is elsewhere at once
local secondsBeforeWall <const> = 0.4                   -- so long before a wall would push the camera into her, it comes round
local mostTries <const> = 4                             -- from one place: else the camera would swing to and fro where no side helps
local secondsBetweenLooks <const> = 0.1                 -- for such a wall
local houses <const> = UT_Layer.MASK_SCENEOBJECT | UT_Layer.MASK_GROUND         -- and terraces, piers and hills

local isUrgent = false                                  -- the camera comes round even while the player makes her walk
local secondsUnseen = 0                                 -- since she was seen last
local tries = 0                                         -- how often another side was looked for since she is here
local here <const> = { x = 0, z = 0 }
local untilLook = 0

function dodge.comeRound(yaw, evenIfLed)
    dodge.to = yaw
    if evenIfLed then isUrgent = true end
end

-- Whether she hasn't been seen for too long: no height helps, or the camera is right at her.
local function isLost(delta, eye, isLed)
    local isUnseen = eye.shown.away < hidesHerWithin
    if not isUnseen and height.lacksRoom and not isLed then
        local lens = view.lensAt(headOf(hero), eye.yaw, eye.pitch + height.risen, eye.shown.away)
        isUnseen = height.hiddenPart(lens) == "face"
    end
    secondsUnseen = isUnseen and secondsUnseen + delta or 0
    return secondsUnseen > longestUnseen
end

-- Once she has gone on, or the player has turned the view, the tries count from 0 again.
local function countAnew(eye)
    local isTurned = eye.isTurned()
    if not isTurned and distance.isWithin(hero, here, 0.3) then return end
    tries = 0
    here.x, here.z = hero.x, hero.z
    dodge.turned = isTurned and eye.turned or 0
end

-- While the player makes her walk: gives the point where her head is about to be, if there is no room for the camera behind that; else nil.
local function findCutOff(delta, eye, isLed)
    untilLook = isLed and untilLook - delta or 0
    if not isLed or eye.isTurned() or dodge.to or untilLook > 0 then return nil end
    untilLook = secondsBetweenLooks
    local head, way = headOf(hero), view.towards(hero.face, 0)
    local metres = hero.speed * secondsBeforeWall
    local hit = Physics.hit(Ray(head, way), metres + 0.3, houses)
    if hit then metres = math.max(0, hit.distance - 0.3) end    -- she stops before the wall
    local next = head + way * metres
    if height.hasRoom(next, eye.yaw, eye.pitch, eye.away, false) then return nil end
    return next
end

-- The nearest yaw from which there is room. If the player has turned the view, the camera goes on that way, all round if it must.
-- IsHers: the target is her head as it is now, and not where that is about to be.
local function findSide(eye, target, isHers)
    local farthest = dodge.turned == 0 and 160 or 340   -- degrees
    for off = 20, farthest, 20 do
        for side = -1, 1, 2 do                          -- left, then right
            local yaw = eye.yaw + off * side
            local isAgainstHand = side * dodge.turned < 0
            if not isAgainstHand and height.hasRoom(target, yaw, eye.pitch, eye.away, isHers) then return yaw end
        end
    end
    return nil
end

-- Gives the yaw to which the camera has to come round; nil if it needn't, or if no side helps.
local function chooseSide(eye, cutOff, isUnseen)
    local isPlayersChoice = dodge.turned ~= 0 and not isUnseen  -- such a view stays as long as she is seen
    local lacksRoom = height.lacksRoom and not isPlayersChoice
    if not cutOff and not lacksRoom then return nil end
    if tries >= mostTries then return nil end
    tries = tries + 1
    local yaw = findSide(eye, cutOff or headOf(hero), cutOff == nil)
    if not yaw then secondsUnseen = 0 end               -- no side helps: she counts as unseen only after a while again
    return yaw
end

function dodge.swing(delta, eye, isLed, wayAhead)
    local isUnseen = isLost(delta, eye, isLed)
    passage.note()                                      -- where she is
    if isUnseen then passage.stop()
    else
        local turn = passage.follow(delta, eye, wayAhead)
        if turn then
            dodge.to = nil
            return turn
        end
    end

    if not dodge.to then isUrgent = false end
    countAnew(eye)
    local cutOff = findCutOff(delta, eye, isLed)
    if isUnseen or cutOff then isUrgent = true end

    local doesPlayerTurn = eye.isTurned() and not isUnseen
    local doesPlayerWalk = isLed and not isUrgent
    if doesPlayerTurn or doesPlayerWalk then            -- the player needs no help
        dodge.to = nil
        return 0
    end
    dodge.to = dodge.to or chooseSide(eye, cutOff, isUnseen)
    if not dodge.to then return 0 end

    local left = dodge.to - eye.yaw                     -- degrees
    local most = isUnseen and math.huge or fastestSwing * delta         -- degrees in this frame
    if math.abs(left) <= most then dodge.to = nil end   -- there; if that doesn't help, the next frame looks for another side
    return math.max(-most, math.min(most, left)), isUnseen
end

return dodge
