-- Many of whom few are busy at a time: each is asked once in so many frames, sooner if these are slow, and whoever is busy in every one.
--     local all = turns.new(4)
--     all:add(one)
--     all:each(delta, function(one, passed) return one.isMoving end)       seconds since he was asked last; whether he is busy now
--     all:wake(one)                     something has begun: he is busy until he says otherwise
--     all:remove(one)
local turns = { longest = 0.3 }                         -- seconds that anybody waits
turns.__index = turns

function turns.new(frames)
    return setmetatable({
        frames = frames, frame = 0, time = 0,
        all = {},                                       -- in the order in which they take turns
        busy = {},                                      -- who is asked in every frame: true, or the frame in which he became so
        asked = {},                                     -- when each was asked last
        now = {},                                       -- the busy ones of this frame
    }, turns)
end

function turns:add(one)
    self.all[#self.all + 1] = one
    self.busy[one], self.asked[one] = true, self.time
end

function turns:wake(one)
    if self.busy[one] or not self.asked[one] then return end            -- whoever has gone stays so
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
    local frames = math.max(1, math.min(self.frames, turns.longest // math.max(delta, 0.001)))
    local time, frame = self.time + delta, self.frame + 1
    self.time, self.frame = time, frame
    for number = #all - frame % frames, 1, -frames do           -- from the end: who goes meanwhile makes nobody else wait
        local one = all[number]
        if one and not busy[one] then
            local passed = time - asked[one]
            asked[one] = time
            if step(one, passed) and asked[one] then busy[one] = frame end
        end
    end
    local now, count = self.now, 0                              -- a list of their own: steps may wake others, and end themselves
    for one, since in next, busy do
        if since ~= frame then
            count = count + 1
            now[count] = one
        end
    end
    for number = 1, count do
        local one = now[number]
        now[number] = false
        if busy[one] then
            local passed = time - asked[one]
            asked[one] = time
            if not step(one, passed) then busy[one] = nil end
        end
    end
end

return turns
