-- The player puts the parts of the screen where he likes them, larger or fainter. The whole of it is one text, which friends can give each other.
local ui, words, windows = require "bay.ui", require "bay.words", require "bay.windows"

-- HidesSigns: "bay.windows" hides names meanwhile, but not what is arranged. HasField: "launch.lua" lets Escape leave it also while one writes.
local arrange = { isOpen = false, hidesSigns = true, hasField = true }
local manager = UILayoutManager.Instance
local isPhone <const> = LC_OnHookHelper.IsMobile()
local leastSize <const> = 0.5                           -- of a part, against the size that it is made with
local mostSize <const> = 2
local leastAlpha <const> = 0.2
local canvas
local field                                             -- has the arrangement as a text
local note                                              -- a line over the field: what the text is for, or that it can't be read
local sizeSlider
local alphaSlider
local isShowing = false                                 -- the sliders are being set to what the chosen part has: no wish of the player
local chosen                                            -- the part that the sliders change
local whenDone                                          -- called when this page has closed
local isListening <const> = setmetatable({}, { __mode = "k" })  -- parts that already choose themselves when pressed

local function tell(key, colour)
    note.colour = colour
    words.follow(note, key)
end

-- Writes the arrangement that is seen into the field.
local function showText()
    field.text = manager:GetOverridesAsCompressedJson()
    tell("arrangeShare", ui.quiet)
end

local function mark(part, isChosen)
    part:SetSelected(isChosen)
    part.mask:get(Image).colour = isChosen and ui.paper or ui.accent
end

-- Chooses a part: it gets a white frame, and the sliders show its size and opacity. Without a part none is chosen.
local function choose(part)
    if chosen and chosen:alive() then mark(chosen, false) end
    chosen = part
    if part then
        mark(part, true)
        isShowing = true
        sizeSlider.value = (part:GetScale() - leastSize) / (mostSize - leastSize)
        alphaSlider.value = (part:GetAlpha() - leastAlpha) / (1 - leastAlpha)
        isShowing = false
    end
    sizeSlider.interactable, alphaSlider.interactable = part ~= nil, part ~= nil
end

local function resize(value) if chosen and not isShowing then chosen:SetScale(leastSize + value * (mostSize - leastSize)) end end
local function fade(value) if chosen and not isShowing then chosen:SetAlpha(leastAlpha + value * (1 - leastAlpha)) end end

local function close()
    choose(nil)
    manager:SetPlayerInteractionEnabled(false)
    windows.uncover(arrange)
    canvas.sceneObject.active = false
    whenDone()
end

-- Leaves with the arrangement that was kept last, whatever was tried since.
local function asKept()
    manager:SetOverridesFromJson(Settings.getText "arrangement")
    close()
end

local function save()
    manager:SaveModified()
    Settings.setText("arrangement", manager:GetOverridesAsJson())
    close()
end

-- Shows the arrangement that a friend's text describes; only save() keeps it. A text that can't be read stays in the field, to be mended.
local function take()
    if not manager:SetOverridesFromCompressedJson((field.text:gsub("%s", ""))) then return tell("arrangeWrong", ui.accent) end
    choose(chosen)
    showText()
end

-- All parts as the game has them at first.
local function asMade()
    manager:ResetAll()
    choose(chosen)
    showText()
end

local function build()
    canvas = ui.canvas("Arrange", 90, ui.phone)
    local left, top = 0, 0
    if isPhone then left, top = 64, 56 end              -- there it stands below the bar and beside the quest
    local page = ui.plate(canvas.transform, left, top, 560, 488, ui.ink, { 0.5, 0.5 }).transform
    arrange.inside = page                               -- for "bay.windows": keys and pad choose in there
    ui.text(page, "arrange", 30, 40, 24, 480, ui.accent)
    ui.text(page, isPhone and "arrangeTouchHint" or "arrangeHint", 18, 40, 72, 480, ui.quiet)
    ui.text(page, "partSize", 22, 40, 112, 160)
    sizeSlider = ui.slider(page, 200, 108, 320, 0, resize)
    ui.text(page, "partAlpha", 22, 40, 156, 160)
    alphaSlider = ui.slider(page, 200, 152, 320, 0, fade)
    note = ui.text(page, "arrangeShare", 18, 40, 204, 480, ui.quiet)
    field = ui.field(page, "arrangeText", 40, 236, 320)
    ui.button(page, "takeOver", 376, 236, 144, take)
    ui.button(page, "keep", 40, 320, 480, save, true)
    ui.button(page, "asBefore", 40, 392, 232, asKept)
    ui.button(page, "asMade", 288, 392, 232, asMade)
    manager:SetGlobalAlphaRange(leastAlpha, 1)
    manager:RegisterPointerEnter(choose)
end

-- From now on a part that is pressed is chosen, also when it is dragged at once. Until one is pressed, the first part is chosen.
local function listen()
    local parts = Scene.findAll(UILayoutPlugin)
    choose(parts[1])
    for _, part in ipairs(parts) do
        if not isListening[part] then
            isListening[part] = true
            part.mask:add(PointerTrigger):on(PointerEventKind.down):add(function() choose(part) end)
        end
    end
end

-- Makes an element a part that the player can put elsewhere; its place is kept by the name. Framed: the element that shows the frame, if another.
function arrange.add(name, element, framed)
    local rect = element.transform
    local mask = SceneObject("Over", (framed or element).transform):add(Image)
    mask.sprite, mask.kind, mask.colour = Asset.load("UI/Frame", Sprite), ImageKind.sliced, ui.accent
    mask.transform:fill(-4)
    mask.sceneObject.active = false
    element.sceneObject.active = false                  -- a part takes its place when it becomes active: not before it has all its values
    local part = element.sceneObject:add(UILayoutPlugin)
    part.pluginName, part.mask = name, mask.sceneObject
    part.defaultAnchor, part.defaultAnchorPos = rect.anchorMin, rect.anchoredPosition
    element.sceneObject.active = true
end

function arrange.open(next)
    if not canvas then build() end
    windows.cover(arrange)
    whenDone = next
    canvas.sceneObject.active = true
    manager:SetPlayerInteractionEnabled(true)
    showText()
    choose(nil)
end

-- The field follows what the player changes. That keeps nothing yet: only save() writes to the settings.
function arrange.update()
    if not arrange.isOpen then return end
    if not chosen then listen() end                     -- the parts are there a moment later than this page
    if not manager:IsModified() then return end
    manager:SaveModified()
    showText()
end

arrange.leave = asKept

return arrange
