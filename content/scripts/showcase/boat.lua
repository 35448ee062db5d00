-- A boat that rocks on the water and slowly turns round its anchor. The scene says how far and how fast.
local Boat = {
    ExportConfigs = {
        reach = { export = "pod", type = "number" },        -- metres
        seconds = { export = "pod", type = "number" }       -- for one round
    }
}
Boat.__index = Boat

function Boat.New(name, object)
    return setmetatable({ reach = 1, seconds = 60 }, Boat)
end

function Boat:OnLoad()
    self.anchor = self.transform.position
end

function Boat:update(time)
    local angle = time / self.seconds * 2 * math.pi
    self.transform.position = self.anchor + Vector3(math.cos(angle) - 1, 0.04 * math.sin(time * 1.3), math.sin(angle)) * self.reach
    self.transform.eulerAngles = { 2 * math.sin(time), 40 - math.deg(angle), 3 * math.sin(time * 0.7) }
end

return Boat
