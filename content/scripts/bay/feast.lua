-- The feast on the mole, far out in the harbour: two thousand people. From the town they are small; whoever comes near sees no difference.
local crowd, distance = require "bay.crowd", require "bay.distance"

-- The middle of the mole, and how many of those whom she knows are there.
local feast = { x = 2, y = 1.3, z = -92, friends = 0 }

-- ---- the mole ----

-- In metres:
local length <const> = 148
local width <const> = 10.4
local path <const> = 2.7                                -- at the edge towards the town: nobody stands there
local brink <const> = 0.3                               -- at the other edge: nobody stands there either
local wall <const> = { y = 0.85, z = -6.4 }             -- where its top is, from the middle of the mole
local town <const> = { x = 2, z = -12 }                 -- from where all are seen far away
-- Where the boat puts in, and how many metres stay free there to each side, along the mole and across it.
local landing <const> = { x = -32, z = -87.2 }
local landingWidth <const> = 8
local landingDepth <const> = 4.6
local stage <const> = { x = -35.7, y = 1.72, z = -95.2, turn = 24 }      -- where the band plays, across from the landing
local floorWithin <const> = 3.4                         -- metres from the way between both, kept free for those who dance and look
local heardWithin <const> = 70                          -- metres from those who play

local people                                            -- the crowd, while anybody is there

-- Metres from the way between the landing and the stage.
local function metresToWay(x, z)
    local wayX, wayZ = stage.x - landing.x, stage.z - landing.z
    -- How far along the way the nearest point lies: 0 at the landing, 1 at the stage.
    local along = math.max(0, math.min(1, ((x - landing.x) * wayX + (z - landing.z) * wayZ) / (wayX * wayX + wayZ * wayZ)))
    return math.sqrt((x - landing.x - wayX * along) ^ 2 + (z - landing.z - wayZ * along) ^ 2)
end

-- ---- who stands there ----

-- The places lie in a grid, one in each cell, and are filled in the order of their numbers.
local places <const> = 3450                             -- more than there are people, since many stay empty
local broad <const> = width - path - brink              -- metres across the mole where people stand
local columns <const> = math.ceil(math.sqrt(places * length / broad))
local rows <const> = math.ceil(places / columns)
local placesPerFrame <const> = 120                      -- so many are filled in each frame
local filled = 0                                        -- how many places are filled by now

-- Where the place with this number lies: a bit beside the middle of its cell, and in each second column half a cell farther, so that nobody sees rows.
local function findPlace(number)
    local column, row = number % columns, number // columns
    -- Parts of the length and of the breadth, from 0 to 1:
    local along = (column + 0.5 + 0.3 * (math.random() - 0.5)) / columns
    local across = (row + 0.25 + column % 2 * 0.5 + 0.3 * (math.random() - 0.5)) / rows
    return feast.x + (along - 0.5) * length, feast.z + (across - 0.5) * broad + (brink - path) / 2
end

-- Where the boat puts in nobody stands, nor where some dance.
local function isKeptFree(x, z)
    local isAtLanding = ((x - landing.x) / landingWidth) ^ 2 + ((z - landing.z) / landingDepth) ^ 2 < 1
    return isAtLanding or metresToWay(x, z) < floorWithin
end

-- They stand in groups, and few between those: else they would look like a wall from the town.
local function isGap(x, z)
    -- How many metres aside he is seen from the town, as if he stood in the middle of the mole.
    local seen = (x - town.x) / (town.z - z) * (town.z - feast.z)
    -- How densely they stand there: from 1 on all places are taken, below 0 none.
    local dense = 0.8 - 0.45 * (math.sin(seen * 0.37) + math.sin(seen * 0.83 + 1))
    return dense < 0 or math.random() > dense * dense
end

-- Fills the next place, or leaves it empty.
local function addGuest()
    local x, z = findPlace(filled)
    filled = filled + 1
    if isKeptFree(x, z) or isGap(x, z) then return end
    local turn = math.random(-50, 50) + (math.random(4) == 1 and 180 or 0)      -- degrees: towards the town, and one in four away from it
    if (x - stage.x) ^ 2 + (z - stage.z) ^ 2 < 12 ^ 2 then             -- within 12 metres he looks at those who play
        turn = math.deg(math.atan(stage.x - x, stage.z - z)) + math.random(-15, 15)
    end
    people:add(x, feast.y, z, turn, math.random(5) < 3 and "wave" or "idle")
end

-- Those whom she knows stand nearest, in turn to the left and right of her way from the landing to the stage.
-- Which: 1, or 2 for the second of a pair, who stands beside the first. A pair counts as one friend.
function feast.invite(look, who, which)
    if which > 1 then feast.friends = feast.friends - 1 end
    local wayX, wayZ = stage.x - landing.x, stage.z - landing.z
    local along = 0.18 + feast.friends // 2 * 0.13 - which * 0.06      -- part of the way: 0 at the landing, 1 at the stage
    local side = feast.friends % 2 * 2 - 1                             -- -1 or 1
    local aside = side * (1.75 + which * 0.55) / math.sqrt(wayX * wayX + wayZ * wayZ)           -- metres from the way, divided by its length
    local x, z = landing.x + wayX * along - wayZ * aside, landing.z + wayZ * along + wayX * aside
    feast.friends = feast.friends + 1
    local act = (look.mount or feast.friends % 3 == 0) and "idle" or "wave"
    local wears = {}
    for place, name in pairs(look) do wears[place] = name end
    wears.right, wears.back, wears.seat = nil, nil, nil -- nobody works at a feast, or carries anything there, and all stand
    local friend = people:invite(x, feast.y, z, math.deg(math.atan(landing.x - x, landing.z - z)), act, wears)
    friend.who, friend.which, friend.rides = who, which, look.mount ~= nil
    return friend
end

-- Some have climbed onto the wall to see more. They stand firm: nobody has room to step aside up there.
local function fillWall()
    local x = feast.x - length / 2
    while x < feast.x + length / 2 do
        if math.abs(x - stage.x) > 6 then
            people:add(x, feast.y + wall.y, feast.z + wall.z, math.random(-40, 40), math.random(3) == 1 and "wave" or "idle").isFirm = true
        end
        x = x + (math.random(7) == 1 and 1.5 + 4.5 * math.random() or 0.5 + 0.9 * math.random())        -- now and then a gap
    end
end

-- ---- who plays ----

-- "X" is how many metres from the middle of the stage; the rest is what they wear.
local band <const> = {
    {
        x = -1.25, act = "Standby Lute", skin = "tan", head = "head_tan", hair = "hair-short_black", hat = "straw-hat_red", top = "vest_plum",
        legs = "trousers_cream", seat = "stool_wood", back = "lute_wood",
    },
    {
        x = 0.1, act = "Standby Drumming", skin = "dark", head = "head_dark", hair = "hair-knot_black", top = "coat_rust",
        legs = "trousers_slate", over = "neckerchief_yellow", seat = "stool_wood", back = "drum_red",
    },
    {
        x = 1.4, act = "Standby Lute", skin = "fair", head = "head_fair", hair = "hair-long_red", top = "shirt_cream",
        legs = "skirt_green", over = "neckerchief_blue", seat = "stool_wood", back = "lute_dark",
    },
}
local drummer                                           -- from where the music comes
local isPlaying = false

local function seatBand()
    local turn = math.rad(stage.turn)
    for number, look in ipairs(band) do
        local x, z = stage.x + look.x * math.cos(turn), stage.z - look.x * math.sin(turn)
        local player = people:invite(x, stage.y, z, stage.turn - look.x * 9, look.act, look)            -- turned a bit to the middle
        player.who, player.which = "band", number
        if look.act == "Standby Drumming" then drummer = player end
    end
end

-- Those whom she knows and those who play have bodies while somebody could hear them.
local function play(isNear)
    if isNear then people:call(true) end                -- gives bodies to all of them who have none yet
    if isNear == isPlaying then return end
    isPlaying = isNear
    local way = isNear and "Play_" or "Stop_"
    AudioManager.PostEvent(way .. "Feast", drummer.figure.transform)
    AudioManager.PostEvent2D(way .. "Crowd")            -- they are all round
    if not isNear then people:call(false) end
end

-- ---- who walks about ----

-- They go to and fro on the path along the mole. Way: 1 towards higher x, -1 towards lower x.
local strollers <const> = 40
local strollSpeed <const> = 1.2                         -- metres a second
local walking = {}

-- How many metres from the middle of the mole they walk, towards the town: those who go one way keep off those who come back.
local function lane(way) return width / 2 - 0.6 - way * 0.35 end

-- Near the landing they walk up to so many metres farther back: behind whoever gets out there, not before her face.
local function stepBack(x)
    local metresToLanding = math.abs(x - landing.x)
    return metresToLanding < 10 and 3.2 * math.min(1, (10 - metresToLanding) / 5) or 0
end

local function stroll(person, delta)
    local x = person.x + person.way * strollSpeed * delta
    local toWay = metresToWay(x, person.z)
    if toWay < floorWithin * 2 and toWay < metresToWay(person.x, person.z) then     -- nobody walks between her and those who play
        person.way = -person.way
        return
    end
    local toLane = feast.z + lane(person.way) - stepBack(person.x) - person.z
    person.x = x
    person.z = person.z + math.max(-delta, math.min(delta, toLane))    -- a metre a second at most
    if x - feast.x > length / 2 then person.way = -1
    elseif x - feast.x < -length / 2 then person.way = 1 end
    person.turn = person.way * 90
    if person.picture and not person.isAway then person.picture:Place(person.x, person.y, person.z, person.turn, person.size) end    -- else it is hidden
    if person.figure then
        person.figure.transform.position = { person.x, person.y, person.z }
        person.figure.transform.eulerAngles = { 0, person.turn, 0 }
    end
end

-- ---- they come, and go home ----

local greets                                            -- called with each who gets a body: "meet" of "crowd.open"
local strings = {}                                      -- of lanterns, over the mole
local litPaper <const> = Asset.load("materials/lantern", Material)
local darkPaper <const> = Asset.load("materials/dark-lantern", Material)

local function comeTogether()
    people = crowd.open(greets)
    seatBand()
    fillWall()
    for number = 1, strollers do
        local way = number % 2 == 1 and 1 or -1
        local person = people:add(feast.x + (number / strollers - 0.5) * length, feast.y, feast.z + lane(way), 90, "walk")
        person.way = way
        walking[number] = person
    end
end

local function goHome()
    play(false)
    people:close()
    people, walking = nil, {}
    filled, feast.friends = 0, 0
    feast.douse()
end

-- Fills the mole and lights the strings of lanterns over it, or sends all home and puts them out. Only called while nobody sees it.
function feast.gather(isOn)
    if isOn == (people ~= nil) then return end
    if isOn then comeTogether() else goHome() end
    for _, string in ipairs(strings) do
        local materials = string.materials
        materials[2] = isOn and litPaper or darkPaper   -- the others are wood and rope
        string.materials = materials
    end
end

function feast.init(meet)
    greets = meet
    for _, renderer in ipairs(Asset.load("town/mole", ObjectTemplate):instantiate():getAllBelow(MeshRenderer)) do
        if renderer.sceneObject.name == "String of lanterns" then strings[#strings + 1] = renderer end
    end
    feast.gather(true)
end

local farAway <const> = 50                              -- metres: from there a step of some centimetres can't be seen
local framesPerStep <const> = 4                         -- somebody far away takes a step once in so many
local frame = 0

-- X and z: where the camera is. Guest: the player's figure, if there is one.
function feast.update(delta, x, z, guest)
    if not people then return end
    for _ = 1, math.min(placesPerFrame, places - filled) do addGuest() end
    local frames = math.abs(z - feast.z) > farAway and framesPerStep or 1
    frame = frame + 1
    for number = frame % frames + 1, #walking, frames do stroll(walking[number], delta * frames) end
    people:update(x, z, delta)
    if not guest then return end
    people:letPass(guest, delta)
    play(distance.isWithin(guest, stage, heardWithin))
end

-- ---- lanterns in the sky ----

-- So many rise over the mole in a second:
local risingAtFirst <const> = 30
local risingAllNight <const> = 1
local secondsToThin <const> = 100                       -- after which a third of the first number rises
local sky                                               -- the object that holds all of them
local flames                                            -- the emitter that lets them rise
local released = -math.huge                             -- the time of "feast.release"

-- Takes all lanterns out of the sky.
function feast.douse()
    if sky and sky:alive() then sky:destroy() end
    sky, flames = nil, nil
end

local function makeSky() sky = Asset.load("effects/sky-lanterns", ObjectTemplate):instantiate() end

-- New ones for the last cutscene, in which they play a part. They go on rising when it is over.
function feast.lanterns()
    feast.douse()
    makeSky()
    return sky
end

-- From now on fewer and fewer rise.
function feast.release() released = Time.game end

-- Lets lanterns rise, or no more of them. Whoever comes there, or back from the cutscene, finds some high in the air already.
function feast.glow(isLit)
    if isLit and not flames then
        if not sky or not sky:alive() then makeSky() end
        flames = sky.transform:child(0).sceneObject:get(ParticleEmitter)
        flames.sceneObject.active = false               -- they begin anew: those of the cutscene are too high by now to be seen from below
        flames.prewarm = true
    end
    if not flames then return end
    flames.emits = isLit
    flames.rate = math.max(risingAllNight, risingAtFirst * math.exp((released - Time.game) / secondsToThin))
    if not flames.sceneObject.active then flames.sceneObject.active = true end
end

-- How many people are there, without those whom she knows and the band.
function feast.people() return people and #people.people or 0 end

-- Whether all are there whom she would see when she arrives: nobody appears before her eyes.
function feast.isWhole()
    if not isPlaying then return true end               -- she is far away
    return filled == places and people:isWhole()
end

function feast.close()
    if people then goHome() end
    strings, released = {}, -math.huge
end

return feast
