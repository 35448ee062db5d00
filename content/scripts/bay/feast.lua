-- The feast on the mole, far out in the harbour: two thousand people. From the town they are small; whoever comes near sees no difference.
local crowd = require "bay.crowd"

local feast = { x = 2, y = 1.3, z = -92, count = 2200 }
local length <const>, width <const>, strollers <const>, each <const> = 148, 10.4, 40, 120       -- metres, metres, those who walk about, how many come in a frame
local landing <const>, clear <const> = { x = -32, z = -87.2 }, 4.2       -- where the boat puts in, and how much room there is
local people, walking, arrived = nil, {}, 0

-- Side by side, but not in rows.
local function arrive()
    local number = arrived
    arrived = arrived + 1
    local columns = math.ceil(math.sqrt(feast.count * length / width))
    local column, row, rows = number % columns, number // columns, math.ceil(feast.count / columns)
    local x = feast.x + ((column + 0.5 + 0.7 * (math.random() - 0.5)) / columns - 0.5) * length
    local z = feast.z + ((row + 0.5 + 0.6 * (math.random() - 0.5)) / rows - 0.5) * (width - 1.6) - 0.8
    if (x - landing.x) ^ 2 + (z - landing.z) ^ 2 < clear ^ 2 then return end
    people:add(x, feast.y, z, math.random(-50, 50) + (math.random(4) == 1 and 180 or 0), math.random(5) < 3 and "wave" or "idle")
end

-- Those who go one way keep off those who come back.
local function lane(way) return width / 2 - 0.6 - way * 0.35 end

local function stroll(one, delta)
    one.x = one.x + one.way * 1.2 * delta
    one.z = one.z + math.max(-delta, math.min(delta, feast.z + lane(one.way) - one.z))
    if math.abs(one.x - feast.x) > length / 2 then one.way = -one.way end
    one.turn = one.way * 90
    if one.picture then one.picture:Place(one.x, one.y, one.z, one.turn, one.size) end
    if one.figure then
        one.figure.transform.position = { one.x, one.y, one.z }
        one.figure.transform.eulerAngles = { 0, one.turn, 0 }
    end
end

function feast.init()
    Asset.load("town/mole", ObjectTemplate):instantiate()
    people = crowd.open()
    for number = 1, strollers do
        local way = number % 2 * 2 - 1
        local one = people:add(feast.x + (number / strollers - 0.5) * length, feast.y, feast.z + lane(way), 90, "walk")
        one.way = way
        walking[number] = one
    end
end

-- X and z: who looks from near by. Guest: who walks there, if anybody does.
function feast.update(delta, x, z, guest)
    if not people then return end
    for _ = 1, math.min(each, feast.count - arrived) do arrive() end
    for _, one in ipairs(walking) do stroll(one, delta) end
    people:update(x, z)
    if guest then people:letPass(guest, delta) end
end

function feast.close()
    if people then people:close() end
    people, walking, arrived = nil, {}, 0
end

return feast
