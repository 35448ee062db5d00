-- A thousand pictures that are made one after another, all in one texture: it grows with them, and shrinks when most of them go.
local Panel, shells = require "showcase.panel", require "bay.shells"

local side <const>, step <const>, columns <const>, name <const> = 28, 31, 40, "Shells"
local manager, atlas = DynamicAtlasManager.Instance, Texture2DKeyAtlas(name, BOX_PACKER_TYPE.GreedyRow, TextureFormat.rgba8, 100)
atlas.atlas.padding = 2
atlas:Pack {}

local function place(element, x, y, width, height)
    local rect = element.rect
    rect:setAnchors({ 0, 1 }, { 0, 1 })
    rect.pivot, rect.size, rect.anchoredPosition = { 0, 1 }, { width, height }, { x, -y }
    return element
end

local canvas = SceneObject("Shells"):add(Canvas)
canvas.referenceSize = { 1280, 720 }
local board = SceneObject("Board", canvas.transform):add(UIRect)
board:setAnchors({ 0.5, 0.5 }, { 0.5, 0.5 })
board.size, board.anchoredPosition = { columns * step, 25 * step }, { 40, 8 }
board.localScale = { 0.66, 0.66, 1 }
local sheet = place(SceneObject("The atlas", canvas.transform):add(RawImage), 0, 0, 132, 132)
sheet.rect:setAnchors({ 1, 1 }, { 1, 1 })
sheet.rect.pivot, sheet.rect.anchoredPosition = { 1, 1 }, { -24, -16 }

local function tell(words, y)
    local label = place(SceneObject("Words", canvas.transform):add(Label), 0, 0, 168, 20)
    label.rect:setAnchors({ 1, 1 }, { 1, 1 })
    label.rect.pivot, label.rect.anchoredPosition = { 1, 1 }, { -6, -y }
    label.text, label.fontSize, label.colour, label.align = words, 13, "#A9A7C4", TextAlign.centre
end
tell("Icons of the maps", 154)
tell("Pictures out of files", 240)

-- All icons of the maps in turn, out of the atlas that has them.
local icons = place(SceneObject("Icons of the maps", canvas.transform):add(Image), 0, 0, 64, 64)
icons.rect:setAnchors({ 1, 1 }, { 1, 1 })
icons.rect.pivot, icons.rect.anchoredPosition = { 1, 1 }, { -58, -172 }
local player = icons.sceneObject:add(LC_PlayAllAtlas)
player:SetDuration(0.6)
player:SetAtlas("maps.spriteatlasv2", nil)

-- Pictures out of files, which share an atlas from then on.
for number, file in ipairs { "boat", "fish", "shell" } do
    local image = place(SceneObject(file, canvas.transform):add(Image), 0, 0, 48, 48)
    image.rect:setAnchors({ 1, 1 }, { 1, 1 })
    image.rect.pivot, image.rect.anchoredPosition = { 1, 1 }, { -66, -200 - number * 60 }
    UT_ResourceUtils.LoadUObjectToID("sign-" .. file .. ".sprite", 2, function(loaded)
        manager:LoadSpriteToDynamicAtlas("Signs", loaded, image, BOX_PACKER_TYPE.GreedyRow)
    end)
end

local panel = Panel("Shells", "pictures", "atlas", "draws")
local images, pictures, shown, rested, most = {}, {}, 0, 0, shells.count

local function add()
    shown = shown + 1
    local key = "shell " .. shown
    pictures[key] = pictures[key] or shells.draw(shown, side)
    if atlas:GetIndex(key) < 0 then atlas:Add(key, pictures[key]) end
    local image = images[shown]
    if not image then
        image = place(SceneObject(key, board):add(Image), (shown - 1) % columns * step, (shown - 1) // columns * step, side, side)
        image.pointerTarget = false
        images[shown] = image
    end
    image.sceneObject.active = true
    manager:SetTextureAtlas(image, name, key)
end

-- All but the first ones go; those that stay move together in a smaller texture.
local function leave(count)
    local left = {}
    for number = 1, shown do
        local key = "shell " .. number
        if number <= count then left[key] = pictures[key] else manager:RemoveImageBindHandle(images[number]); images[number].sceneObject.active = false end
    end
    shown = count
    atlas:Pack(left)
end
panel:link("most of them go", function() leave(shown // 5) end)

function Update(delta)
    if shown < most then
        for _ = 1, math.min(6, most - shown) do add() end
    else
        rested = rested + delta
        if rested > 6 then rested = 0; leave(180) end
    end
    sheet.texture = atlas.atlas.atlas
    panel:show(shown, ("%d x %d"):format(atlas.atlas.width, atlas.atlas.height), Gpu.lastFrame.draws)
end

function Close() atlas:Dispose() end
