-- The feast on the mole, far out in the harbour: two thousand people. From the town they are small; whoever comes near sees no difference.
local crowd, figure = require "bay.crowd", require "bay.figure"

local feast = { x = 2, y = 1.3, z = -92, friends = 0 }
local length <const>, width <const> = 148, 10.4         -- metres
local town <const> = { x = 2, z = -12 }                 -- from where they are seen far away
local wall <const> = { y = 0.85, z = -6.4 }             -- its top, from the middle of the mole
local places <const> = 3450                             -- where somebody could stand, also between the groups
local path <const>, brink <const> = 2.7, 0.3            -- metres on the side of the town where nobody stands, and before the other edge
local strollers <const>, each <const> = 40, 120         -- those who walk about, and how many come in a frame
local landing <const>, wide <const>, deep <const> = { x = -32, z = -87.2 }, 8, 4.6       -- where the boat puts in, and how much room there is
-- Who plays, on a stage across from there, and what is kept free for those who dance and look.
local stage <const>, floor <const>, hears <const> = { x = -35.7, y = 1.72, z = -95.2, turn = 24 }, 3.4, 70
local band <const> = {
    { -1.25, act = "Standby Lute", skin = "tan", head = "head_tan", hair = "hair-short_black", hat = "straw-hat_red", top = "vest_plum", legs = "trousers_cream", seat = "stool_wood", back = "lute_wood" },
    { 0.1, act = "Standby Drumming", skin = "dark", head = "head_dark", hair = "hair-knot_black", top = "coat_rust", legs = "trousers_slate", over = "neckerchief_yellow", seat = "stool_wood", back = "drum_red" },
    { 1.4, act = "Standby Lute", skin = "fair", head = "head_fair", hair = "hair-long_red", top = "shirt_cream", legs = "skirt_green", over = "neckerchief_blue", seat = "stool_wood", back = "lute_dark" },
}
local people, walking, arrived, drummer, isPlaying = nil, {}, 0, nil, false
local greets, strings, burns <const>, rests <const> = nil, {}, Asset.load("materials/lantern", Material), Asset.load("materials/dark-lantern", Material)
local afar <const> = 50                                 -- metres from which a step of some centimetres can't be seen
-- Lanterns that rise over the mole: so many in a second at first, and all night; and seconds in which most of them become fewer.
local many <const>, few <const>, thins <const> = 30, 1, 100
local sky, flames, released = nil, nil, -math.huge       -- and when they were let go
local turns <const> = 4                                 -- in how many frames all have taken one there
local frame = 0

-- Metres from the way between the landing and the stage.
local function toFloor(x, z)
    local dx, dz = stage.x - landing.x, stage.z - landing.z
    local along = math.max(0, math.min(1, ((x - landing.x) * dx + (z - landing.z) * dz) / (dx * dx + dz * dz)))
    return math.sqrt((x - landing.x - dx * along) ^ 2 + (z - landing.z - dz * along) ^ 2)
end

-- They stand in groups, and few between those: else they would look like a wall from the town.
local function isFree(x, z)
    local seen = (x - town.x) / (town.z - z) * (town.z - feast.z)
    local dense = 0.8 - 0.45 * (math.sin(seen * 0.37) + math.sin(seen * 0.83 + 1))
    return dense < 0 or math.random() > dense * dense
end

-- Side by side, but not in rows.
local function addGuest()
    local number = arrived
    arrived = arrived + 1
    local broad = width - path - brink
    local columns = math.ceil(math.sqrt(places * length / broad))
    local column, row, rows = number % columns, number // columns, math.ceil(places / columns)
    local x = feast.x + ((column + 0.5 + 0.3 * (math.random() - 0.5)) / columns - 0.5) * length
    local z = feast.z + ((row + 0.25 + column % 2 * 0.5 + 0.3 * (math.random() - 0.5)) / rows - 0.5) * broad + (brink - path) / 2
    if ((x - landing.x) / wide) ^ 2 + ((z - landing.z) / deep) ^ 2 < 1 or toFloor(x, z) < floor or isFree(x, z) then return end
    local turn = math.random(-50, 50) + (math.random(4) == 1 and 180 or 0)
    if (x - stage.x) ^ 2 + (z - stage.z) ^ 2 < 12 ^ 2 then              -- whoever can see them play does
        turn = math.deg(math.atan(stage.x - x, stage.z - z)) + math.random(-15, 15)
    end
    people:add(x, feast.y, z, turn, math.random(5) < 3 and "wave" or "idle")
end

-- Those whom she knows stand nearest, on both sides of her way from the landing to the stage; the second of two beside the first.
function feast.invite(look, who, which)
    local dx, dz = stage.x - landing.x, stage.z - landing.z
    if which > 1 then feast.friends = feast.friends - 1 end
    local along = 0.18 + feast.friends // 2 * 0.13 - which * 0.06
    local side = (feast.friends % 2 * 2 - 1) * (1.75 + which * 0.55) / math.sqrt(dx * dx + dz * dz)
    local x, z = landing.x + dx * along - dz * side, landing.z + dz * along + dx * side
    feast.friends = feast.friends + 1
    local act, wears = (look.mount or feast.friends % 3 == 0) and "idle" or "wave", {}
    for place, name in pairs(look) do wears[place] = name end
    wears.right, wears.back, wears.seat = nil, nil, nil -- nobody works at a feast, or carries anything there, and all stand
    local one = people:invite(x, feast.y, z, math.deg(math.atan(landing.x - x, landing.z - z)), act, wears)
    one.who, one.which = who, which
    return one
end

-- Some have climbed onto the wall to see more.
local function fillWall()
    local x = feast.x - length / 2
    while x < feast.x + length / 2 do
        if math.abs(x - stage.x) > 6 then
            people:add(x, feast.y + wall.y, feast.z + wall.z, math.random(-40, 40), math.random(3) == 1 and "wave" or "idle").isFirm = true
        end
        x = x + (math.random(7) == 1 and 1.5 + 4.5 * math.random() or 0.5 + 0.9 * math.random())
    end
end

-- Those whom she knows and those who play have bodies while somebody could hear them.
local function play(isNear)
    if isNear then people:call(true) end
    if isNear == isPlaying then return end
    isPlaying = isNear
    local way = isNear and "Play_" or "Stop_"
    AudioManager.PostEvent(way .. "Feast", drummer.figure.transform)
    AudioManager.PostEvent2D(way .. "Crowd")            -- they are all round
    if not isNear then people:call(false) end
end

-- Those who go one way keep off those who come back.
local function lane(way) return width / 2 - 0.6 - way * 0.35 end

local function stroll(one, delta)
    local x, far = one.x + one.way * 1.2 * delta, one.x - landing.x
    local room = toFloor(x, one.z)
    if room < floor * 2 and room < toFloor(one.x, one.z) then one.way = -one.way return end         -- nobody walks between her and those who play
    local aside = far < 10 and far > -10 and 3.2 * math.min(1, (10 - math.abs(far)) / 5) or 0        -- behind whoever lands there, not before her face
    local drift = feast.z + lane(one.way) - aside - one.z
    one.x, one.z = x, one.z + (drift > delta and delta or drift < -delta and -delta or drift)
    if x - feast.x > length / 2 then one.way = -1 elseif x - feast.x < -length / 2 then one.way = 1 end      -- back, also if it takes some frames
    one.turn = one.way * 90
    if one.picture and not one.isAway then one.picture:Place(one.x, one.y, one.z, one.turn, one.size) end
    if one.figure then
        one.figure.transform.position = { one.x, one.y, one.z }
        one.figure.transform.eulerAngles = { 0, one.turn, 0 }
    end
end

local function comeTogether()
    people = crowd.open(greets)
    local round = math.rad(stage.turn)
    for number, look in ipairs(band) do
        local x, z = stage.x + look[1] * math.cos(round), stage.z - look[1] * math.sin(round)
        local one = people:invite(x, stage.y, z, stage.turn - look[1] * 9, look.act, look)
        one.who, one.which = "band", number
        if number == 2 then drummer = one end
    end
    fillWall()
    for number = 1, strollers do
        local way = number % 2 * 2 - 1
        local one = people:add(feast.x + (number / strollers - 0.5) * length, feast.y, feast.z + lane(way), 90, "walk")
        one.way = way
        walking[number] = one
    end
end

local function goHome()
    play(false)
    people:close()
    people, walking, arrived, feast.friends = nil, {}, 0, 0
    feast.douse()
end

-- Whether anybody is on the mole, and the strings of lanterns burn. To be changed while the picture is dark.
function feast.gather(isOn)
    if isOn == (people ~= nil) then return end
    if isOn then comeTogether() else goHome() end
    for _, string in ipairs(strings) do
        local materials = string.materials
        materials[2] = isOn and burns or rests
        string.materials = materials
    end
end

-- Meet: for whoever has a body there, as a crowd tells it.
function feast.init(meet)
    greets = meet
    for _, renderer in ipairs(Asset.load("town/mole", ObjectTemplate):instantiate():getAllBelow(MeshRenderer)) do
        if renderer.sceneObject.name == "String of lanterns" then strings[#strings + 1] = renderer end
    end
    feast.gather(true)
end

-- X and z: who looks from near by. Guest: who walks there, if anybody does.
function feast.update(delta, x, z, guest)
    if not people then return end
    for _ = 1, math.min(each, places - arrived) do addGuest() end
    local apart = math.abs(z - feast.z) > afar and turns or 1
    frame = frame + 1
    for number = frame % apart + 1, #walking, apart do stroll(walking[number], delta * apart) end
    people:update(x, z, delta)
    if not guest then return end
    people:letPass(guest, delta)
    play((guest.x - stage.x) ^ 2 + (guest.z - stage.z) ^ 2 < hears ^ 2)
end

function feast.douse()
    if sky and sky:alive() then sky:destroy() end
    sky, flames = nil, nil
end

local function makeSky() sky = Asset.load("effects/sky-lanterns", ObjectTemplate):instantiate() end

-- They play a part in the last cutscene, and go on rising when it is over.
function feast.lanterns()
    feast.douse()
    makeSky()
    return sky
end

function feast.release() released = Time.game end

-- Whoever comes there, or back from the cutscene, finds them high in the air already.
function feast.glow(isLit)
    if isLit and not flames then
        if not sky or not sky:alive() then makeSky() end
        flames = sky.transform:child(0).sceneObject:get(ParticleEmitter)
        flames.sceneObject.active = false               -- the cutscene's own are too high by now to be seen from below
        flames.prewarm = true
    end
    if not flames then return end
    flames.rate, flames.emits = math.max(few, many * math.exp((released - Time.game) / thins)), isLit
    if not flames.sceneObject.active then flames.sceneObject.active = true end
end

-- How many there are, those on their way along the shore too.
function feast.people() return people and #people.people or 0 end

-- Whether nobody is missing whom somebody who arrives there knows.
function feast.isWhole() return not isPlaying or arrived == places and people:isWhole() end

function feast.close()
    if people then goHome() end
    strings, released = {}, -math.huge
end

return feast
