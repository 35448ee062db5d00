-- The almanac shows its pages in turn, until somebody takes the mouse.
local almanac, bag, windows, guide = require "bay.almanac", require "bay.bag", require "bay.windows", require "bay.guide"

bag.init()
almanac.init()
almanac.open()

Scene.findObject("Windows"):get(Canvas).referenceSize = { 1360, 765 }          -- it is all there is to see
local window <const> = UIWindowManager.Instance:GetTopWindow()
local time, page, isTaken = 6, 2, false                 -- first the sky

function Update(delta)
    windows.update(delta)
    almanac.update(delta)
    isTaken = isTaken or Input.mouseMovement.x ~= 0 or #Input.touches > 0
    if not isTaken then window:SetInitPos(0.5, 0.54) end
    time = time + delta
    if isTaken or time < 6 then return end
    time, page = 0, page % 3 + 1
    guide.leave()
    almanac.choose(page)
end
