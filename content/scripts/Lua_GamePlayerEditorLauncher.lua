-- A role in an empty scene, without a login, to try skills on. The program calls the functions of "GameMain" below;
-- the panel on the left and the keys 1 to 4 do the same.
local Panel, figure, looks = require "showcase.panel", require "bay.figure", require "bay.looks"

GameMain = GameMain or {}

local launcher <const> = GamePlayerEditorLauncher.Instance
local models <const> = { "friend", "fisher", "keeper", "sailor", "watchman", "porter" }
local skills, effects = require "Lua_Config_SkillData", require "Lua_Config_EffectData"
local role, look, model, slots, playing, due, shown = nil, nil, "she", {}, nil, {}, {}
local time = 0

local panel = Panel("Skills", "role", "skill", "level", "slot")

-- The numbers of all skills, in their order.
local function numbers()
    local all = {}
    for number in pairs(skills) do all[#all + 1] = number end
    table.sort(all)
    return all
end

local function tell()
    local skill = skills[launcher.m_iSkillId]
    panel:show(model, skill and skill.name or "none", launcher.m_iSkillLv, launcher.m_iSkillSlot)
end

local function begin(number, level)
    local data = effects[number]
    if not data then return print("There is no effect " .. tostring(number)) end
    local face, from = role.transform.forward, role.transform.position
    local handle
    handle = RD_Utils.AllocGfx(data.name .. ".prefab", function(gfx)
        if not gfx then return print("The effect " .. data.name .. " is missing") end
        gfx.transform.position = from + face * data.ahead + Vector3(0, data.height, 0)
        gfx.transform.localScale = Vector3(1, 1, 1) * level
        if not data.seconds then RD_GfxManager.Instance:RegisterGfx(gfx, true, 0, 1) end
    end, 3)
    if data.seconds then shown[#shown + 1] = { handle = handle, ends = time + data.seconds } end
end

local function use(number, level)
    local skill = skills[number]
    if not skill then return print("There is no skill " .. tostring(number)) end
    if not role or playing then return end
    playing, launcher.m_iSkillId = { ends = time + skill.seconds, tool = skill.tool }, number
    tell()
    if skill.tool then role:wear("right", skill.tool) end
    role:play(skill.state, 1, true)
    for _, effect in ipairs(skill.effects) do due[#due + 1] = { at = time + effect[1], effect = effect[2], size = 1 + (skill.grows or 0) * (level - 1) } end
end

-- ---- what the program calls ----

function GameMain.Init(isTest, user, server, roleType, scene, x, y, z)
    print(("%s is here as role %d, without %s"):format(user, roleType, server))
    if scene ~= "" then Scene.load(scene, SceneMode.add) end
    if role then role:close() end
    look, model = looks.usual(), "she"
    role = figure.make(look)
    role.transform.position, role.transform.eulerAngles = { x, y, z }, { 0, 150, 0 }
    for slot, number in ipairs(numbers()) do slots[slot] = { number, 1 } end
    tell()
end

function GameMain.ChangeSkill(number, level, slot)
    if not skills[number] then return print("There is no skill " .. tostring(number)) end
    slots[slot] = { number, level }
    tell()
end

function GameMain.ChangeModel(unit)
    local name = models[unit + 1]
    if not name or not role then return print("There is no model " .. tostring(unit)) end
    local place, face = role.transform.position, role.transform.eulerAngles
    role:close()
    look, model = looks.of(name), name
    role, playing = figure.make(look), nil
    role.transform.position, role.transform.eulerAngles = place, face
    tell()
end

function GameMain.ReloadSkillData()
    package.loaded["Lua_Config_SkillData"], package.loaded["Lua_Config_EffectData"] = nil, nil
    skills, effects = require "Lua_Config_SkillData", require "Lua_Config_EffectData"
    print(#numbers() .. " skills")
    tell()
end

function GameMain.SendMessage(name, request)
    if name == "USE_SKILL_REQ" then use(request[1], launcher.m_iSkillLv) else print("Nobody here takes " .. name) end
end

function GameMain.OnDestroy()
    for _, one in ipairs(shown) do RD_Utils.DeallocGfxHandle(one.handle) end
    if role then role:close() end
end

-- ---- the panel ----

local function nextOf(list, value)
    for place, one in ipairs(list) do if one == value then return list[place % #list + 1] end end
    return list[1]
end

panel:link("Another skill", function()
    launcher.m_iSkillId = nextOf(numbers(), launcher.m_iSkillId)
    launcher:ChangeSkill()
end)
panel:link("One level more", function()
    launcher.m_iSkillLv = launcher.m_iSkillLv % 5 + 1
    launcher:ChangeSkill()
end)
panel:link("Another slot", function()
    launcher.m_iSkillSlot = launcher.m_iSkillSlot % 4 + 1
    launcher:ChangeSkill()
end)
panel:link("Another role", function()
    launcher:ChangeModel()
    launcher.m_iUnitId = (launcher.m_iUnitId + 1) % #models
end)
panel:link("Read the skills again", function() launcher:ReloadSkillData() end)

local keys <const> = { Key.digit1, Key.digit2, Key.digit3, Key.digit4 }

function Update(delta)
    time = time + delta
    for place, key in ipairs(keys) do
        if Input.wentDown(key) and slots[place] then use(slots[place][1], slots[place][2]) end
    end
    for place = #due, 1, -1 do
        if time >= due[place].at then begin(due[place].effect, due[place].size); table.remove(due, place) end
    end
    for place = #shown, 1, -1 do
        if time >= shown[place].ends then RD_Utils.DeallocGfxHandle(shown[place].handle); table.remove(shown, place) end
    end
    if playing and time >= playing.ends then
        if playing.tool then role:wear("right", look.right) end
        playing = nil
        role:play "Idle"
    end
end
