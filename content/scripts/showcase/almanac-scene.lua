-- The almanac shows its pages in turn, until somebody takes the mouse.
local almanac, bag, windows, guide = require "bay.almanac", require "bay.bag", require "bay.windows", require "bay.guide"

bag.init()
almanac.init()
almanac.open()

local time, page, isTaken = 3, 3, false                 -- first the months again, without the hint

function Update(delta)
    windows.update(delta)
    almanac.update(delta)
    isTaken = isTaken or Input.mouseMovement.x ~= 0 or #Input.touches > 0
    time = time + delta
    if isTaken or time < 6 then return end
    time, page = 0, page % 3 + 1
    guide.leave()
    almanac.choose(page)
end
