-- Many of whom few are busy at a time: each is asked once in so many frames, sooner if frames are slow, and whoever is busy in every frame.
--     local all = turns.new(4)
--     all:add(one)
--     all:each(delta, function(one, passed) return one.isMoving end)       seconds since he was asked last; whether he is busy now
--     all:wake(one)                     something has begun: he is busy until he says otherwise
--     all:remove(one)
local turns = { longest = 0.3 }                         -- seconds that anybody waits
turns.__index = turns

function turns.new(frames)
    return setmetatable({
        frames = frames,                                -- in so many frames each has one turn
        frame = 0,                                      -- the number of this frame
        time = 0,                                       -- seconds
        all = {},                                       -- in the order in which they take turns
        busy = {},                                      -- who is asked in every frame: true, or the number of the frame in which he became busy
        asked = {},                                     -- when each was asked last
        busyNow = {},                                   -- a list that is used again in each frame: who is busy at its beginning
    }, turns)
end

function turns:add(one)
    self.all[#self.all + 1] = one
    self.busy[one], self.asked[one] = true, self.time
end

function turns:wake(one)
    if self.busy[one] or not self.asked[one] then return end            -- whoever was removed isn't asked again
    self.busy[one], self.asked[one] = true, self.time
end

function turns:remove(one)
    self.busy[one], self.asked[one] = nil, nil
    for number, other in ipairs(self.all) do
        if other == one then return table.remove(self.all, number) end
    end
end

function turns:each(delta, step)
    local all, busy, asked = self.all, self.busy, self.asked
    local period = math.max(1, math.min(self.frames, turns.longest // math.max(delta, 0.001)))      -- frames from one turn to the next
    local time, frame = self.time + delta, self.frame + 1
    self.time, self.frame = time, frame
    -- Each frame begins at another number, and takes every so many-th. From the end: who is removed meanwhile makes nobody else wait.
    for number = #all - frame % period, 1, -period do
        local one = all[number]
        if one and not busy[one] then
            local passed = time - asked[one]
            asked[one] = time
            if step(one, passed) and asked[one] then busy[one] = frame end
        end
    end
    local busyNow, count = self.busyNow, 0                      -- a copy: a step may wake or remove somebody
    for one, since in next, busy do
        if since ~= frame then
            count = count + 1
            busyNow[count] = one
        end
    end
    for number = 1, count do
        local one = busyNow[number]
        busyNow[number] = false
        if busy[one] then
            local passed = time - asked[one]
            asked[one] = time
            if not step(one, passed) then busy[one] = nil end
        end
    end
end

return turns
