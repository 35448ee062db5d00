-- What test farms ask of a game that was started with "tq5ml".
local mock = {}

-- The town looks the same on every machine: there is nothing to choose.
function mock.SetQualityLevel(levels) print("quality level " .. levels[1]) end

-- Nothing in the town is tied to the edges of the screen by hand.
function mock.UpdateAnchorPos() end

return mock
