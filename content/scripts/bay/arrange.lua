-- The player puts the parts of the screen where he likes them, larger or fainter. The whole of it is one text, which friends can give each other.
local ui, words, windows = require "bay.ui", require "bay.words", require "bay.windows"

local arrange = { isOpen = false, isWhole = true, hasField = true }
local manager = UILayoutManager.Instance
local canvas, field, note, size, alpha, chosen, done, isShowing = nil, nil, nil, nil, nil, nil, nil, false
local heard <const> = setmetatable({}, { __mode = "k" })

local function tell(key, colour)
    note.colour = colour
    words.follow(note, key)
end

-- What is said of another text counts no more.
local function showText()
    field.text = manager:GetOverridesAsCompressedJson()
    tell("arrangeShare", ui.quiet)
end

local function mark(part, isChosen)
    part:SetSelected(isChosen)
    part.mask:get(Image).colour = isChosen and ui.paper or ui.accent
end

-- The sliders follow the chosen part, which has a white frame; what they tell meanwhile is no wish of the player.
local function choose(part)
    if chosen and chosen:alive() then mark(chosen, false) end
    chosen, isShowing = part, true
    if part then
        mark(part, true)
        size.value, alpha.value = (part:GetScale() - 0.5) / 1.5, (part:GetAlpha() - 0.2) / 0.8
    end
    size.interactable, alpha.interactable, isShowing = part ~= nil, part ~= nil, false
end

local function close()
    choose(nil)
    manager:SetPlayerInteractionEnabled(false)
    windows.uncover(arrange)
    canvas.sceneObject.active = false
    done()
end

-- Also after a text of a friend was tried.
local function asKept()
    manager:SetOverridesFromJson(Settings.getText "arrangement")
    close()
end

local function save()
    manager:SaveModified()
    Settings.setText("arrangement", manager:GetOverridesAsJson())
    close()
end

-- From a friend: it counts once it is kept. What can't be read stays there, to be mended.
local function take()
    if not manager:SetOverridesFromCompressedJson((field.text:gsub("%s", ""))) then return tell("arrangeWrong", ui.accent) end
    choose(chosen)
    showText()
end

local function build()
    canvas = ui.canvas("Arrange", 90, ui.phone)
    local isSmall = LC_OnHookHelper.IsMobile()          -- there it stands below the bar and beside the quest
    local page = ui.plate(canvas.transform, isSmall and 64 or 0, isSmall and 56 or 0, 560, 488, ui.ink, { 0.5, 0.5 })
    arrange.inside = page.transform
    ui.text(page.transform, "arrange", 30, 40, 24, 480, ui.accent)
    ui.text(page.transform, isSmall and "arrangeTouchHint" or "arrangeHint", 18, 40, 72, 480, ui.quiet)
    ui.text(page.transform, "partSize", 22, 40, 112, 160)
    size = ui.slider(page.transform, 200, 108, 320, 0, function(value) if chosen and not isShowing then chosen:SetScale(0.5 + value * 1.5) end end)
    ui.text(page.transform, "partAlpha", 22, 40, 156, 160)
    alpha = ui.slider(page.transform, 200, 152, 320, 0, function(value) if chosen and not isShowing then chosen:SetAlpha(0.2 + value * 0.8) end end)
    note = ui.text(page.transform, "arrangeShare", 18, 40, 204, 480, ui.quiet)
    field = ui.field(page.transform, "arrangeText", 40, 236, 320)
    ui.button(page.transform, "takeOver", 376, 236, 144, take)
    ui.button(page.transform, "keep", 40, 320, 480, save, true)
    ui.button(page.transform, "asBefore", 40, 392, 232, asKept)
    ui.button(page.transform, "asMade", 288, 392, 232, function() manager:ResetAll(); choose(chosen); showText() end)
    manager:SetGlobalAlphaRange(0.2, 1)
    manager:RegisterPointerEnter(choose)
end

-- Whoever is pressed is chosen, also when it is dragged at once. Until then it is the first one.
local function listen()
    local parts = Scene.findAll(UILayoutPlugin)
    choose(parts[1])
    for _, part in ipairs(parts) do
        if not heard[part] then
            heard[part] = true
            part.mask:add(PointerTrigger):on(PointerEventKind.down):add(function() choose(part) end)
        end
    end
end

-- Makes something a part that can be put elsewhere, by a name. Frame: what is framed of it, if that isn't all.
function arrange.add(name, element, frame)
    local rect = element.transform
    local mask = SceneObject("Over", (frame or element).transform):add(Image)
    mask.sprite, mask.kind, mask.colour = Asset.load("UI/Frame", Sprite), ImageKind.sliced, ui.accent
    mask.transform:fill(-4)
    mask.sceneObject.active = false
    element.sceneObject.active = false                  -- it takes its place as soon as it is there
    local part = element.sceneObject:add(UILayoutPlugin)
    part.pluginName, part.defaultAnchor, part.defaultAnchorPos, part.mask = name, rect.anchorMin, rect.anchoredPosition, mask.sceneObject
    element.sceneObject.active = true
end

function arrange.open(whenDone)
    if not canvas then build() end
    windows.cover(arrange)
    done, canvas.sceneObject.active = whenDone, true
    manager:SetPlayerInteractionEnabled(true)
    showText()
    choose(nil)
end

-- The text is that of what is seen. The settings have the one that counts until another is kept.
function arrange.update()
    if not arrange.isOpen then return end
    if not chosen then listen() end                     -- they are there a moment later than this page
    if not manager:IsModified() then return end
    manager:SaveModified()
    showText()
end

arrange.leave = asKept

return arrange
