-- The main menu on the title, the one during the game, and the settings menu that both open, for mouse, keys, pad and fingers.
local ui, words, notices, quality, account = require "bay.ui", require "bay.words", require "bay.notices", require "bay.quality", require "bay.account"
local roles, focus = require "bay.roles", require "bay.focus"
local day, bag, keys, binding, arrange = require "bay.day", require "bay.bag", require "bay.keys", require "bay.binding", require "bay.arrange"
local windows, coast, evening, tasks = require "bay.windows", require "bay.coast", require "bay.evening", require "bay.tasks"
local hero = require "bay.hero"
local shop, almanac, map, deeds, chat = require "bay.shop", require "bay.almanac", require "bay.map", require "bay.deeds", require "bay.chat"

local menu = { isOpen = false, isWhole = true, back = "title" }          -- back: the page that the settings were opened from
local show
local canvas, still, pages, shown, age = nil, nil, {}, nil, 0
local due, whenTitle                                    -- a notice that waits until the title is shown, and a question
local hasAccounts, hasNotices = false, false            -- whoever has them may be away when the game begins
local leaveSheet                                        -- what Escape does on the sheet that is open, if anything
local awaited                                           -- the button that says how far those are who come ashore, while they do

local isAboard = false                                  -- she has chosen a boat, not the menu, to travel
local near <const> = 150                                -- metres from a place where she counts as being there

local above <const> = {
    anew = function() return "pause" end,
    places = function() return not isAboard and "pause" or nil end,
    keys = function() return "settings" end,
    settings = function() return menu.back end,
}

-- One page back; from the first one into the game.
function menu.leave()
    if ui.closeList() then return end
    if above[menu.page] then show(above[menu.page]())
    elseif menu.page == "pause" then menu.hide()
    elseif menu.page == "sheet" and leaveSheet then leaveSheet() end
end

function show(name)
    if name == "title" and due then pages.notice, due, name = due, nil, "notice" end
    for key, page in pairs(pages) do page.active = key == name end
    if menu.page == "keys" then binding.close() end
    still.active = name == "pause" or name == "places" or name == "anew"         -- behind the settings one sees what they change
    shown, age, menu.page = name and pages[name], 0, name
    focus.forget()
    menu.inside = shown and shown.transform
    if not name then windows.uncover(menu) elseif not menu.isOpen then windows.cover(menu) end
    canvas.sceneObject:get(UIGroup).alpha = 0
    pages.notice = nil                                  -- who reads it lets it go
    if name == "title" and whenTitle then
        local ask = whenTitle
        whenTitle = nil
        ask()
    end
end

-- A notice stands in the place of the title, and waits for it while something else does. Whoever has gone ashore meanwhile reads it the next time.
local function showNotice(page)
    if not menu.page or menu.back == "pause" then return page:destroy() end
    due, page.active = page, false
    if menu.page == "title" or menu.page == "notice" then show("title") end
end

-- A page that is made anew whenever it is opened. The one before goes. Without a way to leave it, it stays until something else comes.
function menu.showSheet(page, leave)
    leaveSheet = leave
    if pages.sheet then pages.sheet:destroy() end
    pages.sheet = page
    show("sheet")
end

-- What the player set is kept by the program, and counts from the start.
local function soundTo(value) AudioManager.SetVolume("RPTC_Volume_Master", value * 100) end

local function title()
    hasAccounts = AccountDesk.IsOpen
    local has = hasAccounts and 72 or 0
    local page = ui.plate(canvas.transform, math.max(64, ui.notch(canvas) + 16), 0, 448, 504 + has, ui.ink, { 0, 0.5 })        -- leaves lantern and figure free
    page.sceneObject.name = "UI_Sys_LoginPanel"                             -- the tools of testers know it by that
    local name = ui.text(page.transform, "title", 64, 40, 32, 400, ui.accent)
    name.font = Asset.load("fonts/title", Font)
    local start = ui.button(page.transform, "start", 40, 152, 368, function() account.play(menu.onStart) end, true).sceneObject:getBelow(Label)
    local function call() start.text = deeds.get "greeted" > 0 and words.resume or words.start end         -- nobody fears to begin anew
    words.follow(start, call)
    deeds.follow(function() if start:alive() then call() end end)
    local role, saying
    local function wait(isWaiting)                      -- it may take them a moment
        role.interactable, awaited = not isWaiting, isWaiting and saying or nil
        words.follow(saying, isWaiting and "roleComes" or "role")
    end
    role = ui.button(page.transform, "role", 40, 224, 368, function()
        wait(true)
        roles.open(canvas, menu.showSheet, function() wait(false); show("title") end, function()
            wait(false)
            return menu.page == "title"
        end)
    end)
    saying = role.sceneObject:getBelow(Label)           -- not to be found while the page is away
    if has > 0 then ui.button(page.transform, "account", 40, 296, 368, account.open) end
    ui.button(page.transform, "settings", 40, 296 + has, 368, function() show("settings") end)
    ui.button(page.transform, "leave", 40, 368 + has, 368, App.quit)
    account.line(page.transform, 444 + has)
    return page.sceneObject
end

-- In two columns, so that a phone has room for all of it.
-- Nothing that begins anew or ends lies where "Back" was on the page before: a click too many means nothing.
local function pause()
    local page = ui.plate(canvas.transform, 0, 0, 688, 596, ui.ink, { 0.5, 0.5 })
    ui.text(page.transform, "title", 44, 48, 24, 400)
    local function window(one) return function() menu.hide(); one.open() end end
    ui.button(page.transform, "resume", 48, 100, WorldServer.Address and 288 or 592, menu.hide, true)
    if WorldServer.Address then ui.button(page.transform, "chat", 352, 100, 288, window(chat)) end       -- who plays alone has nobody to talk with
    for number, item in ipairs {
        { "bag", window(bag) }, { "map", window(map) }, { "tasks", window(tasks) }, { "travel", function() menu.travel() end },
        { "shop", window(shop) }, { "almanac", window(almanac) }, { "settings", function() show("settings") end },
        { "again", function() menu.hide(); coast.darken("again", function() GameMain.Instance:RestartGame(false) end) end },
        { "anew", function() show("anew") end }, { "leave", App.quit }
    } do
        local apart = number > 8 and 32 or 0            -- nobody ends the evening who has missed another button
        ui.button(page.transform, item[1], 48 + (number - 1) % 2 * 304, 172 + (number - 1) // 2 * 72 + apart, 288, item[2])
    end
    return page.sceneObject
end

-- Asked once more, since nothing of it comes back.
local function anew()
    local page = ui.plate(canvas.transform, 0, 0, 560, 304, ui.ink, { 0.5, 0.5 })
    ui.text(page.transform, "anew", 32, 48, 32, 464)
    local why = ui.text(page.transform, "anewWhy", 22, 48, 96, 464, ui.quiet)
    why.align, why.transform.size = "Left, Top", { 464, 80 }
    ui.button(page.transform, "back", 48, 208, 216, function() show("pause") end, true)
    ui.button(page.transform, "yes", 280, 208, 232, function()
        menu.hide()
        evening.anew()
    end)
    return page.sceneObject
end

-- Where the boat and the cart go from here.
local function places()
    local apart, here, far = LC_OnHookHelper.IsMobile() and 62 or 72, coast.nearest(hero)        -- a phone is low
    local others = {}
    for _, name in ipairs(coast.places) do others[#others + 1] = (name ~= here or far > near) and name or nil end
    local page = ui.plate(canvas.transform, 0, 0, 560, 124 + #others * apart, ui.ink, { 0.5, 0.5 })
    ui.text(page.transform, "travel", 44, 48, 24, 400)
    for number, name in ipairs(others) do
        local button = ui.button(page.transform, name, 48, 100 + (number - 1) * apart, 464, function() menu.hide(); evening.travel(name) end)
        words.follow(button.sceneObject:getBelow(Label), function(label) label.text = evening.called(name) end)
    end
    ui.button(page.transform, "back", 352, 28, 160, menu.leave)
    return page.sceneObject
end

local function grades(list)
    local chosen, names = quality.number() - 1, {}
    for i = 1, 5 do names[i] = words["grade" .. i] end
    list:setOptions(names)
    list.value = chosen
end

-- What stays as it is, or moves on by itself.
local function held(setting)
    return function(list)
        list.interactable = not day.isShared            -- where others are, everybody has the same hour and weather
        if day.isShared then
            list:setOptions { words.ofTown }
            list.value = 0
            return
        end
        local chosen, names = day.chosen(setting) - 1, {}
        for i, key in ipairs(day[setting .. "s"]) do names[i] = day.called(key) end
        list:setOptions(names)
        list.value = chosen
    end
end

local function settings()
    local isPhone, page = LC_OnHookHelper.IsMobile(), nil
    local gap, wide = isPhone and 160 or 224, isPhone and 288 or 320
    local function choice(x, y, ...) return ui.choice(page, x, y - 12, wide, ...) end

    -- A row for each: its word, and what stands beside it.
    local rows = {
        { "sound", function(x, y) ui.slider(page, x, y - 4, wide, AudioManager.GetVolume("RPTC_Volume_Master") / 100, soundTo) end },
        { isPhone and "ink" or "window", function(x, y)
            if not isPhone then                         -- a phone has no window
                ui.toggle(page, x, y - 4, ResolutionManager.Instance.IsFullScreen, function(on) ResolutionManager.Instance:SetFullScreen(on) end)
                ui.text(page, "ink", 24, x + 104, y, 168, nil, TextAlign.right)
                x = x + 280
            end
            ui.toggle(page, x, y - 4, quality.isDrawn(), quality.draw)
        end },
        { "language", function(x, y) choice(x, y, words.names, words.number(), words.choose) end },
        { "picture", function(x, y) words.follow(choice(x, y, {}, 1, quality.choose), grades) end },
        { "time", function(x, y) words.follow(choice(x, y, {}, 1, day.chooseTime), held "time") end },
        { "weather", function(x, y) words.follow(choice(x, y, {}, 1, day.chooseWeather), held "weather") end },
    }
    local high = isPhone and (#rows + 1) // 2 or #rows                      -- a phone is low: it has two columns
    local below = 144 + high * 72
    local plate = ui.plate(canvas.transform, 0, 0, isPhone and 1040 or 640, below + (isPhone and 104 or 176), ui.ink, { 0.5, 0.5 })
    page = plate.transform
    ui.text(page, "settings", 44, 48, 32, 400)
    for number, row in ipairs(rows) do
        local x, y = 48 + (number - 1) // high * 496, 128 + (number - 1) % high * 72
        ui.text(page, row[1], 24, x, y, gap - 8)
        row[2](x + gap, y)
    end
    ui.button(page, "back", 48, isPhone and below or below + 72, 200, function() show(menu.back) end)
    if not isPhone then ui.button(page, "keys", 272, below, 320, function() show("keys") end) end
    ui.button(page, "arrange", 272, isPhone and below or below + 72, 320, function()
        show(nil)
        arrange.open(function() show("settings") end)
    end)
    return plate.sceneObject
end

local function keyPage() return binding.make(canvas.transform, function() show("settings") end) end

-- Somebody has to say what happens then: menu.onStart.
function menu.init()
    canvas = ui.canvas("Menu", 100, ui.phone)
    still = ui.still(canvas)
    account.init(canvas, {
        showSheet = menu.showSheet, isOpen = function() return menu.page == "sheet" end,
        back = function() if menu.page == "sheet" then show(menu.back == "title" and "title" or nil) end end,
        atTitle = function(ask)
            if menu.page == "title" then ask() else whenTitle = ask end
        end
    })
    for name, make in pairs { title = title, pause = pause, anew = anew, settings = settings, keys = keyPage } do
        pages[name] = make()
    end
    show("title")
    account.ready()
end

-- What the town brings to the title, as soon as it answers.
local function meetTown()
    if AccountDesk.IsOpen and not hasAccounts and not awaited then
        local before = pages.title
        pages.title = title()
        pages.title.active = false
        before:destroy()
        account.opened()
        if menu.page == "title" then show("title") end
    end
    if VersionNoticeUtil.HasService and not hasNotices and menu.back == "title" then
        hasNotices = true
        notices.open(canvas, showNotice, function() show("title") end)
    end
end

function menu.hide() show(nil) end

function menu.open()
    menu.back = "pause"
    show("pause")
end

-- Whoever gets into a boat is asked where to, and so is who chooses it in the menu.
function menu.travel()
    isAboard, menu.back = not menu.isOpen, "pause"
    if pages.places then pages.places:destroy() end
    pages.places = places()
    show("places")
end

-- Letters are drawn beside the game, and come some frames after they were asked for: here before anybody opens a page with them.
local untilLetters = 1
local function askForLetters() words.follow(canvas, function() Asset.load("Fonts/Default", Font):add(words.letters() .. "0123456789‹›") end) end

function menu.update(delta)
    account.update(delta)
    meetTown()
    if untilLetters > 0 then
        untilLetters = untilLetters - delta
        if untilLetters <= 0 then askForLetters() end
    end
    if awaited then awaited.text = ("%s %d %%"):format(words.roleComes, roles.part() * 100 // 1) end
    if shown and age < 0.15 then
        age = math.min(0.15, age + delta)
        local t = 1 - (1 - age / 0.15) ^ 3
        canvas.sceneObject:get(UIGroup).alpha = t
    end
end

return menu
