-- Who plays, on what, and in which language: all of it as the platform's services tell it.
local Panel, ui = require "showcase.panel", require "bay.ui"

local codes <const> = { "en", "zh-cn", "zh-tw", "ko", "ja", "th", "in", "pt", "ru", "es", "vi", "de", "fr" }
local before = Env.LangCode

-- ---- the harbour master, who speaks them all

local master = Asset.load("people/keeper", ObjectTemplate):instantiate()
master.transform.position, master.transform.eulerAngles = { 9.6, 1.2, 4.6 }, { 0, 186, 0 }
local canvas = ui.canvas("Words", 10)
local sign = ui.sign(canvas.transform, 30, 560)
local language, age, said = 1, 0, nil

local function speak()
    Env.LangCode = codes[language]
    sign.set(said or LanguageManager.Instance:LoginSuccess())
end

-- ---- sign-in: the answer comes to this table, wherever it was asked for

local who, state = "nobody", HasServices and "not yet" or "there is no practice gate beside this program"

GameLogic = {
    LoginCallBack = function(info)
        who, state = info.isSuccess and info.name or "nobody", info.isSuccess and "signed in" or "refused"
        said, age = info.isSuccess and LanguageManager.Instance:LoginSuccess() .. " " .. info.name or LanguageManager.Instance:LoginFailed(), 0
        master:get(Animator):play(info.isSuccess and "Wave" or "Idle")
        speak()
    end
}

local function signIn(password)
    if not HasServices then return end
    state = "asking"
    QorvSDKUtil.Instance:StartAccountLogin("Mira", password)
end

-- ---- what one sees and can do

local panel = Panel("Who is there? 账号", "player", "sign-in", "language", "device", "system", "memory", "battery", "installation", "answer")
panel:link("Sign in", function() signIn("lantern") end)
panel:link("With a wrong password", function() signIn("wrong") end)

local answer, asked = "", 0

local function short(text) return #text > 18 and text:sub(1, 17) .. "…" or text end

function Update(dt)
    age, asked = age + dt, asked - dt
    if asked <= 0 then
        asked = 3
        Ask(function(text) answer = text end)
    end
    if age > 1.8 then
        age, said, language = 0, nil, language % #codes + 1
        speak()
    end
    local battery = DeviceTools.BatteryLevel()
    panel:show(who, state, Env.LangCode, short(DeviceTools.GetModel()), DeviceTools.GetDeviceOS():match("^%S+"), DeviceTools.GetPhysicalMemorySize() .. " MB",
        battery < 0 and "none" or ("%.0f %%"):format(battery * 100), DeviceTools.GetDeviceId():sub(1, 8), answer)
end

function LateUpdate() sign.stand(9.6, 3.15, 4.6) end

function Close() Env.LangCode = before end

speak()
signIn("lantern")
