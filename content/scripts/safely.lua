-- Calls a function that somebody else has given, if there is one: an error in it is logged, and whoever calls goes on with the others.
--     local safely = require "safely"
--     for _, listener in ipairs(listeners) do safely(listener, value) end
local function report(problem) Log.error(debug.traceback(problem, 2)) end

return function(call, ...) if call then xpcall(call, report, ...) end end
