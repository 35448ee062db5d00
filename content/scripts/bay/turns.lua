-- For many of whom few are busy at a time. Whoever is busy gets a call in every frame, and all others take turns: each gets one once in so many frames, or
-- sooner if frames are slow.
--     local all = turns.new(4)          frames
--     all:add(one)
--     all:each(delta, function(one, seconds)      in each frame. This is the call; the seconds are those since his last one
--         return one.isMoving                     whether he is busy now
--     end)
--     all:wake(one)                     something has begun: he is busy until a call says otherwise
--     all:remove(one)
local turns = { longest = 0.3 }                         -- seconds that anybody waits
turns.__index = turns

function turns.new(frames)
    return setmetatable({
        frames = frames,                                -- in so many frames each has one turn
        frame = 0,                                      -- the number of this frame
        time = 0,                                       -- seconds
        all = {},                                       -- in the order in which they take turns
        busy = {},                                      -- who is busy: true, or the number of the frame in which his turn made him so
        called = {},                                    -- when each had his last call
        busyNow = {},                                   -- a copy of "busy" for a frame, as a list
    }, turns)
end

function turns:add(one)
    self.all[#self.all + 1] = one
    self.busy[one], self.called[one] = true, self.time
end

function turns:wake(one)
    local isRemoved = not self.called[one]
    if self.busy[one] or isRemoved then return end
    self.busy[one], self.called[one] = true, self.time
end

function turns:remove(one)
    self.busy[one], self.called[one] = nil, nil
    for number, other in ipairs(self.all) do
        if other == one then return table.remove(self.all, number) end
    end
end

function turns:each(delta, step)
    local all, busy, called = self.all, self.busy, self.called
    local period = math.max(1, math.min(self.frames, turns.longest // math.max(delta, 0.001)))      -- frames from one turn to the next
    local time, frame = self.time + delta, self.frame + 1
    self.time, self.frame = time, frame

    -- With a period of 4, every fourth has his turn, and in the next frame their neighbours. They come from the last to the first: so nobody misses his
    -- turn when a step removes somebody.
    for number = #all - frame % period, 1, -period do
        local one = all[number]
        if one and not busy[one] then
            local passed = time - called[one]
            called[one] = time
            local isBusy = step(one, passed)
            local isRemoved = not called[one]           -- the step may have done that
            if isBusy and not isRemoved then busy[one] = frame end
        end
    end

    local busyNow, count = self.busyNow, 0              -- steps may change "busy"
    for one, since in next, busy do
        if since ~= frame then                          -- else he has just had his call
            count = count + 1
            busyNow[count] = one
        end
    end
    for number = 1, count do
        local one = busyNow[number]
        busyNow[number] = false
        if busy[one] then
            local passed = time - called[one]
            called[one] = time
            if not step(one, passed) then busy[one] = nil end
        end
    end
end

return turns
