-- Loads files in the ways in which makers write their names, says what it has found, and ends the game.
local figure = require "bay.figure"
local found, awaited = {}, 0
local function find(what, how) found[#found + 1] = what .. ": " .. tostring(how) end

-- Gives a function for the answer.
local function await(what)
    awaited = awaited + 1
    return function(how)
        awaited = awaited - 1
        find(what, how)
    end
end

local function picture(name, of)
    local came = await(of .. " " .. name)
    UT_ResourceLoadManager.Instance:LoadUObjectAsync(name .. ".png", function(one) came(one and one.width) end)
end

local late <const> = "tide.late"
for n = 1, 2 do
    find("night " .. n, select(2, pcall(require, "tide.night" .. n)))
    find("late night " .. n, select(2, pcall(require, late .. n)))
    find("clink " .. n, Asset.load("tide/clink" .. n, SoundClip))
    picture("stamp" .. n, "stamp")
end
local last = Settings.getText("tide.last", "")         -- where she was when she played before: no script says what that can be
if last ~= "" then require(last) end

for _, row in ipairs(Asset.rows "tide/bottles") do picture(row.key, "bottle") end

local function text(of) return Asset.load("people/" .. of, TextAsset).text end
local town, opened = TownWorld(text "town"), await "town"
town.Arrived:add(function() opened "is open" end)

local mira, dressed = figure.make { skin = "fair", head = "head_fair", top = "shirt_teal", legs = "trousers_brown" }, await "Mira"
mira:whenReady(function() dressed "is dressed" end)

local films <const>, frame = { "isle", "stone" }, 0
local function play(number)
    local name = films[number]
    if not name then return end
    local plays = await("film " .. name)
    VideoManager.Instance:Play(name .. ".avi", "", function()
        plays "plays"
        VideoManager.Instance:Stop()
        play(number + 1)
    end, function() end, false, true)
end

function Update(delta)
    frame = frame + 1
    town:Update(delta, 0, 0, 0, 0, 0)
    if frame == 1 then picture("sign", "English") end
    if frame == 20 then
        LanguageMain.SetLanguage "chinesesimplified"
        picture("sign", "Chinese")
        AudioManager.PostEvent("Play_Call" .. 1)
        VideoManager.Instance:SetDisplayTargetToMeshByChannel(0, Scene.findObject("Wall").transform)
        play(1)
    end
    if frame < 40 or awaited > 0 then return end
    LanguageMain.SetLanguage "german"                       -- its own: "rehearse" has given it words for the start
    find("its language", LanguageMain.GetCurrentLanguage() == "german" and "is spoken" or nil)
    table.sort(found)
    print("found " .. table.concat(found, "\nfound "))
    town:Close()
    App.quit()
end
