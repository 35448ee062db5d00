-- What those who make and test the game open over it with one key: the log, live figures of the game, and a board of commands with a search. A game in the
-- hands of players has none of it: "GMCallback" isn't there. What the commands ask of the scripts stands here, too.
local tools = {
    isFlying = false,                                   -- the free camera is in use
    isOpen = false,                                     -- the panels are
}
if not GMCallback then
    function tools.update() end
    return tools
end
local keys, eye, hero, ui = require "bay.keys", require "bay.eye", require "bay.hero", require "bay.ui"
local coast, people, bag, feast = require "bay.coast", require "bay.people", require "bay.bag", require "bay.feast"
local day = require "bay.day"
local commands = require "tools.commands"

local isFilled = false                                  -- whether the board has its commands
local whereSign                                         -- says where she is
local hiddenCamera                                      -- the camera of the panels, while a command has switched it off: it is on again in the next frame

-- The free camera.
local cameraNumber <const> = 3                          -- among the virtual ones
local speed <const> = 8                                 -- metres a second
local fastSpeed <const> = 40
local degreesByMouse <const> = 0.16
local x, y, z = 0, 0, 0                                 -- where it is
local yaw, pitch = 0, 0                                 -- degrees

-- ---- what commands ask for ----

-- A function that prints a text.
local function printing(text) return function() print(text) end end

GameLogic = GameLogic or {}                             -- the title has functions there, too

-- Shows where she is, all the time, or stops that: flag is 1 or 0.
function GameLogic.OpenOldGMCallBack(flag)
    if not whereSign then
        local canvas = ui.canvas("Player's figures", 70)
        whereSign = ui.sign(canvas.transform, 20, 1200)
    end
    whereSign.isShown = flag == 1
    if flag == 0 then whereSign.set "" end
end

-- How many of a kind are in use, by the numbers that the table of figures has for them. None waits in a pool: a figure is made for whoever comes.
local counts <const> = {
    [2] = function() return people.count(false) end,    -- those who live here
    [3] = function() return people.count(true) + 1 end, -- players, and she is one
    [20] = feast.people,
}
function GetUnitNowCount(kind) return counts[kind] and counts[kind]() or 0 end
function GetUnitPoolCount() return 0 end

-- The camera leaves her, and goes where the keys lead it, or comes back to her: flag is 1 or 0.
function GameLogic.OpenGMCameraCallBack(flag)
    tools.isFlying = flag == 1
    local place = Camera.main.transform
    x, y, z = place.position.x, place.position.y, place.position.z
    yaw, pitch = place.eulerAngles.y, place.eulerAngles.x
    if pitch > 180 then pitch = pitch - 360 end
end

GMGlobalMock = printing "Nothing in the town waits for a server that could be mocked"
CloseQualityFilter = printing "The town filters nothing by quality: the settings decide, and the player has them in the menu"
ControlTagerAvatarGM = printing "Only she can be led: everybody else in the town has a will of their own"
LC_NpcDialogHelper = { TriggerDialog = function(number) if not people.talk(number) then print("Nobody with the number " .. number .. " is in sight") end end }
LC_BecomeStrongerHelper = {}
function LC_BecomeStrongerHelper:ShowPowerDetail() print("She has " .. bag.tell()) end

-- A command that switches a weather on or off; what it returns stands in the log. It asks "bay.day", which would take back at once what somebody else
-- switches.
local function weather(kind)
    return function(isOn)
        if day.isShared then return "Where others are, everybody has the same weather" end
        day.hold(day.times[day.chosen "time"], isOn and kind or "clear")
    end
end
commands.own.SetRainy, commands.own.SetSnow = weather "rain", weather "snow"

-- The commands read these.
enum_SceneShowLayer = { SSL_MAIN = 1 }
__ProtoVersion = "1"

-- And they call these functions through "LA_LuaBridge", by both names.
local services = { NW_NetworkManager = {}, LC_SceneManager = {} }

function services.NW_NetworkManager.SendMessageToGameServer(key, value)
    print(("No game server in the town takes messages by name: %s = %s stays here"):format(key, value))
end

function services.NW_NetworkManager.SendReconnectReq()
    local server = NW_VUVNetworkManager.Instance:GetGameServerAddress()     -- "IsConnected" is true even before the first try
    if server and #server > 0 then NW_VUVNetworkManager.Instance:ReConnected() else print "The game isn't connected to a server" end
end

-- The places of the coast count as scenes.
function services.LC_SceneManager.ShowScene(_, wanted)
    hiddenCamera = LC_WorldManager.Instance.m_kUICamera     -- the command switches it off; here it is the same for all places
    local name = wanted.m_kSceneResName
    if not coast.stops[name] then return print("There is no " .. name .. "; there are " .. table.concat(coast.places, ", ")) end
    coast.travel(name)
end

LA_LuaBridge.Instance.DoLuaSingletonFuncImpl = function(singleton, method, arguments)
    local service = services[singleton]
    if not service or not service[method] then return print(("The town has no %s.%s"):format(singleton, method)) end
    return service[method](arguments[1], arguments[2], arguments[3])
end

-- ---- the panels ----

-- Opens or closes all panels at once; those that are there already only come back. Log and figures may be open from before a restart;
-- the calls for these two also close them.
function tools.switch()
    tools.isOpen = not tools.isOpen
    if ConsolePanel.IsOpen() ~= tools.isOpen then GMCallback.ShowLogPanel() end
    if GMProfilerPanel.IsOpen() ~= tools.isOpen then GMCallback.OpenProfilerPanel() end
    if not isFilled then
        isFilled = true
        return commands.fill()                          -- and the board is shown
    end
    if tools.isOpen then GMPanel.Instance:Show(nil) else GMPanel.Instance:Hide() end
end

local function fly(delta)
    local right, ahead = keys.way()
    local metres = (keys.isDown "Hurry" and fastSpeed or speed) * delta
    if Input.isDown(Key.mouseRight) then
        yaw = yaw + Input.mouseMovement.x * degreesByMouse
        pitch = math.max(-89, math.min(89, pitch - Input.mouseMovement.y * degreesByMouse))
    end
    local heading, down = math.rad(yaw), math.rad(pitch)
    x = x + (right * math.cos(heading) + ahead * math.sin(heading) * math.cos(down)) * metres
    z = z + (ahead * math.cos(heading) * math.cos(down) - right * math.sin(heading)) * metres
    y = y - ahead * math.sin(down) * metres
    eye.showFrom(cameraNumber, { x, y, z }, { pitch, yaw, 0 })
end

function tools.update(delta)
    if keys.went "Tools" then tools.switch() end
    if hiddenCamera then
        hiddenCamera.sceneObject.active = true
        hiddenCamera = nil
    end
    if tools.isFlying then fly(delta) end
    if whereSign and whereSign.isShown then
        whereSign.set(("x %.1f   y %.1f   z %.1f   face %d°   %.1f m/s"):format(hero.x, hero.y, hero.z, hero.face % 360 // 1, hero.speed))
        whereSign.at(Screen.width / 2, 24)
    end
end

return tools
