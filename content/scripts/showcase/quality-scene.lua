-- The grades of quality, and the effects over the whole picture. Without a key they take turns by themselves.
local ui = require "bay.ui"

local figures = Scene.findObject("Figures"):get(Label)
local hero = Asset.load("people/hero", ObjectTemplate):instantiate()
hero.transform.position = { 1.7, 0, 4 }
hero.transform.eulerAngles = { 0, 200, 0 }
hero:get(Animator):play("Walk")
RD_Utils.SetSceneNodeLayer(hero, UT_Layer.ID_PLAYER)

-- Her soft shadow lies on whatever is below her.
local shadow, spot = hero:add(CP_ObjectCollider), hero.transform:find("Spot")
spot.sceneObject.active = false
shadow.m_bUseRoleShadow, shadow.m_kShadowTrans = true, hero.transform
shadow:ShowShadow()

RenderPipeline.current = Asset.load("showcase/quality", RenderPipeline)
URP_RenderFeatureControl.Instance:Init()
QS_RenderLevel.LeastRenderScale = 0.25
local level = QS_RenderLevel()
level:Init()
level.m_kMainCamera = Camera.main

local through <const>, outline <const>, blur <const>, speed <const>, behind <const> = 4, 8, 9, 10, 16        -- as quality settings count effects
local names <const> = {
    [through] = "seen through the wall", [outline] = "outlined", [blur] = "soft blur", [speed] = "speed", [behind] = "outlined behind the wall"
}
local grades <const> = {
    "a quarter as fine, no shadows", "half as fine, no shadows", "full size, with shadows", "with smooth edges too", "finer than the screen, smooth edges"
}
local keys <const> = { [Key.b] = blur, [Key.v] = speed, [Key.space] = through, [Key.o] = behind, [Key.p] = outline }
local on, grade, turn, time, touched = {}, 4, 0, 0, false

local function switch(effect, isOn)
    if effect == blur or effect == speed then on[blur], on[speed] = nil, nil end        -- only one blur at a time
    on[effect] = isOn or nil
    if effect == behind then level:SetObstructedOutline(isOn)
    elseif effect == outline then level.PostEffect:SetHighLightOutLine(isOn)
    else RD_Utils.URPFeature(effect, isOn) end
end

local function choose(number)
    grade = number
    level:SetTargetRenderScale(({ 0.25, 0.5, 1, 1, 1.5 })[number])
    level:ShowMainLightShadow(number > 2)
    level:SetAntiAliasing(number > 3)
end

-- The left half stays as coarse as can be, to compare with.
local coarse, split = SceneObject("Coarse eye", Camera.main.transform):add(Camera), ui.canvas("Split", -1)
coarse:copyFrom(Camera.main)
coarse.target, coarse.shadows, coarse.smooth = RenderTexture(320, 180, TextureFormat.rgba8, true), false, false
coarse.target.filter = TextureFilter.point
local half = SceneObject("Coarse", split.transform):add(RawImage)
half.texture, half.uV, half.pointerTarget = coarse.target, { 0, 0, 0.5, 1 }, false
half.transform:setAnchors({ 0, 0 }, { 0.5, 1 })
half.transform.sizeDelta = { 0, 0 }
local line = SceneObject("Line", split.transform):add(Image)
line.colour, line.pointerTarget = ui.accent, false
line.transform:setAnchors({ 0.5, 0 }, { 0.5, 1 })
line.transform.sizeDelta = { 4, 0 }
local function sign(x)
    local plate = ui.plate(split.transform, x, -100, 150, 44, ui.ink, { 0.5, 0 })
    return ui.label(plate.transform, 24, 0, 6, 150, ui.paper, TextAlign.centre)
end
sign(-90).text = "Quality 1"
local right = sign(90)

local function show()
    local parts = {}
    for effect in pairs(on) do parts[#parts + 1] = names[effect] end
    local record = QS_ProfilerRecord.Instance
    local says = "Quality %d of 5: %s\n%d pictures a second, %d draws, %d triangles"
    split.sceneObject.active, coarse.enabled = #parts == 0, #parts == 0          -- effects are over the whole picture
    right.text = "Quality " .. grade
    figures.text = says:format(grade, #parts > 0 and table.concat(parts, ", ") or grades[grade], record:FPS(), record:DrawCalls(), record:Triangles())
end

choose(4)

function Update(delta)
    time = time + delta
    hero.transform.position = { 1.7 - math.sin(time * 0.5) * 2, 0, 4 }
    hero.transform.eulerAngles = { 0, math.cos(time * 0.5) < 0 and 90 or 270, 0 }
    for number = 1, 5 do
        if Input.wentDown(Key["digit" .. number]) then touched = true; choose(number) end
    end
    for key, effect in pairs(keys) do
        if Input.wentDown(key) then touched = true; switch(effect, not on[effect]) end
    end
    if not touched and time > turn * 2 then
        -- Coarse, plain and finest, then each effect.
        local order <const> = { behind, through, outline, speed, blur }
        local last, next = order[(turn - 4) % 8 + 1], order[(turn - 3) % 8 + 1]
        if last then switch(last, false) end
        if next then switch(next, true) else choose(turn % 8 * 2 + 1) end
        turn = turn + 1
    end
    level:UpdateRenderScaleInterpolation()
    QS_ProfilerRecord.Instance:Update()
    show()
end
