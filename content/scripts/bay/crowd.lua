-- People by the hundred who only stand, wave or walk about: far away they are pictures, and whoever comes near gets a body in the same
-- clothes. The player isn't to notice when a picture becomes a body.
--     local feast = crowd.open(meet)                   meet(person) is called for each who gets a body; what it returns is closed when he loses it
--     feast:add(12, 1.2, 40, 180, "wave")              somebody new: x, y, z, where he looks in degrees, and what he does
--     feast:invite(12, 1.2, 40, 180, "wave", look)     somebody whom the player knows, in his own clothes: he never is a mere picture
--     feast:call(true)                                 all whom she knows have bodies from now on, wherever the camera is; false takes them away
--     feast:isWhole()                                  whether all whom she knows can be seen, and nobody else is still missing before the camera
--     feast:update(eye.x, eye.z, delta)                in each frame: gives bodies to those who are near this place, and seen from there
--     feast:letPass(hero, delta)                       in each frame: those with bodies step aside for her, and don't hide her; she keeps off them
--     feast:close()
-- "add" and "invite" return the person. He has
--     x, y, z, turn    where he stands, and looks in degrees
--     act, pace        what he does, and how fast; 1 is usual
--     look             his clothes as "bay.looks" has them, if the player knows him; all others have "sheets", the pictures of their clothes
--     figure           his body, while he has one
--     face             where his body looks, in degrees
--     asideX, asideZ   metres that his body has stepped aside
--     picture          his picture, until his body can be seen; "isAway" says that it is hidden
--     met              what "meet" has returned for him
--     who, which       set by "bay.feast" for those who have a name
--     isFirm           set by "bay.feast" for those who stand on a wall, and have no room to step aside
--     way              set by "bay.feast" for those who walk about: 1 towards higher x, -1 towards lower x
local figure, sightline, bearing, distance = require "bay.figure", require "bay.sightline", require "bay.bearing", require "bay.distance"

local crowd = {}
crowd.__index = crowd

-- What pictures there are, by the names of their files in "crowd": skin with legs, tops, and heads.
local skinsWithLegs <const> = {
    "human_fair trousers_brown", "human_fair skirt_blue", "human_rosy trousers_cream", "human_rosy skirt_rust", "human_tan trousers_slate",
    "human_tan skirt_green", "human_brown trousers_sand", "human_brown skirt_sand", "human_dark trousers_cream", "human_dark skirt_blue",
}
local tops <const> = {
    "shirt_teal", "shirt_rust", "shirt_navy", "shirt_mustard", "shirt_plum", "shirt_cream", "vest_green", "vest_teal", "vest_plum",
    "sailor-jacket_navy", "sailor-jacket_teal", "coat_rust", "coat_plum", "coat_slate",
}
local coats <const> = 3                                 -- how many coats stand at the end of "tops": they are too long over a skirt
local heads <const> = {                                 -- by the skin that they go with; the last of each list is too old for a child
    fair = { "head_fair hair-fringe_brown", "head_fair hair-long_red", "head_fair hair-knot_black" },
    rosy = { "head_rosy hair-tail_blond", "head_rosy hair-short_brown cap_navy", "head_rosy hair-long_brown" },
    tan = { "head_tan hair-short_black straw-hat_red", "head_tan hair-knot_red", "head_tan hair-fringe_grey" },
    brown = { "head_brown hair-long_black", "head_brown hair-short_black straw-hat_blue", "head_brown hair-fringe_black" },
    dark = { "head_dark hair-knot_black", "head_dark hair-short_black scarf_yellow" },
}
-- The numbers that the parts of a picture have for the engine.
local bodyPart <const> = 0
local headPart <const> = 1
local topPart <const> = 5
-- Each picture has 24 frames, eight for each act. First: the number of the first one; rate: frames a second; state: the animation of a body that does it.
local framesOfPicture <const> = 24
local framesOfAct <const> = 8
local acts <const> = {
    idle = { first = 0, rate = 2, state = "Idle" },
    walk = { first = 8, rate = 8, state = "Walking" },
    wave = { first = 16, rate = 8.9, state = "Wave" },
}

local bodiesWithin <const> = 24                         -- metres
local mostBodies <const> = 130                          -- enough for all those in the picture who would be seen to be flat
local looksPerSecond <const> = 24000                    -- how many people are looked at, to find out who is near
local bodiesPerSecond <const> = 120                     -- how many of those who are near get a body
local bodiesPerFrame <const> = 10                       -- and how many of them at most at once
local partPerFrame <const> = 1                          -- of what waits in the pool, that it hands out in a frame while people get bodies: all
-- Whoever is nearest gets a body first. In metres:
local nearerWithBody <const> = 1.5                      -- by which somebody counts as nearer if he has one already
local fartherUnseen <const> = 6                         -- by which somebody counts as farther away if he is outside of the picture
local besidePicture <const> = 1                         -- beside the edge of the picture: whoever is farther out counts as outside of it
local noPictureWithin <const> = 4.5                     -- metres from the camera: whoever is nearer and still waits for his body isn't seen
local namedWithin <const> = 10                          -- metres from her within which somebody's name is seen
local leap <const> = 2                                  -- metres: a camera that has moved farther in a frame is at another place
local roundsAfterLeap <const> = 2                       -- how often everybody is looked at until it is known who is near there
-- While all are far away, nobody is looked at for a while:
local secondsOfRest <const> = 2
local metresOfReserve <const> = 5                       -- by which people may come nearer meanwhile
local leastRestRadius <const> = 5                       -- metres that the camera can move at least without ending the rest: else none begins
-- How they step aside for her:
local roomToPass <const> = 0.8                          -- metres that she needs between her and somebody else
local touch <const> = 0.44                              -- metres between two who touch
local secondsAhead <const> = 0.5                        -- they make room where she will be by then
local stepSpeed <const> = 2.6                           -- metres a second
local noticesWithin <const> = 4                         -- metres from her: nobody who is farther away steps aside
-- Metres from her up to which people in a crowd step aside: the farther away, the less, so that nobody steps into others.
local yieldsWithin <const> = 2.5
local tightWithin <const> = 1.2                         -- metres from her: she keeps off whoever is nearer, and is slower if he is before her
local strollSpeed <const> = 1.2                         -- metres a second, of those who walk about

local function sheet(name) return Asset.load("crowd/" .. name, Texture2D) end

function crowd.open(meet)
    local host = SceneObject("Crowd"):add(TestUpdate)
    host.m_kConfig = Asset.load("people/crowd", GpuRenderConfig)
    return setmetatable({
        meet = meet,
        host = host,                                    -- pictures are seen for as long as it is there
        people = {},                                    -- all but those whom the player knows
        known = {},                                     -- those whom she knows
        embodied = {},                                  -- who has a body: the keys
        eyeX = 0, eyeZ = 0,                             -- where the camera is
        -- A round is a look at all "people", a part of them in each frame:
        lookedAt = 0,                                   -- how many of them this round has looked at
        near = {},                                      -- who of these is near
        nearestSquared = math.huge,                     -- metres to the nearest of these, squared
        rounds = 0,                                     -- how many have ended since the camera came to this place
        -- The next round begins at this time, or as soon as the camera leaves a circle:
        restsUntil = 0,
        restX = 0, restZ = 0, restRadiusSquared = 0,
        -- What the last round has found:
        due = {},                                       -- who is to have a body, and has none yet
        pictured = {},                                  -- who is to have a body, and still has a picture
        quarter = 0,                                    -- which quarter of those whom she knows "crowd:cover" looked at last, from 1 to 4
        passer = nil,                                   -- for whom they step aside: "crowd:letPass" sets it
    }, crowd)
end

local function paint(person)
    local act, picture = acts[person.act], RD_Utils.GetCharacterCopyRender()
    for part, name in pairs(person.sheets) do
        local data = picture:AddRender()
        data:SetTextureData(part, name, sheet(name), sheet(name .. " frames"))
        data:SetArrayData1(act.rate * person.pace, 0, -1)               -- with -1 he is seen from the side that he turns to the camera
        data:SetArrayData2(act.first, framesOfAct, framesOfPicture, 0)
        data:SetArrayData3(person.colour)
        data:SetArrayData4(1, 1, 0)                     -- as broad and high as it is drawn, without an outline
    end
    picture:Place(person.x, person.y, person.z, person.turn, person.size)
    person.picture, person.isAway = picture, false
end

-- Random: in place of math.random, for somebody who looks the same each time.
function crowd:add(x, y, z, turn, act, random)
    random = random or math.random
    local skinWithLegs = skinsWithLegs[random(#skinsWithLegs)]
    local skin, hasSkirt = skinWithLegs:match "human_(%a+)", skinWithLegs:find "skirt"
    local isChild = random(7) == 1
    local shade = 0.9 + 0.1 * random()
    local head = heads[skin][random(#heads[skin] - (isChild and 1 or 0))]
    local person = {
        x = x, y = y, z = z, turn = turn, act = act,
        size = isChild and 0.6 + 0.15 * random() or 0.9 + 0.17 * random(),
        pace = 0.9 + 0.2 * random(),
        colour = Colour(shade, shade, shade, 1),
        sheets = { [bodyPart] = skinWithLegs, [topPart] = tops[random(#tops - (hasSkirt and coats or 0))], [headPart] = head },
    }
    self.people[#self.people + 1] = person
    self.restsUntil = 0
    paint(person)
    return person
end

function crowd:invite(x, y, z, turn, act, look)
    local person = { x = x, y = y, z = z, turn = turn, act = act, pace = 1, look = look }
    self.known[#self.known + 1] = person
    return person
end

-- The clothes in his pictures, as "bay.looks" has them.
local function lookFromSheets(person)
    local skinWithLegs, head = person.sheets[bodyPart], person.sheets[headPart]
    return {
        skin = skinWithLegs:match "human_(%a+)", legs = skinWithLegs:match " (%S+)", top = person.sheets[topPart],
        head = head:match "head_%a+", hair = head:match "hair%S+", size = person.size,
        hat = head:match "cap%S+" or head:match "straw%S+" or head:match "scarf%S+",
    }
end

local function unpaint(person)
    if person.picture then RD_Utils.ReleaseCharacterCopyRender(person.picture) end
    person.picture = nil
end

-- The animation of his body. Those whom she knows may do something that no picture shows: then "act" is an animation by itself.
local function stateOf(person) return acts[person.act] and acts[person.act].state or person.act end

-- The picture stays until the body is whole.
function crowd:embody(person)
    self.embodied[person] = true
    person.figure = figure.make(person.look or lookFromSheets(person))
    person.asideX, person.asideZ = 0, 0
    person.face = person.turn
    person.figure.transform.position = { person.x, person.y, person.z }
    person.figure.transform.eulerAngles = { 0, person.turn, 0 }
    person.figure:play(stateOf(person), person.pace)
    person.met = self.meet and self.meet(person)
    local body = person.figure
    body:whenReady(function() if person.figure == body then unpaint(person) end end)
end

local function dropBody(person)
    if person.met then person.met:close() end
    person.figure:close()
    person.figure = nil
end

function crowd:disembody(person)
    self.embodied[person] = nil
    if person.sheets and not person.picture then paint(person) end
    dropBody(person)
end

function crowd:call(isCalled)
    for _, person in ipairs(self.known) do
        if isCalled and not person.figure then self:embody(person)
        elseif not isCalled and person.figure then self:disembody(person) end
    end
end

local function isBodySeen(person) return person.figure and person.figure.isReady end

function crowd:isWhole()
    for _, person in ipairs(self.known) do
        if not isBodySeen(person) then return false end
    end
    for _, person in ipairs(self.pictured) do
        if person.isAway and not isBodySeen(person) then return false end
    end
    return self.rounds >= roundsAfterLeap               -- a round is one look at everybody
end

-- Hides somebody's picture far below the ground, or brings it back.
local function hidePicture(person, isAway)
    if not person.picture or isAway == person.isAway then return end
    person.isAway = isAway
    person.picture:Place(person.x, isAway and -100 or person.y, person.z, person.turn, person.size)
end

local function comesBefore(a, b) return a.rank < b.rank end

-- At the end of a round: the nearest are to have bodies, and nobody else.
function crowd:choose()
    local near, due, pictured = self.near, {}, {}
    table.sort(near, comesBefore)
    for number = 1, math.min(mostBodies, #near) do
        local person = near[number]
        person.isChosen = true
        if not person.figure then due[#due + 1] = person end
        if person.picture then pictured[#pictured + 1] = person end
    end
    for _, person in ipairs(self.pictured) do
        if not person.isChosen then hidePicture(person, false) end
    end
    self.pictured = pictured
    for person in pairs(self.embodied) do
        if person.sheets and not person.isChosen then self:disembody(person) end
    end
    for _, person in ipairs(near) do person.isChosen = nil end
    self.near, self.due = {}, due
    self.lookedAt = 0
end

-- At the end of a round: if all are far away, the next one waits until somebody could be near. X, z: where the camera is.
function crowd:rest(x, z)
    local radius = math.sqrt(self.nearestSquared) - bodiesWithin - metresOfReserve
    self.nearestSquared = math.huge
    if radius < leastRestRadius or #self.due > 0 or next(self.embodied) then return end
    self.restX, self.restZ, self.restRadiusSquared = x, z, radius * radius
    self.restsUntil = Time.game + secondsOfRest
    UT_PrefabPoolManager.Instance.PartPerFrame = UT_PrefabPoolManager.UsualPart
end

-- Which way the camera looks over the ground, as x and z of a metre; and how many metres the picture shows to each side at the end of that metre.
local function view()
    local forward = Camera.main.transform.forward
    local halfWidth = math.tan(math.rad(Camera.main.fieldOfView / 2)) * Screen.width / Screen.height       -- of the picture, a metre before the camera
    local overGround = math.max(0.01, math.sqrt(forward.x ^ 2 + forward.z ^ 2))          -- its length seen from above, at most 1
    return forward.x / overGround, forward.z / overGround, halfWidth / overGround
end

-- Goes on with the round, and notes who is near. Most are far away, and cost nothing but their distance.
function crowd:look(x, z, delta)
    local people, near, nearestSquared = self.people, self.near, self.nearestSquared
    local last = math.min(self.lookedAt + math.ceil(looksPerSecond * delta), #people)
    -- AsidePerMetre: how many metres to each side are in the picture, for each metre before the camera.
    local aheadX, aheadZ, asidePerMetre = view()
    for number = self.lookedAt + 1, last do
        local person = people[number]
        local dx, dz = person.x - x, person.z - z
        local awaySquared = dx * dx + dz * dz
        if awaySquared < nearestSquared then nearestSquared = awaySquared end
        if awaySquared < bodiesWithin * bodiesWithin then
            local ahead, aside = dx * aheadX + dz * aheadZ, math.abs(dx * aheadZ - dz * aheadX)             -- metres before the camera, and to the side
            local isOutside = aside > ahead * asidePerMetre + besidePicture
            person.rank = math.sqrt(awaySquared) - (person.figure and nearerWithBody or 0) + (isOutside and fartherUnseen or 0)
            near[#near + 1] = person
        end
    end
    self.lookedAt, self.nearestSquared = last, nearestSquared
end

function crowd:embodyDue(delta)
    local count = math.max(1, math.min(bodiesPerFrame, math.floor(bodiesPerSecond * delta)))
    for _ = 1, math.min(count, #self.due) do self:embody(table.remove(self.due, 1)) end
end

function crowd:update(x, z, delta)
    if (x - self.eyeX) ^ 2 + (z - self.eyeZ) ^ 2 > leap ^ 2 then self.rounds = 0 end
    self.eyeX, self.eyeZ = x, z
    if Time.game < self.restsUntil and (x - self.restX) ^ 2 + (z - self.restZ) ^ 2 < self.restRadiusSquared then return end
    self:look(x, z, delta)
    UT_PrefabPoolManager.Instance.PartPerFrame = partPerFrame
    self:embodyDue(delta)
    if self.lookedAt < #self.people then return end
    self:choose()                                       -- whoever has come nearer meanwhile goes before those who still wait
    self:rest(x, z)
    self.rounds = self.rounds + 1
end

-- Hides the pictures of those who still wait for a body right before the camera, or before somebody whom the player is to see.
function crowd:clear(eye)
    for _, person in ipairs(self.pictured) do
        hidePicture(person, distance.isWithin(person, eye, noPictureWithin) or sightline.hidesShown(person, eye))
    end
end

-- Whether others hide his face, and would be taken for him if his name stood there.
function crowd:isHidden(person, eye)
    local metresUp = person.figure:faceHeight()
    for other in pairs(self.embodied) do
        if other ~= person and sightline.covers(other, person, eye, metresUp) and other.figure:isVisible() then return true end
    end
    return false
end

-- Notes whose name isn't to be seen, since somebody else is before him. Each frame looks at a quarter of those whom she knows.
function crowd:cover(hero, eye)
    self.quarter = self.quarter % 4 + 1
    for number = self.quarter, #self.known, 4 do
        local person = self.known[number]
        if person.figure and distance.isWithin(person, hero, namedWithin) then person.isCovered = self:isHidden(person, eye) end
    end
end

-- Whoever speaks to her turns to her and lets his arm down, unless he sits or rides. Afterwards he turns back.
local function turnToHer(person, hero, delta)
    if not person.figure.plate or person.look.seat or person.look.mount then return end
    local speaks = person.figure.plate.speech > 0
    person.figure:play(speaks and "Idle" or stateOf(person), person.pace)
    local wanted = speaks and math.deg(math.atan(hero.x - person.x, hero.z - person.z)) or person.turn
    local off = bearing(person.face, wanted)
    if math.abs(off) < 0.5 then return end
    person.face = person.face + off * math.min(1, delta * 6)
    person.figure.transform.eulerAngles = { 0, person.face, 0 }
end

-- How far somebody wants to step aside for her, as x and z in metres: away from the point of her way that is nearest to him.
-- X, z: where he stands, seen from her. Vx, vz: how fast she comes nearer. Reach: metres from that point up to which he steps aside.
local function dodge(x, z, vx, vz, reach)
    local speed = math.sqrt(vx * vx + vz * vz)
    if speed > 0.3 then                                 -- else the nearest point is where she stands
        local along = math.max(0, math.min(speed * secondsAhead, (x * vx + z * vz) / speed))
        x, z = x - vx / speed * along, z - vz / speed * along           -- from now on seen from the nearest point
    end
    local far = math.sqrt(x * x + z * z)
    if far >= reach then return 0, 0 end
    if far < 0.01 then x, z, far = 0.01, 0.01, 0.0141 end               -- he stands right on her way, and any side will do
    local share = roomToPass / far - roomToPass / reach                 -- of x and z: right beside her he makes all the room, at "reach" none
    return x * share, z * share
end

-- How many metres from his place he wants to stand, as x and z. Vx, vz: how fast she walks.
local function findStep(person, hero, vx, vz, isLevel)
    local x, z = person.x - hero.x, person.z - hero.z
    if person.isFirm or not isLevel or x * x + z * z >= noticesWithin * noticesWithin then return 0, 0 end
    local ownSpeed = (person.way or 0) * strollSpeed    -- along x
    local reach = person.look and roomToPass or yieldsWithin            -- whom she knows only makes the room that she needs
    return dodge(x, z, vx - ownSpeed, vz, reach)
end

-- Takes him a little nearer to where he wants to stand.
local function stepAside(person, wantX, wantZ, delta)
    local stepX, stepZ = wantX - person.asideX, wantZ - person.asideZ
    local far = math.sqrt(stepX * stepX + stepZ * stepZ)
    if far <= 0.01 and person.asideX == 0 and person.asideZ == 0 then return end
    local share = math.min(1, stepSpeed * delta / math.max(far, 0.001), delta * 9)       -- of the way that is left: he goes slower towards its end
    person.asideX, person.asideZ = person.asideX + stepX * share, person.asideZ + stepZ * share
    person.figure.transform.position = { person.x + person.asideX, person.y, person.z + person.asideZ }
end

function crowd:letPass(hero, delta)
    local eye = Camera.main.transform.position
    local angle = math.rad(hero.face)
    local vx, vz = math.sin(angle) * hero.speed, math.cos(angle) * hero.speed            -- how fast she walks, in metres a second
    self.passer = hero
    self:clear(eye)
    self:cover(hero, eye)
    local beside = {}                                   -- the places of those from whom she keeps off
    local before = 0                                    -- how many of them are before her
    for person in pairs(self.embodied) do
        sightline.giveWay(person.figure, delta, person, eye, true)
        if person.look then turnToHer(person, hero, delta) end
        local isLevel = math.abs(person.y - hero.y) < (person.isFirm and 0.5 or 1.5)     -- who stands on a wall only counts when she is up there, too
        local wantX, wantZ = findStep(person, hero, vx, vz, isLevel)
        stepAside(person, wantX, wantZ, delta)
        local x, z = person.x + person.asideX - hero.x, person.z + person.asideZ - hero.z
        if isLevel and x * x + z * z < tightWithin * tightWithin then
            local room, isPartner = person.figure:room() or touch, person == hero.partner
            beside[#beside + 1] = { x = hero.x + x, y = person.y, z = hero.z + z, room = room, isPartner = isPartner }
            if x * vx + z * vz > 0 then before = before + 1 end
        end
    end
    hero.passCrowd(beside, before, delta)
end

function crowd:close()
    self:call(false)
    for _, person in ipairs(self.people) do
        unpaint(person)
        if person.figure then dropBody(person) end
    end
    self.people = {}
    self.host.sceneObject:destroy()
    if self.passer then self.passer.passCrowd({}, 0, math.huge) end     -- nobody is beside her any more, or slows her
    UT_PrefabPoolManager.Instance.PartPerFrame = UT_PrefabPoolManager.UsualPart
end

return crowd
