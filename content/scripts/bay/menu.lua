-- The title screen, the menu during the game, and the settings that both open.
local ui, words = require "bay.ui", require "bay.words"

local menu = { isOpen = true }
local canvas, pages, shown, age = nil, {}, nil, 0

local function show(name)
    for key, page in pairs(pages) do page.active = key == name end
    shown, age, menu.isOpen = name and pages[name], 0, name ~= nil
    canvas.sceneObject:get(UIGroup).alpha = 0
    Cursor.visible = menu.isOpen
end

-- What the player set is kept by the program, and counts from the start.
local function soundTo(value)
    Settings.setFloat("sound", value)
    if menu.onSound then menu.onSound(value) end
end

local function title(onStart)
    local page = ui.plate(canvas.transform, 112, 264, 700, 480)
    local name = ui.text(page.transform, "title", 96, 56, 40, 620, ui.accent)
    name.font = Asset.load("fonts/title", Font)
    ui.button(page.transform, "start", 56, 216, 352, onStart, true)
    ui.button(page.transform, "settings", 56, 288, 352, function() menu.back = "title"; show("settings") end)
    ui.button(page.transform, "leave", 56, 360, 352, App.quit)
    return page.sceneObject
end

local function pause()
    local page = ui.plate(canvas.transform, 0, 0, 480, 440, ui.ink, { 0.5, 0.5 })
    ui.text(page.transform, "title", 44, 48, 32, 400)
    ui.button(page.transform, "resume", 48, 120, 384, menu.close, true)
    ui.button(page.transform, "settings", 48, 192, 384, function() menu.back = "pause"; show("settings") end)
    ui.button(page.transform, "again", 48, 264, 384, function() GameMain.Instance:RestartGame(false) end)
    ui.button(page.transform, "leave", 48, 336, 384, App.quit)
    return page.sceneObject
end

local function settings()
    local page = ui.plate(canvas.transform, 0, 0, 640, 424, ui.ink, { 0.5, 0.5 })
    ui.text(page.transform, "settings", 44, 48, 32, 400)
    ui.text(page.transform, "sound", 24, 48, 128, 200)
    ui.slider(page.transform, 272, 124, 320, Settings.getFloat("sound", 0.8), soundTo)
    ui.text(page.transform, "window", 24, 48, 192, 200)
    ui.toggle(page.transform, 272, 188, ResolutionManager.Instance.IsFullScreen, function(on) ResolutionManager.Instance:SetFullScreen(on) end)
    ui.text(page.transform, "language", 24, 48, 256, 200)
    ui.choice(page.transform, 272, 250, 320, words.names, words.number(), words.choose)
    ui.button(page.transform, "back", 48, 336, 200, function() show(menu.back) end)
    return page.sceneObject
end

function menu.init(onStart)
    canvas = ui.canvas("Menu", 100)
    pages = { title = title(onStart), pause = pause(), settings = settings() }
    show("title")
end

function menu.close() show(nil) end

function menu.open() show("pause") end

function menu.update(_, delta)
    if shown and age < 0.15 then
        age = math.min(0.15, age + delta)
        local t = 1 - (1 - age / 0.15) ^ 3
        canvas.sceneObject:get(UIGroup).alpha = t
    end
end

return menu
