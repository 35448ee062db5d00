-- How far away a host is, and through whom: echoes, connections, and every step of the way. What is found is also reported to whoever makes the game.
local Panel = require "showcase.panel"

local hosts <const> = { { "127.0.0.1", tonumber(Gate and Gate:match ":(%d+)$" or 80) }, { "example.com", 443 } }
local ways, at, steps, isBusy = {}, 1, 0, false
local panel = Panel("The way to a host", "host", "echo", "connection", "reports")
local fixed <const> = 4

local function time(result) return result.IsSuccess and ("%.0f ms"):format(result.AverageTime) or "none" end

local function measure()
    if isBusy then return end
    isBusy = true
    local host, port = hosts[at][1], hosts[at][2]
    for line = 2, fixed + steps do if line ~= fixed then panel:set(line, "") end end
    panel:set(1, host)
    local shown = 0
    NetworkProbe.Ping(host, 4, function(result) panel:set(2, time(result)) end)
    NetworkProbe.TcpPing(host, port, 4, function(result) panel:set(3, time(result)) end)
    NetworkProbe.Trace(host, function(hop)
        shown = shown + 1
        if shown > steps then steps = shown; panel:line(tostring(shown)) end
        panel:set(fixed + shown, hop.IsTimeout and "*" or ("%s  %d ms"):format(hop.Address, hop.RoundTripTime))
    end, function() isBusy = false end)
end

panel:link("Again", measure)
panel:link("To another host", function()
    if isBusy then return end
    at = at % #hosts + 1
    measure()
end)
panel:move(1920 - 32 - 308, 32)
measure()

function ways.update() panel:set(4, Reports and Reports() or "not collected") end

return ways
