-- A thousand pictures that are made one after another, all in one texture: it grows with them, and shrinks when most of them go.
local Panel, shells = require "showcase.panel", require "bay.shells"

local side <const>, name <const> = 28, "Shells"
local manager, atlas = DynamicAtlasManager.Instance, Texture2DKeyAtlas(name, BOX_PACKER_TYPE.GreedyRow, TextureFormat.rgba8, 100)
atlas.atlas.padding = 2
atlas:Pack {}

local function pin(element, x, y, width, height)
    local rect = element.rect
    rect:setAnchors({ 0, 1 }, { 0, 1 })
    rect.pivot, rect.size, rect.anchoredPosition = { 0, 1 }, { width, height }, { x, -y }
    return element
end

local canvas = SceneObject("Shells"):add(Canvas)
canvas.referenceSize = { 1280, 720 }
local board = SceneObject("Board", canvas.transform):add(UIRect)
board:setAnchors({ 0.5, 0.5 }, { 0.5, 0.5 })
board.size, board.anchoredPosition = { 0, 0 }, { -26, 14 }

-- In the column at the right, so far below its top.
local function beside(element, x, y, width, height)
    pin(element, 0, 0, width, height)
    element.rect:setAnchors({ 1, 1 }, { 1, 1 })
    element.rect.pivot, element.rect.anchoredPosition = { 0.5, 1 }, { x - 140, -y }
    return element
end
local function tell(words, y)
    local label = beside(SceneObject("Words", canvas.transform):add(Label), 0, y, 240, 24)
    label.text, label.fontSize, label.colour, label.align = words, 16, "#A9A7C4", TextAlign.centre
end
tell("The one texture", 32)
local sheet = beside(SceneObject("The atlas", canvas.transform):add(RawImage), 0, 64, 224, 224)
tell("Pictures out of files", 330)
tell("Icons of the maps, in turn", 450)

-- All icons of the maps in turn, out of the atlas that has them.
local icons = beside(SceneObject("Icons of the maps", canvas.transform):add(Image), 0, 486, 32, 32)
local player = icons.sceneObject:add(LC_PlayAllAtlas)
player:SetDuration(0.6)
player:SetAtlas("maps.spriteatlasv2", nil)

-- Pictures out of files, which share an atlas from then on.
for number, file in ipairs { "boat", "fish", "shell" } do
    local image = beside(SceneObject(file, canvas.transform):add(Image), (number - 2) * 72, 362, 56, 56)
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
        image = SceneObject(key, board):add(Image)
        local away, angle = (shown / most) ^ 0.56, shown * 2.39996       -- as seeds lie in a sunflower
        image.rect.size = { 14 + 12 * away, 14 + 12 * away }
        image.rect.anchoredPosition = { 384 * away * math.cos(angle), 318 * away * math.sin(angle) }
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
