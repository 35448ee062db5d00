-- A market where everybody is somebody else: friend, foe, seller. They talk, lose and regain health, and are chosen in turn.
local Panel, ui = require "showcase.panel", require "bay.ui"

local eye, people, guests = Scene.findObject("Eye").transform, {}, {}
local time, language, turn = 0, 1, 0
local random = math.random

-- Body, place, kind, side, then names, titles and guilds in both languages.
local cast <const> = {
    { "hero", 0, 0, ERoleType.Player, ECampRelation.FriendActive, { "Mira", "米拉" }, { "Just arrived", "初来乍到" }, { "Guests", "客人" }, says = { "Is this the market?", "这里是集市吗？" } },
    { "sailor", -3.25, 0, ERoleType.TeamMate, ECampRelation.FriendActive, { "Rosa", "阿红" }, { "Sailor", "水手" }, { "Quay", "码头" }, says = { "We leave with the wind.", "风来了我们就走。" } },
    { "fisher", -1.62, 0.5, ERoleType.Other, ECampRelation.EnemyPassive, { "Henk", "老陈" }, { "Fisher", "渔夫" }, { "Quay", "码头" }, says = { "Mind the third plank.", "小心第三块木板。" } },
    { "keeper", 1.62, 0, ERoleType.NormalNpc, ECampRelation.FriendPassive, { "Mrs Lin", "林嫂" }, shop = { "Tea and cakes", "茶和点心" }, says = { "Sit down first.", "先坐下。" } },
    { "sailor", 3.25, 0.1, ERoleType.Monster, ECampRelation.EnemyPassive, { "Old pirate", "老海盗" }, says = { "Arr.", "哈！" } },
}
local moods <const> = { "heart", "note", "surprise", "ask", "tea" }

local function makeHead(object, height)
    local head = SceneObject("Head", object.transform).transform
    head.localPosition = { 0, height, 0 }
    return head
end

local function plate(head, role, name, side)
    local id = HUD_Helper.ShowRoleHUD(head, 0.8, 0.6, 0, name, 0, role, side == ECampRelation.EnemyActive, false, side)
    HUD_Helper.HUDSetHeadHudTransform(id, head)
    return id
end

local panel = Panel("Plates", "shown", "tapped")
panel:set(2, "–")

local function tapped(name) return function() panel:set(2, name) end end

-- An element of the interface that keeps to one person; hundreds of them belong into plates.
local wanted = ui.plate(ui.canvas("Wanted", -1).transform, 0, 0, 132, 40, "#C8563C", { 0.5, 0.5 })
local wantedWord = ui.label(wanted.transform, 20, 0, 6, 132, ui.paper, TextAlign.centre)

local function write()
    for _, one in ipairs(people) do
        local id, role = one.id, one.role
        HUD_Helper.HUDSetName(id, role[6][language])
        HUD_Helper.HUDSetTitle(id, role[7] and role[7][language] or "")
        HUD_Helper.HUDSetGuildName(id, role[8] and role[8][language] or "")
        if role.shop then HUD_Helper.ShowNpcShopHUD(id, role.shop[language], "coin", tapped "shop") end
    end
    HUD_Helper.HUDSetStallDisplayText(people.stall, language == 1 and "Fresh fish" or "鲜鱼", "stall_bg", "stall_icon", tapped "stall")
    wantedWord.text = language == 1 and "Wanted" or "悬赏"
end

for i, role in ipairs(cast) do
    local object = Asset.load("people/" .. role[1], ObjectTemplate):instantiate()
    local head = makeHead(object, 1.95)
    people[i] = { transform = object.transform, head = head, role = role, id = plate(head, role[4], "", role[5]), health = 0.8 }
    HUD_Helper.HUDSetShowHpBar(people[i].id, true)
end
local pirate = people[5]
LC_WorldManager.Instance:SetPlayer(people[1].transform)
HUD_Helper.HUDSetIsGvG(pirate.id, true)
HUD_Helper.HUDSetCommanderOrMarkIcon(pirate.id, "star")
HUD_Helper.HUDChangeTitleIcon(people[2].id, "star")
HUD_Helper.HUDChangeNewbieIcon(people[1].id, "shell")
HUD_Helper.HUDChangeGuildIcon(people[3].id, "pearl", "Guild1", "#FFFFFF", "#FFFFFF")
people.stall = plate(makeHead(Scene.findObject "Stall", 0), ERoleType.Stall, "", ECampRelation.FriendActive)
write()

local bind = wanted.sceneObject:add(UI_UnitBind)
bind.yOffset = 1.1
bind:BindUnitTransoform(pirate.head, people[1].transform, Camera.main, nil)
HUD_Helper.HUDKeepFree(wanted.rect)

-- What is thrown goes along a curve, and its glow keeps to it.
local flight = Scene.findObject "Thrown":add(CP_BezierMove)

local function throw(from, to)
    local a, b = from.position, to.position
    local function land() flight.transform.position = { 0, -5, 0 } end
    flight:SetInfo(1.1, Vector3(a.x, 1.4, a.z), Vector3((a.x + b.x) / 2, 4, (a.z + b.z) / 2), Vector3(b.x, 0.9, b.z), land)
end

-- Somebody is busy, somebody is about to speak, and the pirate has a fight that he loses now and then.
local function fight(speaker)
    HUD_Helper.HUDSetSkillDisplayText(people[3].id, speaker ~= people[3] and turn % 3 == 1 and (language == 1 and "Mends a net" or "补渔网") or "")
    HUD_Helper.HUDSetBubble(people[2].id, speaker ~= people[2] and turn % 4 == 0 and 1 or 0)
    HUD_Helper.HUDUpdateByMonsterStatus(pirate.id, turn % 2 == 0 and EMonsterBattleStatus.Battle or EMonsterBattleStatus.Normal)
    HUD_Helper.HUDSetDeath(pirate.id, turn % 4 == 0)
    throw(speaker.transform, (speaker == pirate and people[1] or pirate).transform)
end

-- Somebody speaks, somebody has a mood, and the next one is chosen.
local function act()
    turn = turn + 1
    local speaker, feels, chosen = people[turn % #cast + 1], people[(turn + 4) % #cast + 1], people[(turn + 2) % #cast + 1]
    for _, one in ipairs(people) do
        HUD_Helper.HUDClearBubbleTexts(one.id)
        HUD_Helper.HUDSetIsSelected(one.id, one == chosen, 175, 350, -198)
        if one.emoji then HUD_Helper.StopEmoji(one.emoji) end
        one.emoji = nil
    end
    fight(speaker)
    HUD_Helper.HUDSetBubbleText(speaker.id, speaker.role.says[language], 0)
    if not feels.role.shop then feels.emoji = HUD_Helper.ShowEmoji(feels.head, moods[turn % #moods + 1], 0) end
    HUD_Helper.HUDSetChantString(people[1].id, turn % 3 == 0 and speaker ~= people[1] and (language == 1 and "Skipping a stone" or "打水漂") or "")
end

local coats <const> = { "#C8563C", "#3F8A8C", "#E0B45A", "#6F7FB5", "#9DB35A", "#B56A86" }

local function crowd()
    local guest = Asset.load("showcase/guest", ObjectTemplate)
    for i = 1, 500 do
        local body = guest:instantiate()
        body.transform.position, body.transform.eulerAngles = { random() * 60 - 30, 0, random() * 50 + 8 }, { 0, random(360), 0 }
        body:get(MeshRenderer).values:setColour("_Color", coats[i % #coats + 1])
        guests[#guests + 1] = plate(makeHead(body, 1.95), ERoleType.Other, "Guest " .. #guests + 1, ECampRelation.FriendActive)
    end
end

local next, spyglass = 0, Scene.findObject("Spyglass", true)
function Update(delta)
    spyglass.active = Input.isDown(Key.z)
    time, next = time + delta, next - delta
    if next < 0 then next = 3; act() end
    for i, one in ipairs(people) do
        local role, angle = one.role, time * 0.5 + i
        one.transform.position = { role[2] + 0.12 * math.sin(angle), 0, role[3] + 0.1 * math.cos(angle * 1.3) }
        one.transform.eulerAngles = { 0, 180 + 30 * math.sin(angle * 0.7), 0 }
        one.health = 0.55 + 0.45 * math.sin(time * 0.4 + i * 2)
        HUD_Helper.ChangeHUDNumberValue(one.id, 1, math.floor(one.health * 50) / 50)
    end
    HUD_Helper.HUDChantProgressChange(people[1].id, 1 - next / 3)
    if Input.wentDown(Key.space) then crowd() end
    if Input.wentDown(Key.l) then language = 3 - language; write() end
    if Input.wentDown(Key.mouseLeft) then HUD_Helper.HUDTryClick { Input.mousePosition.x, Input.mousePosition.y, 0 } end
    local step = (Input.isDown(Key.w) and 1 or 0) - (Input.isDown(Key.s) and 1 or 0)
    if step ~= 0 then eye.position = eye.position + eye.forward * (step * 6 * delta) end
    panel:set(1, #people + 1 + #guests)
end
