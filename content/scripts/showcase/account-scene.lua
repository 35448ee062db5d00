-- Who plays, on what, and in which language: all of it as the platform's services tell it.
local Panel, ui = require "showcase.panel", require "bay.ui"

local codes <const> = { "en", "zh-cn", "zh-tw", "ko", "ja", "th", "in", "pt", "ru", "es", "vi", "de", "fr" }
local before = Env.LangCode

-- ---- the harbour master, who speaks them all

local master = Asset.load("people/keeper", ObjectTemplate):instantiate()
master.transform.position, master.transform.eulerAngles = { 9.6, 1.2, 4.6 }, { 0, 186, 0 }
local canvas = ui.canvas("Words", -1)
local sign = ui.sign(canvas.transform, 44, 800)
local language, age, said = 1, 0, nil

-- Her words in all the others hang beside her.
local others = {}
for i = 2, #codes do
    Env.LangCode = codes[i]
    local other, column, row = ui.sign(canvas.transform, 26, 400), (i - 2) % 3, (i - 2) // 3
    other.set(LanguageManager.Instance:LoginSuccess())
    others[i - 1] = function() other.stand(({ 6.4, 7.85, 11.5 })[column + 1], 3.3 - row * 0.46, 4.6) end
end

local function speak()
    Env.LangCode = codes[language]
    sign.set(said or LanguageManager.Instance:LoginSuccess())
end

-- ---- the harbour office: its answers come to this table, and so does what it wants to know

local platform <const> = QorvSDKUtil.Instance
local guest <const>, page <const> = 3, 32
local who, state, known, ways = "nobody", HasServices and "not yet" or "there is no practice gate beside this program", "", ""
local agreeing                                          -- seconds until she agrees by herself

local function say(text, motion)
    said, age = text, 0
    master:get(Animator):play(motion or "Wave")
    speak()
end

local function readAccounts()
    local names = {}
    for _, one in ipairs(platform:GetHistoryAccount(3)) do names[#names + 1] = one.name end
    known = table.concat(names, ", ")
    platform:GetAccountBindChannel(function(told) ways = tostring(told.bindedChannels and #told.bindedChannels or 0) end)
end

GameLogic = {
    LoginCallBack = function(info)
        who, state = info.isSuccess and info.name or "nobody", info.isSuccess and "signed in" or "refused"
        if info.isSuccess then
            language, Env.LangCode = 1, codes[1]        -- the first words are for whoever reads the caption
            say(LanguageManager.Instance:LoginSuccess())
        else say(LanguageManager.Instance:LoginFailed(), "Idle") end
        readAccounts()
    end,
    BindAccountCallback = readAccounts,
    LogoutCallBack = function() who, state, ways = "nobody", "signed out", "" end,
    AccountScreen = function(what, text)
        if what == "agreement" then agreeing, state = 3, "asked to agree" end
        if text ~= "" then say(text:match("^[^\n]+")) end
    end
}

local function signIn(way)
    if not HasServices then return end
    state = "asking"
    platform:StartLogin(way, true)
end

-- ---- what one sees and can do

local panel = Panel("Who is there?", "player", "sign-in", "language")
panel:link("Come in as you are", function() signIn(guest) end)
panel:link("Sign in on a page", function() signIn(page) end)
panel:link("With a wrong password", function() platform:StartAccountLogin("Mira", "wrong") end)
panel:link("Sign out", function() platform:StartLogout() end)

-- On what: opened by a click.
local device = Panel("This device", "name", "system", "memory", "battery", "installation", "known", "ways to sign in", "module")
device:move(360, 32)
device.canvas.sceneObject.active = false
panel:link("This device", function() device.canvas.sceneObject.active = not device.canvas.sceneObject.active end)
if HasServices then                                     -- as on a phone; "showcase/phone.txt" stands in for it
    Hear(function(text) state = text end)
    device:link("With the account of a shop", function() signIn(2) end)
    device:link("With this phone's number", PhoneNumber)
    device:link("Let another device in", ReadCode)
    device:link("Share with friends", Share)
    device:link("Allow notices", AllowNotices)
end

local answer, asked = "", 0

local function short(text) return #text > 18 and text:sub(1, 17) .. "…" or text end

function Update(dt)
    age, asked = age + dt, asked - dt
    if asked <= 0 then
        asked = 3
        Ask(function(text) answer = text end)
    end
    if agreeing then
        agreeing = agreeing - dt
        if agreeing < 0 then agreeing = nil; AccountDesk.Agree() end
    end
    if age > (said and 3 or 1.8) then
        age, said, language = 0, nil, language % #codes + 1
        speak()
    end
    panel:show(short(who), short(state), Env.LangCode)
    local battery = DeviceTools.BatteryLevel()
    device:show(short(DeviceTools.GetModel()), DeviceTools.GetDeviceOS():match("^%S+"), DeviceTools.GetPhysicalMemorySize() .. " MB",
        battery < 0 and "none" or ("%.0f %%"):format(battery * 100), DeviceTools.GetDeviceId():sub(1, 8), short(known), ways, answer)
end

function LateUpdate()
    sign.stand(9.6, 3.2, 4.6)
    for _, stand in ipairs(others) do stand() end
end

function Close() Env.LangCode = before end

speak()
signIn(guest)
