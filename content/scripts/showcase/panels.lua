-- Five hundred guests who wander about, each with a sign over the head. A tapped one tells its number and fades.
local Panel = require "showcase.panel"
local panels <const> = HUDUberMeshUIUtils
local plate <const>, picture <const>, text <const>, button <const> = 1, 3, 4, 5

local eye, guests, byId = Scene.findObject("Eye").transform, {}, {}
local time, taps, areShown, turn = 0, 0, true, 0
local random = math.random
local wares <const> = { { "Fish", "鲜鱼", "fish" }, { "Tea", "热茶", "tea-1" }, { "Shells", "贝壳", "shell" }, { "Boats", "租船", "boat" }, { "Stars", "星星", "star" } }
local pictures = {}
local coats <const> = { "#C8563C", "#3F8A8C", "#E0B45A", "#6F7FB5", "#9DB35A", "#B56A86", "#E8DCC8" }

-- Those in front have faces.
local template, folk <const> = Asset.load("showcase/guest", ObjectTemplate), { "sailor", "keeper", "fisher", "gardener" }
for i = 1, 500 do
    local column, row = (i - 1) % 25, (i - 1) // 25
    local isNear = row < 8 and math.abs(column - 12) < 4 + row * 0.7
    local body = (isNear and Asset.load("people/" .. folk[i % #folk + 1], ObjectTemplate) or template):instantiate()
    if isNear then body:get(Animator):play("Walk") else body:get(MeshRenderer).values:setColour("_Color", coats[i % #coats + 1]) end
    local head = SceneObject("Head", body.transform).transform
    head.localPosition = { 0, 2.05, 0 }
    guests[i] = {
        body = body.transform, head = head, ware = wares[i % #wares + 1],
        x = column * 3 - 36 + random(), z = row * 3 - 4 + random(), pace = 0.3 + random() * 0.4
    }
end
LC_WorldManager.Instance:SetPlayer(guests[13].body)     -- signs are as large as they are near to it

local panel = Panel("Panels", "signs", "taps", "last")
panel:set(3, "none")

local function hang(guest)
    local id = panels.AddMeshUI(guest.head, 1)
    guest.id, byId[id] = id, guest
    panels.SetText(id, text, guest.ware[1])
    if id % 3 == 0 then panels.SetActiveMask(id, 31) end            -- all but the button, the sixth node
    if pictures[guest.ware[3]] then panels.SetImage(id, picture, pictures[guest.ware[3]]) end
end

local function begin()
    panels.InitMeshuiMgr(function(id, node)
        taps = taps + 1
        panel:set(3, byId[id].ware[1] .. (node == button and ", button" or ""))
        panels.Fade(id, 0.2, 1, 0.8)
        panels.SetPanelPriority(id, 1)                              -- and in front of all others from now on
    end)
    panels.SetScene3DMode(true)
    panels.SetHud3DDistConfig(0.5, 1.7, 15)           -- those farther away fade
end

local isBegun, isLoading
local function load()
    isLoading = true
    for _, ware in ipairs(wares) do
        UT_ResourceUtils.LoadUObjectToID("sign-" .. ware[3] .. ".sprite", 2, function(loaded)
            pictures[ware[3]] = loaded
            for _, guest in ipairs(guests) do if guest.id and guest.ware == ware then panels.SetImage(guest.id, picture, loaded) end end
        end)
    end
end

function Update(delta)
    time = time + delta
    if not isBegun and CountWords() >= 0 then isBegun = true; begin() end
    local count = 0
    for i, guest in ipairs(guests) do
        local angle = time * guest.pace + i
        guest.body.position = { guest.x + 0.9 * math.sin(angle), 0, guest.z + 0.9 * math.cos(angle * 1.3) }
        guest.body.eulerAngles = { 0, math.deg(math.atan(math.cos(angle), -1.3 * math.sin(angle * 1.3))), 0 }
        if guest.id then count = count + 1 elseif areShown and panels.IsReady() then hang(guest) end
    end
    if panels.IsReady() and not isLoading then load() end
    if Input.wentDown(Key.space) then
        areShown = not areShown
        for _, guest in ipairs(guests) do
            if guest.id then panels.RemoveMeshUI(guest.id) end
            guest.id = nil
        end
    end
    -- Now and then a sign speaks the other language.
    turn = turn % #guests + 1
    local one = guests[turn]
    if one.id then panels.SetText(one.id, text, one.ware[math.floor(time / 6) % 2 + 1]) end
    if Input.wentDown(Key.mouseLeft) then TapPanel(Input.mousePosition.x, Input.mousePosition.y) end
    local step = (Input.isDown(Key.w) and 1 or 0) - (Input.isDown(Key.s) and 1 or 0)
    if step ~= 0 then eye.position = eye.position + eye.forward * (step * 6 * delta) end
    panel:set(1, count)
    panel:set(2, taps)
end
