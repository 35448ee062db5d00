-- Every lantern is a message: it flies to the lighthouse, where the server is, and comes home when that has answered.
local Panel, messages = require "showcase.panel", require "messages"
local net = NW_VUVNetworkManager.Instance

local count <const>, everySecond <const>, flight <const>, life <const> = 500, 90, 1.1, 25
local enterWorld <const>, inWorld <const>, order <const>, letter <const> = 3, 4, 2, 700         -- what the practice game knows
local home <const>, tower <const> = { -8.5, 1.8, -8 }, { 10.4, 15.8, 3.4 }
local move, sin, pi = SetTransformPositionNOGC, math.sin, math.pi

-- ---- the lanterns

local lanterns, first = {}, Scene.findObject("Lantern", true)
for i = 1, count do
    local lantern = first:copy()
    local size = 0.28 + math.random() * 0.2
    lantern.transform.localScale = { size, size, size }
    lanterns[i] = { object = lantern, transform = lantern.transform, side = math.random() * 2 - 1, high = math.random() * 2 - 1, at = 0, way = 0 }
end

-- It waits at the tower until its message is confirmed.
local function fly(dt)
    local step = dt / flight
    for i = 1, count do
        local l = lanterns[i]
        if l.way ~= 0 then
            l.at = math.min(math.max(l.at + l.way * step, 0), 1)
            if l.at == 1 and l.isConfirmed then l.way = -1 end
            local at, bow = l.at, sin(l.at * pi)
            move(l.transform,
                home[1] + (tower[1] - home[1]) * at + l.side * (0.3 + bow * 1.4),
                home[2] + (tower[2] - home[2]) * at + bow * (2 + l.high * 2) + l.high * 0.3,
                home[3] + (tower[3] - home[3]) * at + l.side * l.high * 2 * bow)
            if at == 0 then l.way, l.object.active = 0, false end
        end
    end
end

local free = 0

-- None while all are on their way.
local function launch()
    free = free % count + 1
    local l = lanterns[free]
    if l.way ~= 0 then return false end
    l.at, l.way, l.isConfirmed, l.object.active = 0, 1, false, true
    return l
end

-- ---- messages: each has a number, and is sent again only while nobody has confirmed it

local number, confirmed, open, openCount, sentAt, trip = 0, 0, {}, 0, {}, 0

local function say(n)
    sentAt[n] = net:GetCurTime()
    net:SendMessage(letter, tostring(n))
end

local function write()
    number, openCount = number + 1, openCount + 1
    open[number] = launch() or {}
    say(number)
end

messages.on[letter] = function(body)
    local n = tonumber(body)
    if not open[n] then return end
    open[n].isConfirmed = true
    trip = trip + ((net:GetCurTime() - sentAt[n]) * 1000 - trip) * 0.05
    open[n], sentAt[n], openCount, confirmed = nil, nil, openCount - 1, confirmed + 1
end

-- ---- the list of servers, as the web service has it; one chooses from it

local servers, chosen = { { name = "this machine", address = Gate } }, 1

local function askForServers()
    local requests = HttpNetworkManager.Instance
    requests:SetAction(function(answer)
        for name, address in (answer.JsonData or ""):gmatch('"name":"(.-)","address":"(.-)"') do servers[#servers + 1] = { name = name, address = address } end
    end, "servers")
    requests:Get(ServerList, "list", "servers")
end

local function chosenAddress() return servers[chosen].address end

-- ---- the connection

local kcp, loss, state, isIn, wait, age, calls = true, 0, "", false, nil, 0, 0

local function command(words) net:SendMessage(order, words) end

local function login()
    state = "looking for it"
    net:SetToken("practice-ticket")
    net:ConnectToMicroServer({ chosenAddress() }, function(token)
        if token then net:ConnectToGameServer({ chosenAddress() }, "1", "practice") else wait = 2 end
    end, false)
end

net:SetConnectionSuccessfulCallback(function(result)
    if result == net.CONNECT_SUCCESS_REASON then return end
    state, isIn, wait = result == net.CONNECT_FAILED_REASON and "lost" or "no way in: " .. result, false, 2.5
end)

local function comeBack()
    RestartGate()
    if not net:IsAllowReconnect() then
        net:FIN()
        return login()
    end
    state = "coming back"
    net:SetGateReconnectServer()
end

messages.on[enterWorld] = function() net:SendMessage(enterWorld, "") end

messages.on[inWorld] = function()
    state, isIn, age = "connected", true, 0
    if loss > 0 then command(("loss %d%%"):format(loss)) end
    for n in pairs(open) do say(n) end
end

local function start()
    isIn = false
    net:UnInit()
    net:Init(false, kcp, false, false)
    login()
end

-- ---- what one sees and can do

local panel = Panel("A game server", "server", "connection", "transport",
    "messages a second", "there and back", "ping", "confirmed", "on their way", "service calls")
panel:link("KCP or TCP", function() kcp = not kcp start() end)
panel:link("Another server of the list", function() chosen = chosen % #servers + 1 start() end)
panel:link("Lose more packets (KCP)", function()
    loss = (loss + 10) % 50
    if isIn then command(("loss %d%%"):format(loss)) end
end)
panel:link("Send a thousand at once", function() if isIn then for _ = 1, 1000 do write() end end end)
panel:link("Let the server die", function() if isIn then command("die") end end)

local due, second, last, rate = 0, 0, 0, 0

local ways = require "showcase.hosts"

function Update(dt)
    fly(dt)
    ways.update()
    if not Gate then return end
    if wait then
        wait = wait - dt
        if wait <= 0 then wait = nil comeBack() end
    end
    if isIn then
        due, age = due + dt * everySecond, age + dt
        while due >= 1 do due = due - 1 write() end
        if age > life then age = 0 command("die") end
    end
    second = second + dt
    if second >= 0.5 then
        rate, last, second = (confirmed - last) / second, confirmed, 0
        if isIn then
            net:Ping()
            net:SendMicroMessage("EchoService", "say", "how are you", function(status) if status == RpcStatus.SUCCESS then calls = calls + 1 end end)
        end
    end
    panel:show(servers[chosen].name, state, kcp and ("KCP, %d%% lost"):format(loss) or "TCP",
        ("%.0f"):format(rate), ("%.0f ms"):format(trip), ("%.1f ms"):format(net:GetPing()), confirmed, openCount, calls)
end

-- While there is still somebody to hear what becomes of open calls.
function Close() net:UnInit() end

if ServerList then askForServers() end
if Gate then start() else state = "there is no practice gate beside this program" end
