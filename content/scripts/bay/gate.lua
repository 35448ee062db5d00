-- The barrier before the bridge to the headland. While it is down nobody passes, and all ways lead elsewhere.
-- The town lets it rise again once nobody is near, and "things.recall" tells it so: "people/doors.txt".
local things, ways, sight = require "bay.things", require "bay.ways", require "bay.sight"

local gate = {}
local cellGroup <const> = 1                             -- the number that the cells of the ground below the barrier have together
local blockLevel <const> = 2                            -- how much the barrier stops of what flies
local doorNumber <const> = 200                          -- of the barrier, among the doors in "people/doors.txt"
local degreesUp <const> = 82                            -- of the beam

function gate.init()
    local object = Scene.findObject("Barrier")
    if not object then return end
    local beam = object.transform:find("Beam")
    local stop = object.transform:find("Stop").sceneObject              -- nobody gets through this while it is active
    local place = object.transform:toWorld { 1.7, 0, 0 }
    -- "Down" is how far the beam is down, from 0 to 1, and "wants" how far it is to be.
    local thing = { number = doorNumber, place = place, height = 1.5, reach = 2.6, wants = 0, down = 0 }
    local cells = {}
    for along = -0.2, 3, 0.4 do                         -- metres along the beam
        local at = object.transform:toWorld { along, 0, 0 }
        cells[#cells + 1] = { x = at.x, y = at.y, z = at.z }
    end
    TqSpace.SyncAirWallPoints(cellGroup, cells, true)

    -- A click counts where the beam is now: nobody who clicks on the free bridge means the barrier.
    local function mark(isDown)
        local at, turn = object.transform:toWorld { isDown and 1.4 or 0, 0, 0 }, object.transform.eulerAngles.y
        if isDown then sight.addPlace(thing, at, 1.2, 3, 0.2, turn)     -- metres: its height, breadth and depth
        else sight.addPlace(thing, at, 4, 0.3) end
    end

    function thing:says() return self.wants == 0 and "lower" or "raise" end
    function thing:use()
        self.wants = 1 - self.wants
        things.onDoor(self.number, self.wants == 1)     -- for the town it is a door, which counts as open while the beam is down
    end
    -- Returns whether the beam still moves.
    function thing:update(delta)
        local isDown = self.wants == 1
        if isDown ~= stop.active then
            stop.active = isDown
            mark(isDown)
            if isDown then TqSpace.AddAirWall(cellGroup, blockLevel) else TqSpace.RemoveAirWall(cellGroup) end
            ways.findAnew()
        end
        if math.abs(self.wants - self.down) < 0.001 then return false end
        self.down = self.down + (self.wants - self.down) * math.min(1, delta * 4)
        beam.localEulerAngles = { 0, 0, degreesUp * (1 - self.down) }
        return true
    end
    things.add(thing)
    mark(false)
end

return gate
