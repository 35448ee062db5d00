-- Five ways to lead the picture, one after another: behind a boat, round a place, along a path and back, through the town,
-- where walls are in the way, and as an animation says.
local Panel, town, room = require "showcase.panel", require "showcase.town", require "bay.room"

local names <const> = { "Follows a boat", "Turns round a place", "Runs along a path", "Gives way to walls", "Swoops over the pier" }
local seconds <const> = { 9, 8, 12, 14, 8 }
local panel = Panel "Cameras"
local boat, carried = Scene.findObject "Boat".transform, Scene.findObject "Carried".transform
local swoop = Asset.load("showcase/swoop", ObjectTemplate):instantiate():get(CA_CameraAnim)
local way, sights = Scene.findObject "Way", Scene.findObject "Sights"
-- Where the lantern is carried: up from the pier, past the tea house and back.
local stops <const> = { { 2, 2.7, -4 }, { 2, 2.7, 1 }, { 6, 2.7, 2.6 }, { 1.5, 2.7, 3.5 }, { 1.5, 5.6, 15 }, { 1.5, 2.7, 3.5 }, { -6, 2.7, 3 }, { 2, 2.7, 1 } }
local marks, cameras, track, shot, passed, time, away = {}, nil, CA_TrackManager.Instance, 0, 0, 0, 8

-- What is set after a transition is reached while the picture goes over.
local function begin(number)
    local before = shot
    shot, passed = number, 0
    for i, mark in ipairs(marks) do mark(i == number) end
    if before == 5 then swoop:Release() end
    if number == 5 then return swoop:ActiveCamera(0, seconds[5], nil) end
    if number == 3 then return cameras:LiveVirtualCamera(3) end
    if before ~= 3 then cameras:TransitionLuaVirtualCamera(2) end
    cameras:LiveVirtualCamera(1)
    if number == 2 then cameras:SetLuaVirtualCameraFollowDefine(Vector3(5.5, 3.5, 5))
    else cameras:SetLuaVirtualCameraFollow(number == 1 and boat or carried) end
    cameras:SetLuaVirtualCameraOffset(0, number == 1 and 2.5 or 0, 0)
    cameras:SetLuaVirtualCameraDamping(0.8, 0.5, 1.2)
end

local function aim(yaw, pitch, distance)
    local view = cameras:GetLuaVirtualCameraPOV()
    view.yaw, view.pitch = yaw, pitch
    cameras:SetLuaVirtualCameraDistance(distance)
    panel:set(1, ("%.1f m"):format(distance))
end

local function carry()
    local at = time * 0.35 % #stops
    local from, to, share = stops[at // 1 + 1], stops[(at // 1 + 1) % #stops + 1], at % 1
    carried.position = { from[1] + (to[1] - from[1]) * share, from[2] + (to[2] - from[2]) * share, from[3] + (to[3] - from[3]) * share }
end

local function sail()
    local angle = time / 80 * 2 * math.pi - 0.1
    boat.position = { 2 + 27 * math.cos(angle), 0, -42 + 13 * math.sin(angle) }
    boat.eulerAngles = { 0, math.deg(math.atan(-27 * math.sin(angle), 13 * math.cos(angle))), 0 }
end

local function fly()
    local share = math.min(1, passed / (seconds[3] - 2))
    share = share * share * (3 - 2 * share)
    local eye = cameras:GetVirtualCameraGo(3).transform
    local from, to = track:EvaluateMove(share), track:EvaluateTarget(share)
    local dx, dy, dz = to.x - from.x, to.y - from.y, to.z - from.z
    eye.position, eye.eulerAngles = from, { -math.deg(math.atan(dy, math.sqrt(dx * dx + dz * dz))), math.deg(math.atan(dx, dz)), 0 }
end

-- Behind the lantern, as near as the walls want it.
local function squeeze(delta)
    local yaw, pitch = 200 + 70 * math.sin(time * 0.3), 14
    local round, up, from = math.rad(yaw), math.rad(pitch), carried.position
    local free = room(from, Vector3(-math.sin(round) * math.cos(up), math.sin(up), -math.cos(round) * math.cos(up)), 8)
    away = free < away and free or away + (free - away) * math.min(1, delta * 4)
    aim(yaw, pitch, away)
end

for number, name in ipairs(names) do marks[number] = panel:link(number .. "  " .. name, function() if cameras then begin(number) end end) end
panel:line "Distance"

town(function()
    cameras = Camera.main.sceneObject:get(CA_MainCamera).m_VirtualCameraNode
    track:RegMovePath(way)
    track:RegTargetPath(sights)
    begin(1)
end)

function Update(delta)
    time, passed = time + delta, passed + delta
    sail()
    carry()
    if not cameras then return end
    for number = 1, #names do
        if Input.wentDown(Key["digit" .. number]) then begin(number) end
    end
    if passed > seconds[shot] then begin(shot % #names + 1) end
    if shot == 1 then aim(boat.eulerAngles.y - 28 + 14 * math.sin(time * 0.21), 9, 17)
    elseif shot == 2 then aim(-40 + passed * 14, 12, 7)
    elseif shot == 3 then fly()
    elseif shot == 4 then squeeze(delta) end
end
