-- The main menu on the title, the one during the game, and the settings menu that both open, for mouse, keys, pad and fingers.
local ui, words, notices, quality, account = require "bay.ui", require "bay.words", require "bay.notices", require "bay.quality", require "bay.account"
local roles, focus = require "bay.roles", require "bay.focus"
local day, bag, keys, binding, arrange = require "bay.day", require "bay.bag", require "bay.keys", require "bay.binding", require "bay.arrange"
local windows, coast, evening, tasks = require "bay.windows", require "bay.coast", require "bay.evening", require "bay.tasks"
local hero = require "bay.hero"
local shop, almanac, map, deeds, chat = require "bay.shop", require "bay.almanac", require "bay.map", require "bay.deeds", require "bay.chat"

-- HidesSigns: tells "bay.windows" to hide names, small map and bar meanwhile. Page: the name of the one that is shown.
local menu = { isOpen = false, hidesSigns = true }
local isPhone <const> = LC_OnHookHelper.IsMobile()
local secondsToOpen <const> = 0.15
local nearPlace <const> = 150                           -- metres from a place where she counts as being there
local lineHeight <const> = 72                           -- units from one button or setting to the next one below it
local show                                              -- opens a page by its name; without one the menu closes
local canvas
local still                                             -- a blurred picture of the game, behind some pages
local pages = {}                                        -- by their names; "notice" is there until she has read it
local shown                                             -- the page that is open
local age = 0                                           -- seconds since that page opened
local isTitleOver = false                               -- she is ashore: the settings lead back to the menu during the game
local askAtTitle                                        -- called when the title is shown next
local hasAccounts = false                               -- the title offers accounts; their service may answer only after the game has begun
local hasNotices = false                                -- notices were asked for; their service may be late, too
local leaveSheet                                        -- what Escape does on the sheet that is open, if anything
local progressLabel                                     -- shows how much of "bay.roles" is loaded; nothing while she doesn't wait for that
local isAboard = false                                  -- she got into a boat to travel: there is no menu to go back to

-- ---- from page to page ----

local function firstPage() return isTitleOver and "pause" or "title" end

-- The page to which each one leads back; without one the menu closes.
local pageBefore <const> = {
    anew = function() return "pause" end,
    places = function() return not isAboard and "pause" or nil end,
    keys = function() return "settings" end,
    settings = firstPage,
}

-- One page back; from the first one into the game.
function menu.leave()
    if ui.closeList() then return end
    if pageBefore[menu.page] then show(pageBefore[menu.page]())
    elseif menu.page == "pause" then menu.hide()
    elseif menu.page == "sheet" and leaveSheet then leaveSheet() end
end

function show(name)
    if name == "title" and pages.notice then name = "notice" end        -- she reads that first
    for key, page in pairs(pages) do page.active = (key == name) end
    if menu.page == "keys" then binding.close() end
    menu.page = name
    shown = name and pages[name]
    age = 0
    menu.inside = shown and shown.transform             -- for "bay.windows": keys and pad choose in there
    still.active = name == "pause" or name == "places" or name == "anew"    -- behind the settings one sees what they change
    focus.forget()
    if not name then windows.uncover(menu) elseif not menu.isOpen then windows.cover(menu) end
    canvas.sceneObject:get(UIGroup).alpha = 0
    if name == "title" and askAtTitle then
        local ask = askAtTitle
        askAtTitle = nil
        ask()
    end
end

-- Shows the page of a notice before the title; while another page is open, the notice waits until she comes back to the title.
-- Whoever has gone ashore meanwhile reads it the next time.
local function showNotice(page)
    if isTitleOver then return page:destroy() end
    pages.notice = page
    page.active = false
    if menu.page == "title" or menu.page == "notice" then show("title") end     -- which opens the notice first
end

-- She has read the notice, and no next one is there.
local function leaveNotice()
    pages.notice = nil                                  -- "bay.notices" destroys the page
    show("title")
end

-- Shows a page that others have just made, and destroys the one that was shown before in this way. Escape calls leave(), if that is given.
function menu.showSheet(page, leave)
    leaveSheet = leave
    if pages.sheet then pages.sheet:destroy() end
    pages.sheet = page
    show("sheet")
end

function menu.hide() show(nil) end

function menu.open()
    isTitleOver = true
    show("pause")
end

-- She goes ashore.
function menu.leaveTitle()
    isTitleOver = true
    roles.leave()                                       -- her sign-in may end while she chooses who comes ashore
    menu.hide()
end

-- ---- the title ----

local titleMargin <const> = 40                          -- units left and right of the buttons
local titleWidth <const> = 368                          -- units that a button is wide

-- The buttons stand one below the other, on lines that count from 1.
local function addButton(page, line, key, action, isFirst)
    return ui.button(page, key, titleMargin, 80 + line * lineHeight, titleWidth, action, isFirst)
end

-- The button into the game. Once she has greeted anybody it says "Go on", so that nobody fears to begin anew.
local function addStart(page)
    local label = addButton(page, 1, "start", function() account.play(menu.onStart) end, true).sceneObject:getBelow(Label)
    local function write() label.text = deeds.get "greeted" > 0 and words.resume or words.start end
    words.follow(label, write)
    deeds.follow(function() if label:alive() then write() end end)
end

-- The button to "bay.roles", where she chooses who comes ashore. Until that is loaded the button shows how far it is.
local function addRole(page)
    local button, label
    local function wait(isWaiting)
        button.interactable = not isWaiting
        progressLabel = isWaiting and label or nil
        words.follow(label, isWaiting and "roleComes" or "role")
    end
    local function whenLoaded()                         -- returns whether she is still there to see it
        wait(false)
        return menu.page == "title"
    end
    button = addButton(page, 2, "role", function()
        wait(true)
        roles.open(canvas, menu.showSheet, function() show("title") end, whenLoaded)
    end)
    label = button.sceneObject:getBelow(Label)          -- not to be found while the page is away
end

local function title()
    hasAccounts = AccountDesk.IsOpen
    local lines = hasAccounts and 5 or 4                -- of buttons
    local left = math.max(64, ui.notch(canvas) + 16)    -- leaves lantern and figure free
    local plate = ui.plate(canvas.transform, left, 0, titleWidth + titleMargin * 2, 216 + lines * lineHeight, ui.ink, { 0, 0.5 })
    local page = plate.transform
    plate.sceneObject.name = "UI_Sys_LoginPanel"        -- the tools of testers know it by that
    ui.text(page, "title", 64, titleMargin, 32, 400, ui.accent).font = Asset.load("fonts/title", Font)
    addStart(page)
    addRole(page)
    if hasAccounts then addButton(page, 3, "account", account.open) end
    addButton(page, lines - 1, "settings", function() show("settings") end)
    addButton(page, lines, "leave", App.quit)
    account.line(page, 156 + lines * lineHeight)
    return plate.sceneObject
end

-- ---- the menu during the game ----

local function restart()
    menu.hide()
    coast.darken("again", function() GameMain.Instance:RestartGame(false) end)
end

-- In two columns, so that a phone has room for all of it.
-- No button that begins anew or ends the game lies where "Back" was on the page before, so that a click too many does no harm.
local function pause()
    local plate = ui.plate(canvas.transform, 0, 0, 688, 596, ui.ink, { 0.5, 0.5 })
    local page = plate.transform
    local left, right, width = 48, 352, 288             -- where the columns begin, and how wide each is
    local y = 100                                       -- of the line that comes next
    local function opener(panel)
        return function()
            menu.hide()
            panel.open()
        end
    end
    ui.text(page, "title", 44, 48, 24, 400)
    if WorldServer.Address then
        ui.button(page, "resume", left, y, width, menu.hide, true)
        ui.button(page, "chat", right, y, width, opener(chat))
    else                                                -- who plays alone has nobody to talk with
        ui.button(page, "resume", left, y, right + width - left, menu.hide, true)
    end
    local items <const> = {
        { "bag", opener(bag) }, { "map", opener(map) },
        { "tasks", opener(tasks) }, { "travel", function() menu.travel() end },
        { "shop", opener(shop) }, { "almanac", opener(almanac) },
        { "settings", function() show("settings") end }, { "again", restart },
        { "anew", function() show("anew") end }, { "leave", App.quit },
    }
    for number, item in ipairs(items) do
        local name, action = item[1], item[2]
        local isLeft = number % 2 == 1
        if isLeft then y = y + lineHeight end
        if name == "anew" then y = y + 32 end           -- the last line stands apart: nobody ends the evening who has missed another button
        ui.button(page, name, isLeft and left or right, y, width, action)
    end
    return plate.sceneObject
end

-- Asks whether she really wants to begin a new evening, since nothing of the old one comes back.
local function anew()
    local plate = ui.plate(canvas.transform, 0, 0, 560, 304, ui.ink, { 0.5, 0.5 })
    local page = plate.transform
    ui.text(page, "anew", 32, 48, 32, 464)
    local why = ui.text(page, "anewWhy", 22, 48, 96, 464, ui.quiet)
    why.align, why.transform.size = "Left, Top", { 464, 80 }
    ui.button(page, "back", 48, 208, 216, function() show("pause") end, true)
    ui.button(page, "yes", 280, 208, 232, function()
        menu.hide()
        evening.anew()
    end)
    return plate.sceneObject
end

-- Where the boat and the cart go from here.
local function places()
    local height = isPhone and 62 or lineHeight         -- of a line: a phone is low
    local here, metres = coast.nearest(hero)
    local others = {}
    for _, name in ipairs(coast.places) do
        if name ~= here or metres > nearPlace then others[#others + 1] = name end
    end
    local plate = ui.plate(canvas.transform, 0, 0, 560, 124 + #others * height, ui.ink, { 0.5, 0.5 })
    local page = plate.transform
    ui.text(page, "travel", 44, 48, 24, 400)
    for number, name in ipairs(others) do
        local button = ui.button(page, name, 48, 100 + (number - 1) * height, 464, function()
            menu.hide()
            evening.travel(name)
        end)
        words.follow(button.sceneObject:getBelow(Label), function(label) label.text = evening.called(name) end)
    end
    ui.button(page, "back", 352, 28, 160, menu.leave)
    return plate.sceneObject
end

-- Asks her where to: when she gets into a boat that has no one place to go to, and when she chooses "travel" in the menu.
function menu.travel()
    isAboard = not menu.isOpen
    isTitleOver = true
    if pages.places then pages.places:destroy() end
    pages.places = places()
    show("places")
end

-- ---- the settings ----

-- The program keeps the volume, also for the next start.
local function soundTo(value) AudioManager.SetVolume("RPTC_Volume_Master", value * 100) end

-- Fills the list of the quality grades.
local function fillGrades(list)
    local chosen = quality.number() - 1                 -- lists count from 0
    local names = {}
    for i = 1, 5 do names[i] = words["grade" .. i] end
    list:setOptions(names)
    list.value = chosen
end

-- Gives the function that fills the list for "time" or "weather".
local function skyFiller(setting)
    return function(list)
        list.interactable = not day.isShared            -- where others are, everybody has the same hour and weather
        if day.isShared then
            list:setOptions { words.ofTown }
            list.value = 0
            return
        end
        local chosen = day.chosen(setting) - 1
        local names = {}
        for i, key in ipairs(day[setting .. "s"]) do names[i] = day.called(key) end     -- day.times or day.weathers
        list:setOptions(names)
        list.value = chosen
    end
end

-- Each setting has a line: its word, and a control beside it. A phone is low: there the lines stand in two columns.
local function settings()
    local page
    local margin <const> = 48
    local fromColumnToColumn <const> = 496
    local controlLeft, controlWidth = 224, 320          -- where a control begins beside its word, and how wide it is
    if isPhone then controlLeft, controlWidth = 160, 288 end

    -- These put a control beside a word at x and y. Controls are taller than words, and so begin a little higher.
    local function addList(x, y, options, number, changed) return ui.choice(page, x, y - 12, controlWidth, options, number, changed) end
    local function addSound(x, y) ui.slider(page, x, y - 4, controlWidth, AudioManager.GetVolume("RPTC_Volume_Master") / 100, soundTo) end
    local function addInk(x, y) ui.toggle(page, x, y - 4, quality.isDrawn(), quality.draw) end
    local function addWindowAndInk(x, y)
        ui.toggle(page, x, y - 4, ResolutionManager.Instance.IsFullScreen, function(isOn) ResolutionManager.Instance:SetFullScreen(isOn) end)
        ui.text(page, "ink", 24, x + 104, y, 168, nil, TextAlign.right)
        addInk(x + 280, y)
    end

    -- The word of each setting, and what adds its control. "words.follow" fills a list now, and again with each language.
    local rows = {
        { "sound", addSound },
        isPhone and { "ink", addInk } or { "window", addWindowAndInk },     -- a phone has no window
        { "language", function(x, y) addList(x, y, words.names, words.number(), words.choose) end },
        { "picture", function(x, y) words.follow(addList(x, y, {}, 1, quality.choose), fillGrades) end },
        { "time", function(x, y) words.follow(addList(x, y, {}, 1, day.chooseTime), skyFiller "time") end },
        { "weather", function(x, y) words.follow(addList(x, y, {}, 1, day.chooseWeather), skyFiller "weather") end },
    }
    local columns = isPhone and 2 or 1
    local lines = math.ceil(#rows / columns)
    local width = margin * 2 + (columns - 1) * fromColumnToColumn + controlLeft + controlWidth
    local y = 144 + lines * lineHeight                  -- of the first line of buttons, below the settings
    local buttonLines = isPhone and 1 or 2
    local plate = ui.plate(canvas.transform, 0, 0, width, y + buttonLines * lineHeight + 32, ui.ink, { 0.5, 0.5 })
    page = plate.transform
    ui.text(page, "settings", 44, margin, 32, 400)
    for number, row in ipairs(rows) do
        local word, addControl = row[1], row[2]
        local column, line = (number - 1) // lines, (number - 1) % lines
        local wordX, wordY = margin + column * fromColumnToColumn, 128 + line * lineHeight
        ui.text(page, word, 24, wordX, wordY, controlLeft - 8)
        addControl(wordX + controlLeft, wordY)
    end
    if not isPhone then
        ui.button(page, "keys", 272, y, 320, function() show("keys") end)
        y = y + lineHeight
    end
    ui.button(page, "back", margin, y, 200, function() show(firstPage()) end)
    ui.button(page, "arrange", 272, y, 320, function()
        show(nil)
        arrange.open(function() show("settings") end)
    end)
    return plate.sceneObject
end

local function keyPage() return binding.make(canvas.transform, function() show("settings") end) end

-- ---- the whole ----

-- What "bay.account" may do with the menu.
local forAccount <const> = {
    showSheet = menu.showSheet,
    isOpen = function() return menu.page == "sheet" end,
    back = function() if menu.page == "sheet" then show(not isTitleOver and "title" or nil) end end,
    atTitle = function(ask) if menu.page == "title" then ask() else askAtTitle = ask end end,
}

-- "launch.lua" sets menu.onStart, which is called when the player starts the game.
function menu.init()
    canvas = ui.canvas("Menu", 100, ui.phone)
    still = ui.still(canvas)
    account.init(canvas, forAccount)
    for name, make in pairs { title = title, pause = pause, anew = anew, settings = settings, keys = keyPage } do
        pages[name] = make()
    end
    show("title")
    account.ready()
end

-- Accounts and notices come to the title as soon as their services answer.
local function meetTown()
    if AccountDesk.IsOpen and not hasAccounts and not progressLabel then
        local former = pages.title
        pages.title = title()
        pages.title.active = false
        former:destroy()
        account.opened()
        if menu.page == "title" then show("title") end
    end
    if VersionNoticeUtil.HasService and not hasNotices and not isTitleOver then
        hasNotices = true
        notices.open(canvas, showNotice, leaveNotice)
    end
end

-- A letter is seen some frames after it was first asked for. So all letters of a language are asked for before anybody opens a page with them.
local untilLetters = 1                                  -- seconds
local function askForLetters() words.follow(canvas, function() Asset.load("Fonts/Default", Font):add(words.letters() .. "0123456789‹›") end) end

function menu.update(delta)
    account.update(delta)
    meetTown()
    if untilLetters > 0 then
        untilLetters = untilLetters - delta
        if untilLetters <= 0 then askForLetters() end
    end
    if progressLabel then progressLabel.text = ("%s %d %%"):format(words.roleComes, roles.part() * 100 // 1) end
    if shown and age < secondsToOpen then
        age = math.min(secondsToOpen, age + delta)
        local missing = 1 - age / secondsToOpen
        canvas.sceneObject:get(UIGroup).alpha = 1 - missing ^ 3         -- fast at first, then more slowly
    end
end

return menu
