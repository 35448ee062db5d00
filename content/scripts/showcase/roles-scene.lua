-- The panel is an empty shell with a place for what comes into it. Once that is there, the panel's own container has its buttons and texts.
local figure, ui = require "bay.figure", require "bay.ui"

local name <const> = "ui_sys_chooserolepanel"
local roles <const> = {
    { "Mira", 12, "yesterday", { skin = "rosy", hair = "hair-fringe_brown", top = "vest_teal", legs = "trousers_brown", over = "neckerchief_red" } },
    { "Bo", 7, "on Sunday", { skin = "tan", hair = "hair-short_grey", hat = "cap_navy", face = "beard_grey", top = "shirt_cream", legs = "trousers_slate" } },
    { "Chen", 31, "today", { skin = "fair", hair = "hair-knot_black", top = "coat_rust", legs = "trousers_slate" } },
    { "Dara", 3, "in spring", { skin = "dark", hair = "hair-fringe_black", top = "sailor-jacket_navy", legs = "trousers_cream", over = "neckerchief_yellow" } },
    { "Emil", 18, "today", { skin = "fair", hair = "hair-short_red", top = "vest_green", legs = "trousers_brown" } },
    { "Fang", 22, "on Friday", { skin = "tan", hair = "hair-long_black", hat = "straw-hat_red", top = "shirt_mustard", legs = "skirt_blue" } },
    { "Grete", 9, "last week", { skin = "fair", hair = "hair-long_grey", hat = "scarf_rose", top = "vest_plum", legs = "skirt_green" } },
    { "Hai", 15, "today", { skin = "brown", hair = "hair-short_black", hat = "cap_red", top = "shirt_navy", legs = "trousers_slate" } },
    { "Ida", 1, "never", { skin = "rosy", hair = "hair-tail_red", top = "shirt_teal", legs = "skirt_blue" } },
    { "Jun", 27, "yesterday", { skin = "tan", hair = "hair-fringe_black", top = "vest_plum", legs = "trousers_cream", over = "neckerchief_blue" } },
    { "Kaya", 5, "in summer", { skin = "brown", hair = "hair-knot_red", top = "shirt_mustard", legs = "skirt_green" } },
    { "Lin", 40, "today", { skin = "tan", hair = "hair-long_grey", face = "beard_grey", top = "coat_rust", legs = "trousers_slate" } }
}
local plate = ui.plate(ui.canvas("Roles").transform, -24, 0, 1272, 488, "#1C2333", { 1, 0.5 })
local panel = plate.sceneObject:add(UIContainer)
local root = SceneObject("Group_MobileRoot_RTransform", plate.transform):add(UIRect)
root:fill(0)
plate.sceneObject.name, root.sceneObject.active = name, false

local card, face, chosen, wait, isTaken = nil, nil, 0, 0, false
local shown                                             -- who stands beside the panel
local plain                                             -- the colour of who isn't chosen

-- All of them stand in a row far below, before an eye that sees their heads: each portrait is a part of its picture.
local far <const>, cell <const> = 30, 0.58
local eye = SceneObject("Eye of the portraits"):add(Camera)
eye.transform.position, eye.fieldOfView, eye.near, eye.far = { 0, -48.41, -far }, 2 * math.deg(math.atan(cell / 2 / far)), 20, 40
eye.clear, eye.background, eye.shadows = CameraClear.colour, "#39445F00", false
eye.target = RenderTexture(256 * #roles, 256, TextureFormat.rgba8, true)
local row = {}
for number, who in ipairs(roles) do
    who[4].head = "head_" .. who[4].skin
    local one = figure.make(who[4])
    row[number] = one
    one.transform.position, one.transform.eulerAngles = { (number - (#roles + 1) / 2) * cell, -50, 0 }, { 0, 170, 0 }
end

local function portrait(above, number, x, y, size)
    local image = ui.pin(SceneObject("Portrait", above):add(RawImage), x, y, size, size)
    image.texture, image.uV, image.pointerTarget = eye.target, { (number - 1) / #roles, 0, 1 / #roles, 1 }, false
    return image
end

local function mark(number, colour, letters)
    if number > 0 then panel:GetButton(number - 1).targetGraphic.colour, panel:GetTmpText(number - 1).colour = colour, letters end
end

local function choose(number)
    plain = plain or panel:GetButton(0).targetGraphic.colour
    mark(chosen, plain, ui.paper)
    mark(number, ui.accent, ui.night)
    chosen = number
    if shown then shown:close() end
    shown = figure.make(roles[number][4])
    shown.transform.eulerAngles = { 0, 160, 0 }
    shown:play("Wave", 1)
    face.uV = { (number - 1) / #roles, 0, 1 / #roles, 1 }
    local who = roles[number]
    card:GetTmpText(0).text, card:GetTmpText(1).text, card:GetTmpText(2).text = "Last seen " .. who[3], who[1], "Grade " .. who[2]
end

if RodavadEzovCharacterPanelContent.Applies(name) then
    RodavadEzovCharacterPanelContent.Prepare(plate.sceneObject, function()
        card = panel:GetRectTransform(0).sceneObject:get(UIContainer)
        RodavadEzovCharacterPanelContent.PrepareRoleCard(card.sceneObject)
        face = portrait(card.transform, 1, 68, 196, 224)
        for number, who in ipairs(roles) do
            portrait(panel:GetButton(number - 1).transform, number, 48, 0, 96)
            panel:GetTmpText(number - 1).text = who[1]
            panel:GetButton(number - 1).clicked:add(function() isTaken = true; choose(number) end)
        end
    end)
end

function Update(delta)
    wait = wait - delta
    if not card or isTaken or wait > 0 then return end
    wait = 2
    choose(chosen % #roles + 1)
end

function Close()
    if shown then shown:close() end
    for _, one in ipairs(row) do one:close() end
end
