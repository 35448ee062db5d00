-- Who plays: signs players in on the title, remembers them, and asks them what the publisher has to know.
--     account.follow(function(info) … end)      calls with each sign-in, also one that another script has begun: isSuccess, name
--     account.say("…", 1)               a line at the foot of the picture, perhaps after some seconds
--     account.lift(1)                   that line stands higher, over something that has come there; 0: as low as ever
local ui, words, windows = require "bay.ui", require "bay.words", require "bay.windows"
local safely = require "safely"

local account = { name = "" }

-- Numbers of the program: ways to sign in, and how that can end.
local guest <const> = 3
local withName <const> = 15
local publisher <const> = 32
local wordsForWays <const> = { [guest] = "wayGuest", [withName] = "wayName", [publisher] = "wayPage" }
local givenUp <const> = 2                               -- she didn't want to sign in after all
local wrongName <const> = 401                           -- or password
local crowded <const> = 503

local canvas
local menu                                              -- what this script may do with the menu: "forAccount" in "bay.menu"
local isSigningIn = false                               -- a sign-in that began here hasn't ended yet
local goAshore                                          -- called after a sign-in with which she goes ashore; nil during others
local isOut = false                                     -- the town doesn't let her in …
local isDoubted = false                                 -- … since it doesn't take her sign-in any more
local followers = {}
local open                                              -- opens the panel: below

-- ---- the line on the title that says who plays ----

local line                                              -- its label

local function refresh()
    if line and line:alive() then words.follow(line, function(label) label.text = account.status() end) end
end

-- Whether the town keeps her out, and whether that is because of her sign-in.
function account.setOut(isNowOut, isNowDoubted)
    isOut = isNowOut
    if isNowDoubted == isDoubted then return end
    isDoubted = isNowDoubted
    refresh()
end

function account.status()
    if not AccountDesk.IsOpen then return WorldServer.Address and words.noAccount or words.alone end
    if isSigningIn then return words.asking end
    if account.name == "" then return words.nobody end
    return (isDoubted and words.oldSignIn or words.signedIn):format(account.name)
end

function account.line(above, y)
    line = ui.label(above, 20, 40, y, 368, ui.quiet)
    refresh()
end

-- ---- words that go by themselves ----

local secondsToRead <const> = 5
local plate
local plateText
local plateSeconds = secondsToRead                      -- how long the words stay
local untilGone                                         -- seconds until the words go, nil without words; they come when "plateSeconds" are left
local isOfGame                                          -- whether the words were said in the game: they go at once when a menu covers it
local lifted = 0                                        -- how far the words have made room for something below them, from 0 to 1

function account.lift(part) lifted = part end

local function buildPlate()
    plate = ui.plate(ui.canvas("Word", ui.told, ui.phone).transform, 0, -128, 640, 64, ui.slate, { ui.phone and 0.5 or 1, 0 })
    plate.pointerTarget = false
    plateText = ui.label(plate.transform, 26, 0, 0, 600, ui.accent, TextAlign.centre, { 0.5, 0.5 })
end

function account.say(text, wait, seconds)
    if text == "" then return end
    if not plate then buildPlate() end
    plateText.text, isOfGame = text, not windows.hidesSigns()
    plateSeconds = seconds or secondsToRead
    untilGone = plateSeconds + (wait or 0)
    local width = plateText:measure(text, 1200).x
    plate.transform.size, plateText.rect.size = { width + 64, 64 }, { width + 8, 36 }
    plate.sceneObject.active = not wait
end

-- Up to which height of the screen words stand now, where they would cover a sign with its middle at x; 0 if none do. In pixels.
function account.top(x, sign)
    if not plate or not plate.sceneObject.active then return 0 end
    local rect, scale = plate.transform, plate.transform.worldScale.x
    local left = rect.position.x - rect.pivot.x * rect.size.x * scale
    local right = left + rect.size.x * scale
    local half = sign.size.x * sign.worldScale.x / 2
    if x + half <= left or x - half >= right then return 0 end
    return rect.position.y + (rect.size.y + 8) * scale
end

-- The words stand in the right corner; on a phone, where thumbs have the corners, in the middle of what open windows leave free, if they fit there.
local function placePlate()
    local x = -24
    if ui.phone then
        local wide = plate.canvas.transform.size.x
        local room = math.max(0, wide - plate.transform.size.x) / 2             -- to each side of the words
        x = math.max(-room, math.min(room, (windows.freeMiddle() - 0.5) * wide))
    end
    plate.transform.anchoredPosition = { x, 48 + 80 * lifted }
end

function account.update(delta)
    if not untilGone then return end
    local isCovered = isOfGame and windows.hidesSigns()
    untilGone = isCovered and 0 or untilGone - delta
    placePlate()
    plate.sceneObject.active = untilGone > 0 and untilGone <= plateSeconds
    if untilGone <= 0 then untilGone = nil end
end

-- ---- sheets ----

-- A panel of lines and buttons, one below the other, which fill(above) makes. Leave: what the key for going back does; without it the panel stays until
-- something else comes.
local function sheet(title, height, fill, leave)
    local page = ui.plate(canvas.transform, 0, 0, 560, height, ui.ink, { 0.5, 0.5 })
    ui.text(page.transform, title, 40, 48, 32, 464)
    fill(page.transform)
    menu.showSheet(page.sceneObject, leave)
end

local function back()
    menu.back()
    refresh()
end

local function cancel()
    menu.back()
    AccountDesk.Cancel()
    refresh()
end

local function paragraph(above, text, y, height)
    local label = ui.label(above, 22, 48, y, 464)
    label.align, label.text = "Left, Top", text
    label.rect.size = { 464, height }
end

-- A sheet with a text and buttons, each { key of its word, what it does }. The last one leads back, unless the sheet needs an answer.
local function tell(text, buttons, needsAnswer)
    sheet("account", 304 + #buttons * 72, function(above)
        paragraph(above, text, 112, 144)
        for i, button in ipairs(buttons) do ui.button(above, button[1], 48, 208 + i * 72, 464, button[2], i == 1) end
    end, not needsAnswer and buttons[#buttons][2])
end

-- ---- what the publisher asks and tells ----

local screens = {}                                      -- functions by the names that GameLogic.AccountScreen gets
local early                                             -- shows what was asked before the menu was there

local function askAgreement(text)
    sheet("agreement", 560, function(above)
        paragraph(above, text, 112, 272)
        ui.button(above, "agree", 48, 400, 464, AccountDesk.Agree, true)
        ui.button(above, "notNow", 48, 472, 464, cancel)
    end, cancel)
end

-- While a sign-in waits for her answer she is asked at once, else only on the title: whoever is ashore by now isn't disturbed, and is asked when she is
-- back there.
function screens.agreement(text)
    if AccountDesk.IsSigningIn then askAgreement(text) else menu.atTitle(function() askAgreement(text) end) end
end

function screens.realName()
    sheet("realName", 528, function(above)
        paragraph(above, words.realNameWhy, 112, 96)
        local name, number = ui.field(above, "nameHint", 48, 224, 464), ui.field(above, "numberHint", 48, 296, 464)
        ui.button(above, "confirm", 48, 368, 464, function() AccountDesk.Verify(name.text, number.text) end, true)
        ui.button(above, "notNow", 48, 440, 464, cancel)
    end, cancel)
end

-- She has agreed: a sign-in that waited for that goes on. If it is to lead her ashore, the title says so; else a sheet does.
function screens.agreed()
    if isSigningIn and not goAshore then tell(words.asking, { { "cancel", cancel } }) else back() end
end

function screens.exit(text) tell(text ~= "" and text or words.mustLeave, { { "leave", App.quit } }, true) end
function screens.refused(text) account.say(text ~= "" and text or words.refused) end
function screens.noBrowser() account.say(words.noBrowser) end
screens.message, screens.remaining = account.say, account.say

-- ---- signing in ----

-- Ends the sign-in that is on its way, also one that another script has begun. She stays on the page where she is.
local function giveUp()
    isSigningIn = false                                 -- else its end would lead to another page
    AccountDesk.Cancel()
end

-- Begins a sign-in: how(platform) starts it. After a success goNext() is called, or else she is back where she was.
local function signIn(how, goNext)
    giveUp()                                            -- or the end of an earlier one would pass for our answer
    isSigningIn, goAshore = true, goNext
    refresh()
    how(QorvSDKUtil.Instance)
end

-- Asks for name and password in the game and not in a browser, which would warn of towns whose certificate nobody has paid for.
local function byName()
    sheet("account", 568, function(above)
        paragraph(above, words.byNameWhy, 112, 96)
        local name, password = ui.field(above, "nameHint", 48, 224, 464), ui.field(above, "passwordHint", 48, 296, 464)
        name.limit, password.isPassword = 24, true
        ui.button(above, "signIn", 48, 392, 464, function()
            if name.text == "" or password.text == "" then return end
            signIn(function(platform) platform:StartAccountLogin(name.text, password.text) end)
        end, true)
        ui.button(above, "back", 48, 464, 464, function()
            giveUp()
            open()
        end)
    end, cancel)
end

-- Goes ashore, with whoever was there last or else as a guest.
function account.play(go)
    if not AccountDesk.IsOpen then return go() end
    if isSigningIn then return end
    signIn(function(platform) platform:StartLogin(guest, true) end, go)
end

function account.follow(call) followers[#followers + 1] = call end

local function signOut() QorvSDKUtil.Instance:StartLogout() end

-- Go: leads her ashore, if she has signed in for that.
local function tellSuccess(name, go)
    if go then go() else back() end
    local isAshore = go and not isOut
    account.say((isAshore and words.welcome or words.signedIn):format(name))
end

local function tellFailure(code, go)
    if code == givenUp then
        back()
    elseif go and code == wrongName then
        tell(words.otherPassword, { { "byName", byName }, { "signOut", signOut }, { "back", back } })
    elseif go then
        tell(words.noOffice, { { "goAlone", go }, { "back", back } })
    elseif code == wrongName then
        tell(words.wrongName, { { "back", byName } })
    elseif code == crowded then
        tell(words.crowded, { { "back", byName } })
    else
        tell(words.refused, { { "back", back } })
    end
end

-- The platform's services tell the functions of this table how things ended.
GameLogic = GameLogic or {}

function GameLogic.LoginCallBack(info)
    local go, isOurs = goAshore, isSigningIn
    goAshore, isSigningIn = nil, false
    if info.isSuccess then account.name = info.name end
    if isOurs then                                      -- else the script that asked says what follows
        if info.isSuccess then tellSuccess(info.name, go) else tellFailure(info.code, go) end
    end
    refresh()
    for _, call in ipairs(followers) do safely(call, info) end
end

function GameLogic.BindAccountCallback(info)
    if not menu.isOpen() then return end                -- she has gone elsewhere
    open()
    account.say(info.isSuccess and words.bound or words.refused)
end

function GameLogic.LogoutCallBack()
    account.name = ""
    back()
    account.say(words.signedOut)
end

function GameLogic.AccountScreen(what, text)
    if not canvas then
        early = function() GameLogic.AccountScreen(what, text) end
    elseif screens[what] then
        screens[what](text)
    end
end

-- ---- the panel ----

-- In which ways she can sign in as this player, by their numbers.
local function tellWays(label, ways)
    local names = {}
    for i = 1, ways and #ways or 0 do names[i] = words[wordsForWays[ways[i]] or "wayOther"] end
    label.text = #names > 0 and words.ways:format(table.concat(names, ", ")) or ""
end

-- Those who were signed in before.
local function findOthers()
    local others, most = {}, canvas.referenceSize.y < 800 and 1 or 3    -- a phone has less room
    for _, player in ipairs(QorvSDKUtil.Instance:GetHistoryAccount(5)) do
        if player.name ~= account.name and player.token ~= "" and #others < most then others[#others + 1] = player end
    end
    return others
end

-- Who is signed in, who was, and all that can be done about it.
function open()
    local others, isIn = findOthers(), account.name ~= ""
    local buttonCount = #others + (isIn and 4 or 1)     -- besides "back"
    sheet("account", 296 + buttonCount * 64, function(above)
        ui.label(above, 24, 48, 96, 464, ui.accent).text = account.status()
        local waysLabel, y = ui.label(above, 20, 48, 132, 464, ui.quiet), 176
        local function button(key, action, isFirst)
            ui.button(above, key, 48, y, 464, action, isFirst)
            y = y + 64
        end
        button("byName", byName, not isIn)
        for _, player in ipairs(others) do
            button(function(label) label.text = words.switch:format(player.name) end, function()
                signIn(function(platform) platform:LoginWithToken(player.token) end)
            end)
        end
        if isIn then
            QorvSDKUtil.Instance:GetAccountBindChannel(function(told) if waysLabel:alive() then tellWays(waysLabel, told.bindedChannels) end end)
            button("bind", function()
                giveUp()
                tell(words.inBrowser, { { "cancel", cancel } })
                QorvSDKUtil.Instance:BindAccount(publisher)
            end)
            button("signOut", signOut)
            button("closeAccount", AccountDesk.CloseAccount)
        end
        y = y + 16
        button("back", back)
    end, back)
end
account.open = open

function account.init(itsCanvas, itsMenu)
    canvas, menu, account.name = itsCanvas, itsMenu, AccountDesk.PlayerName
end

-- The town's service for sign-ins answers only now: when the game began nobody knew her name.
function account.opened()
    account.name = AccountDesk.PlayerName
    refresh()
end

-- Once the title stands.
function account.ready() if early then early() end end

return account
