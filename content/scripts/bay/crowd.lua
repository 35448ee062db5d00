-- People by the hundred who only stand, wave or walk about: far away they are pictures, and whoever comes near gets a body in the same
-- clothes. Nobody needs to see where one ends and the other begins.
--     local feast = crowd.open(meet)                   hears of each who gets a body; what it gives is closed when he loses it
--     feast:add(12, 1.2, 40, 180, "wave")              -- x, y, z, where it looks, what it does
--                                                      isFirm in what it gives: he has no room to step aside
--     feast:invite(12, 1.2, 40, 180, "wave", look)     somebody whom the player knows, in his own clothes: he never is a mere picture
--     feast:call(true)                                 these have bodies from now on, wherever the camera is, until they are called no longer
--     feast:isWhole()                                  whether these can be seen, and nobody else is still missing before the camera
--     feast:update(eye.x, eye.z, delta)                -- in each frame: who is near that place, and seen from there
--     feast:letPass(hero, delta)                       -- those with bodies step aside for her, and don't hide her; she keeps off them in turn
--     feast:close()
local figure, bearing, distance = require "bay.figure", require "bay.bearing", require "bay.distance"

local crowd = {}
crowd.__index = crowd

local legs <const> = { "human_fair trousers_brown", "human_fair skirt_blue", "human_rosy trousers_cream", "human_rosy skirt_rust", "human_tan trousers_slate",
    "human_tan skirt_green", "human_brown trousers_sand", "human_brown skirt_sand", "human_dark trousers_cream", "human_dark skirt_blue" }
local clothes <const> = { "shirt_teal", "shirt_rust", "shirt_navy", "shirt_mustard", "shirt_plum", "shirt_cream", "vest_green", "vest_teal", "vest_plum",
    "sailor-jacket_navy", "sailor-jacket_teal", "coat_rust", "coat_plum", "coat_slate" }
local coats <const> = 3                                 -- the last ones of these, which are too long over a skirt
local heads <const> = {                                 -- by the skin that they go with; the last of each is none for a child
    fair = { "head_fair hair-fringe_brown", "head_fair hair-long_red", "head_fair hair-knot_black" },
    rosy = { "head_rosy hair-tail_blond", "head_rosy hair-short_brown cap_navy", "head_rosy hair-long_brown" },
    tan = { "head_tan hair-short_black straw-hat_red", "head_tan hair-knot_red", "head_tan hair-fringe_grey" },
    brown = { "head_brown hair-long_black", "head_brown hair-short_black straw-hat_blue", "head_brown hair-fringe_black" },
    dark = { "head_dark hair-knot_black", "head_dark hair-short_black scarf_yellow" },
}
-- Parts of a picture, by the numbers that they have there.
local body <const> = 0
local head <const> = 1
local dress <const> = 5
-- First: of the eight pictures that show it; rate: how many of them in a second; state: what a body does then.
local acts <const> = {
    idle = { first = 0, rate = 2, state = "Idle" },
    walk = { first = 8, rate = 8, state = "Walking" },
    wave = { first = 16, rate = 8.9, state = "Wave" },
}

local bodiesWithin <const> = 24                         -- metres
local mostBodies <const> = 130                          -- in the picture, all those who would be seen to be flat
local looksPerSecond <const> = 24000                    -- so many people are looked at, to find out who is near
local bodiesPerSecond <const> = 120                     -- so many of these get a body
local bodiesPerFrame <const> = 10                       -- never more at once
local handedOut <const> = 1                             -- how much of what waits the pool hands out in a frame while she is there
-- Metres, by which whoever is nearest is found out:
local nearerWithBody <const> = 1.5                      -- whoever has a body counts as so much nearer
local fartherUnseen <const> = 6                         -- whoever is outside of the picture counts as so much farther
local besidePicture <const> = 1                         -- so far outside of it he is
local lensWithin <const> = 4.5                          -- metres from the camera where nobody is a mere picture: there is no room for one
local namedWithin <const> = 10                          -- metres from her within which somebody's name is seen
local leap <const> = 2                                  -- metres that nobody's eye moves in a frame
local looksAfterLeap <const> = 2                        -- at everybody, until all are known who are near there
-- While all are far away:
local secondsWithoutLook <const> = 2                    -- at everybody
local metresWithoutLook <const> = 5                     -- that are walked in this time
-- How they step aside for her:
local room <const> = 0.8                                -- metres that somebody needs to pass
local touch <const> = 0.44                              -- metres: nobody comes nearer
local secondsAhead <const> = 0.5                        -- they see her coming
local stepSpeed <const> = 2.6                           -- metres a second
local yieldsWithin <const> = 2.5                        -- metres from her: a crowd moves closer together up to there, so that nobody steps into others
local tightWithin <const> = 1.2                         -- metres: whoever is so near holds her up, three of them as much as a crowd can

local function sheet(name) return Asset.load("crowd/" .. name, Texture2D) end

function crowd.open(meet)
    local host = SceneObject("Crowd"):add(TestUpdate)
    host.m_kConfig = Asset.load("people/crowd", GpuRenderConfig)
    return setmetatable({
        meet = meet, host = host,
        people = {},                                    -- all but those whom the player knows
        known = {},                                     -- whom she knows
        embodied = {},                                  -- who has a body: the keys
        -- The look at everybody, which takes several frames:
        next = 0,                                       -- how far it is
        beside = {}, closest = math.huge,               -- who is near, as far as it is; and how near the nearest of all is, squared
        looked = 0,                                     -- how many there were since the eye has leapt
        untilLook = 0,                                  -- when the next one begins, unless the eye leaves the "room" round "restX" and "restZ"
        -- What came of the last one:
        due = {},                                       -- who is to have a body, and has none yet
        pictured = {},                                  -- who is to have a body, and still is a picture
        eyeX = 0, eyeZ = 0,                             -- from where it is looked
        turn = 0,                                       -- which quarter of those whom she knows was looked at last: "crowd:cover"
    }, crowd)
end

local function paint(person)
    local act, picture = acts[person.act], RD_Utils.GetCharacterCopyRender()
    for part, name in pairs(person.sheets) do
        local data = picture:AddRender()
        data:SetTextureData(part, name, sheet(name), sheet(name .. " frames"))
        data:SetArrayData1(act.rate * person.pace, 0, -1) -- seen from the side that it turns to the camera
        data:SetArrayData2(act.first, 8, 24, 0)
        data:SetArrayData3(person.colour)
        data:SetArrayData4(1, 1, 0)
    end
    picture:Place(person.x, person.y, person.z, person.turn, person.size)
    person.picture, person.isAway = picture, false
end

function crowd:add(x, y, z, turn, act, random)
    random = random or math.random
    local below = legs[random(#legs)]
    local skin = below:match "human_(%a+)"
    local isChild, shade = random(7) == 1, 0.9 + 0.1 * random()
    local above = heads[skin][random(#heads[skin] - (isChild and 1 or 0))]
    local hasSkirt = below:find "skirt"
    local person = {
        x = x, y = y, z = z, turn = turn, act = act,
        size = isChild and 0.6 + 0.15 * random() or 0.9 + 0.17 * random(), pace = 0.9 + 0.2 * random(),
        colour = Colour(shade, shade, shade, 1),
        sheets = { [body] = below, [dress] = clothes[random(#clothes - (hasSkirt and coats or 0))], [head] = above },
    }
    self.people[#self.people + 1] = person
    self.untilLook = 0
    paint(person)
    return person
end

function crowd:invite(x, y, z, turn, act, look)
    local person = { x = x, y = y, z = z, turn = turn, act = act, pace = 1, look = look }
    self.known[#self.known + 1] = person
    return person
end

local function lookFromSheets(person)
    local above = person.sheets[head]
    return {
        skin = person.sheets[body]:match "human_(%a+)", legs = person.sheets[body]:match " (%S+)", top = person.sheets[dress],
        head = above:match "head_%a+", hair = above:match "hair%S+", size = person.size,
        hat = above:match "cap%S+" or above:match "straw%S+" or above:match "scarf%S+",
    }
end

local function unpaint(person)
    if person.picture then RD_Utils.ReleaseCharacterCopyRender(person.picture) end
    person.picture = nil
end

-- Whom she knows may do something that no picture shows.
local function stateOf(person) return acts[person.act] and acts[person.act].state or person.act end

-- The picture stays until the body is whole.
function crowd:embody(person)
    self.embodied[person] = true
    person.figure, person.asideX, person.asideZ = figure.make(person.look or lookFromSheets(person)), 0, 0
    person.face = person.turn
    person.figure.transform.position = { person.x, person.y, person.z }
    person.figure.transform.eulerAngles = { 0, person.turn, 0 }
    person.figure:play(stateOf(person), person.pace)
    person.met = self.meet and self.meet(person)
    local embodied = person.figure
    embodied:whenReady(function() if person.figure == embodied then unpaint(person) end end)
end

local function leave(person)
    if person.met then person.met:close() end
    person.figure:close()
    person.figure = nil
end

function crowd:disembody(person)
    self.embodied[person] = nil
    if person.sheets and not person.picture then paint(person) end
    leave(person)
end

function crowd:call(isCalled)
    for _, person in ipairs(self.known) do
        if isCalled and not person.figure then self:embody(person)
        elseif not isCalled and person.figure then self:disembody(person) end
    end
end

local function isThere(person) return person.figure and person.figure.isReady end

function crowd:isWhole()
    for _, person in ipairs(self.known) do
        if not isThere(person) then return false end
    end
    for _, person in ipairs(self.pictured) do
        if person.isAway and not isThere(person) then return false end
    end
    return self.looked >= looksAfterLeap
end

-- Shows the picture of somebody, or puts it away.
local function put(person, isAway)
    if not person.picture then return end
    if not isAway and not person.isAway then return end
    person.isAway = isAway
    person.picture:Place(person.x, isAway and -100 or person.y, person.z, person.turn, person.size)
end

local function isNearer(a, b) return a.away < b.away end

-- When all have been looked at: the nearest are to have bodies.
function crowd:choose()
    local beside, due, pictured = self.beside, {}, {}
    table.sort(beside, isNearer)
    for number = 1, math.min(mostBodies, #beside) do
        local person = beside[number]
        person.isChosen = true
        if not person.figure then due[#due + 1] = person end
        if person.picture then pictured[#pictured + 1] = person end
    end
    for _, person in ipairs(self.pictured) do
        if not person.isChosen then put(person, false) end
    end
    self.pictured = pictured
    for person in pairs(self.embodied) do
        if person.sheets and not person.isChosen then self:disembody(person) end
    end
    for _, person in ipairs(beside) do person.isChosen = nil end
    self.beside, self.due, self.next = {}, due, 0
end

-- After a look at everybody: while all are far away, nobody is near before the eye has come some way.
function crowd:rest(x, z)
    local far = math.sqrt(self.closest) - bodiesWithin - metresWithoutLook
    self.closest = math.huge
    if far < metresWithoutLook or #self.due > 0 or next(self.embodied) then return end
    self.restX, self.restZ, self.room, self.untilLook = x, z, far * far, Time.game + secondsWithoutLook
    UT_PrefabPoolManager.Instance.PartPerFrame = UT_PrefabPoolManager.UsualPart
end

-- Goes on with the look at everybody. Most are far away, and cost nothing but their distance.
function crowd:look(x, z, delta)
    local people, beside, closest = self.people, self.beside, self.closest
    local last = math.min(self.next + math.ceil(looksPerSecond * delta), #people)
    local aheadX, aheadZ, wide = figure.view()
    for number = self.next + 1, last do
        local person = people[number]
        local dx, dz = person.x - x, person.z - z
        local away = dx * dx + dz * dz
        if away < closest then closest = away end
        if away < bodiesWithin * bodiesWithin then
            local isOutside = math.abs(dx * aheadZ - dz * aheadX) > (dx * aheadX + dz * aheadZ) * wide + besidePicture
            person.away = math.sqrt(away) - (person.figure and nearerWithBody or 0) + (isOutside and fartherUnseen or 0)
            beside[#beside + 1] = person
        end
    end
    self.next, self.closest = last, closest
end

function crowd:embodyDue(delta)
    local count = math.max(1, math.min(bodiesPerFrame, math.floor(bodiesPerSecond * delta)))
    for _ = 1, math.min(count, #self.due) do self:embody(table.remove(self.due, 1)) end
end

function crowd:update(x, z, delta)
    if (x - self.eyeX) ^ 2 + (z - self.eyeZ) ^ 2 > leap ^ 2 then self.looked = 0 end
    self.eyeX, self.eyeZ = x, z
    if Time.game < self.untilLook and (x - self.restX) ^ 2 + (z - self.restZ) ^ 2 < self.room then return end
    self:look(x, z, delta)
    UT_PrefabPoolManager.Instance.PartPerFrame = handedOut
    self:embodyDue(delta)
    if self.next < #self.people then return end
    self:choose()                                       -- whoever has come nearer meanwhile goes before those who still wait
    self:rest(x, z)
    self.looked = self.looked + 1
end

-- Whoever still waits for a body right before the camera, or before somebody whom the player is to see, isn't there yet.
function crowd:clear(eye)
    for _, person in ipairs(self.pictured) do
        put(person, distance.isWithin(person, eye, lensWithin) or figure.isBefore(person, eye))
    end
end

-- To which side of her way he is to step, and how far. X and z: where he stands, seen from her; vx, vz: how fast she comes nearer; reach: up to
-- which distance he gives way.
local function dodge(x, z, vx, vz, reach)
    local fast = math.sqrt(vx * vx + vz * vz)
    if fast > 0.3 then                                  -- he makes room where she will be, too
        local along = math.max(0, math.min(fast * secondsAhead, (x * vx + z * vz) / fast))
        x, z = x - vx / fast * along, z - vz / fast * along
    end
    local far = math.sqrt(x * x + z * z)
    if far >= reach then return 0, 0 end
    if far < 0.01 then x, z, far = 0.01, 0.01, 0.0141 end
    return x * (room / far - room / reach), z * (room / far - room / reach)
end

-- Whether others hide his face, and would be taken for him if his name stood there.
function crowd:isHidden(person, eye)
    local up = person.figure:faceHeight()
    for other in pairs(self.embodied) do
        if other ~= person and figure.covers(other, person, eye, up) and other.figure:isVisible() then return true end
    end
    return false
end

-- Whose name isn't to be seen now. One in four is looked at in each frame.
function crowd:cover(hero, eye)
    self.turn = self.turn % 4 + 1
    for number = self.turn, #self.known, 4 do
        local person = self.known[number]
        if person.figure and distance.isWithin(person, hero, namedWithin) then person.isCovered = self:isHidden(person, eye) end
    end
end

-- Whoever speaks with somebody turns to her and lets his arm down, unless he sits or rides.
local function attend(person, hero, delta)
    if not person.figure.plate or person.look.seat or person.look.mount then return end
    local speaks = person.figure.plate.speech > 0
    person.figure:play(speaks and "Idle" or stateOf(person), person.pace)
    local wanted = speaks and math.deg(math.atan(hero.x - person.x, hero.z - person.z)) or person.turn
    local off = bearing(person.face, wanted)
    if math.abs(off) < 0.5 then return end
    person.face = person.face + off * math.min(1, delta * 6)
    person.figure.transform.eulerAngles = { 0, person.face, 0 }
end

-- To where he wants to step, seen from his place; vx and vz: how fast she walks.
local function findStep(person, hero, vx, vz, isLevel)
    local x, z = person.x - hero.x, person.z - hero.z
    if person.isFirm or not isLevel or x * x + z * z >= 16 then return 0, 0 end
    local way = (person.way or 0) * 1.2                 -- how fast he walks himself
    return dodge(x, z, vx - way, vz, person.look and room or yieldsWithin)
end

local function stepAside(person, wantX, wantZ, delta)
    local stepX, stepZ = wantX - person.asideX, wantZ - person.asideZ
    local far = math.sqrt(stepX * stepX + stepZ * stepZ)
    if far <= 0.01 and person.asideX == 0 and person.asideZ == 0 then return end
    local share = math.min(1, stepSpeed * delta / math.max(far, 0.001), delta * 9)
    person.asideX, person.asideZ = person.asideX + stepX * share, person.asideZ + stepZ * share
    person.figure.transform.position = { person.x + person.asideX, person.y, person.z + person.asideZ }
end

function crowd:letPass(hero, delta)
    local eye, turn = Camera.main.transform.position, math.rad(hero.face)
    local vx, vz = math.sin(turn) * hero.speed, math.cos(turn) * hero.speed
    self:clear(eye)
    self:cover(hero, eye)
    local beside = {}                                   -- whom she keeps off
    local before = 0                                    -- how many of them are in her way
    for person in pairs(self.embodied) do
        person.figure:giveWay(delta, person, eye, true)
        if person.look then attend(person, hero, delta) end
        local isLevel = math.abs(person.y - hero.y) < (person.isFirm and 0.5 or 1.5)
        local wantX, wantZ = findStep(person, hero, vx, vz, isLevel)
        stepAside(person, wantX, wantZ, delta)
        local x, z = person.x + person.asideX - hero.x, person.z + person.asideZ - hero.z
        if isLevel and x * x + z * z < tightWithin * tightWithin then
            beside[#beside + 1] = { x = hero.x + x, y = person.y, z = hero.z + z, room = person.figure:room() or touch }
            if x * vx + z * vz > 0 then before = before + 1 end
        end
    end
    hero.passCrowd(beside, before, delta)
end

function crowd:close()
    self:call(false)
    for _, person in ipairs(self.people) do
        unpaint(person)
        if person.figure then leave(person) end
    end
    self.people = {}
    self.host.sceneObject:destroy()
end

return crowd
