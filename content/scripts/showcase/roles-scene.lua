-- The panel is an empty shell with a place for what comes into it. Once that is there, the panel's own container has its buttons and texts.
local ui = require "bay.ui"

local name <const> = "ui_sys_chooserolepanel"
local roles <const> = {
    { "Mira", 12, "yesterday" }, { "Bo", 7, "on Sunday" }, { "Chen 陈", 31, "today" }, { "Dara", 3, "in spring" },
    { "Emil", 18, "today" }, { "Fang 方", 22, "on Friday" }, { "Grete", 9, "last week" }, { "Hai 海", 15, "today" },
    { "Ida", 1, "never" }, { "Jun 俊", 27, "yesterday" }, { "Kaya", 5, "in summer" }, { "Lin 林", 40, "today" }
}
local plate = ui.plate(ui.canvas("Roles").transform, 300, 0, 1272, 488, "#1C2333", { 0.5, 0.5 })
local panel = plate.sceneObject:add(UIContainer)
local root = SceneObject("Group_MobileRoot_RTransform", plate.transform):add(UIRect)
root:fill(0)
plate.sceneObject.name, root.sceneObject.active = name, false

local card, chosen, wait, isTaken = nil, 0, 0, false
local bodies <const>, figure = { "hero", "sailor", "keeper", "gardener", "fisher" }, nil
local plain                                             -- the colour of who isn't chosen

local function mark(number, colour, letters)
    if number > 0 then panel:GetButton(number - 1).targetGraphic.colour, panel:GetTmpText(number - 1).colour = colour, letters end
end

local function choose(number)
    plain = plain or panel:GetButton(0).targetGraphic.colour
    mark(chosen, plain, ui.paper)
    mark(number, ui.accent, ui.night)
    chosen = number
    if figure then figure:destroy() end
    figure = Asset.load("people/" .. bodies[(number - 1) % #bodies + 1], ObjectTemplate):instantiate()
    figure.transform.eulerAngles = { 0, 160, 0 }
    figure:get(Animator):play "Wave"
    local who = roles[number]
    card:GetTmpText(0).text, card:GetTmpText(1).text, card:GetTmpText(2).text = "Last seen " .. who[3], who[1], "Grade " .. who[2]
end

if RodavadEzovCharacterPanelContent.Applies(name) then
    RodavadEzovCharacterPanelContent.Prepare(plate.sceneObject, function()
        card = panel:GetRectTransform(0).sceneObject:get(UIContainer)
        RodavadEzovCharacterPanelContent.PrepareRoleCard(card.sceneObject)
        for number, who in ipairs(roles) do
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
