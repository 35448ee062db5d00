-- The quality settings: five grades of how rich the picture is. The first start takes the one that fits the machine. What the player chooses is kept.
local quality = {}
local current                                           -- the grade that counts now, as soon as it is known
local glowing = false                                   -- the transform of who glows; false until quality.light is first called
local isHidden = false                                  -- whether something stands before the player's figure

-- What the grades differ in; all have the same colours and soft edges.
--     scale         the size of the picture against the window
--     shadows       whether things have shadows in the sun
--     outline       whether the player's figure has an outline behind walls, and whether somebody can glow
--     mirrors       whether the sea and wet ground show what stands over them
--     frameRate     the most frames a second; 0: as many as the display shows
local grades <const> = {
    { scale = 0.55, shadows = false, outline = false, mirrors = false, frameRate = 30 },
    { scale = 0.75, shadows = false, outline = false, mirrors = false, frameRate = 60 },
    { scale = 1, shadows = true, outline = true, mirrors = false, frameRate = 60 },
    { scale = 1, shadows = true, outline = true, mirrors = true, frameRate = 0 },
    { scale = 1.5, shadows = true, outline = true, mirrors = true, frameRate = 0 }
}

-- A feature of the picture of the world, by the name that it has in "game/settings/universalrp-mediumquality.json".
local function feature(name) return RenderPipeline.current.paths[1]:GetRendererFeature(name) end

-- The sea only mirrors what is drawn earlier in a frame. So it is drawn after all that is solid, in a later queue, as long as it mirrors.
local queueOfSolid <const> = 2000
local queueAfterSolid <const> = 2501

local function mirror(level, on)
    local sea = Asset.load("materials/water", Material)
    sea:setKeyword("_USE_WATER_REFLECTION", on)
    sea.queue = on and queueAfterSolid or queueOfSolid
    level:ShowDepthAndColor(on)
    local rain = Scene.find(RD_RainFlashController)
    if rain then rain.enableReflection = on end         -- it may rain already
end

local glow <const> = 11                                 -- the program's number for the effect of quality.light

local function apply(number)
    current = number
    local grade, level = grades[number], QS_QualitySystem.Instance:GetQSType(0)
    QS_QualitySystem.Instance:SetDriverDetialLevel(number - 1)
    level:SetTargetRenderScale(grade.scale)
    level:ShowMainLightShadow(grade.shadows)
    local drawsShadows = grade.shadows and not Gpu.saveWork
    UI_Utils.SetLightDepthState(not drawsShadows)       -- figures are at least darker where the sun doesn't reach them
    level:SetAntiAliasing(true)
    level:ClosePostProcess(true)                        -- switches it on, in spite of its name: bright colours need it at each grade
    URP_RenderFeatureControl.Instance:SetEffectActive(glow, grade.outline)
    level:SetObstructedOutline(grade.outline and isHidden)
    mirror(level, grade.mirrors)
    level:SetFrameTime(grade.frameRate)
    if grade.frameRate == 0 then level:SetVSyncCount(1) end
end

function quality.init()
    QS_QualitySystem.Instance:Init()
    local level = QS_QualitySystem.Instance:GetQSType(0)
    level.m_kMainCamera = Camera.main
    URP_RenderFeatureControl.Instance:Init()            -- from here on blurs and outlines can be switched
    QS_RenderLevel.LeastRenderScale = 0.5               -- machines without a graphics card need small pictures
    local kept = Settings.getInt("quality", 0)
    current = nil
    if kept < 0 or kept >= #grades then Log.warning(("The setting quality = %s isn't known here: it is %s"):format(kept, quality.number() - 1)) end
    apply(quality.number())
    quality.draw(quality.isDrawn())
end

-- Lets somebody glow along the inner edges of his figure, so strongly. Without a transform nobody glows.
function quality.light(transform, strength)
    if transform == glowing then return end
    glowing = transform
    local settings = feature("HighLightOutline").settings
    settings.target, settings.alpha = transform, strength or 0.3
end

-- Says whether something hides the player's figure now. While something does, the figure has an outline, at grades that show it.
function quality.hide(isNow)
    if isNow == isHidden then return end
    isHidden = isNow
    QS_QualitySystem.Instance:GetQSType(0):SetObstructedOutline(grades[quality.number()].outline and isHidden)
end

-- Says whether the player's figure stands before whoever has an outline. If so, the outline is drawn behind her.
function quality.cover(isBefore) feature("PlayerBeforeOutline").active = isBefore end

-- Whether the world looks as if somebody had gone over it with a pen. What the player chooses is kept.
function quality.isDrawn() return Settings.getInt("ink", 0) == 1 end

-- When the grass is drawn in a frame. If there are such lines, it comes after them, or each blade would have one.
local afterSolid <const> = 300
local afterLines <const> = 445

-- Switches these lines on or off, and keeps that.
function quality.draw(isDrawn)
    Settings.setInt("ink", isDrawn and 1 or 0)
    feature("Outline").active = isDrawn
    feature("Grass").position = isDrawn and afterLines or afterSolid
end

-- Lays the ring on the ground that marks where a stone or a way ends. At the lowest two grades the program lifts such rings above the ground: there
-- the pictures in the ring go down by as much.
local liftedUpTo <const> = 2                            -- the grade
local liftedBy <const> = 0.5                            -- metres

function quality.lay(ring)
    local height = quality.number() <= liftedUpTo and -liftedBy or 0
    for _, name in ipairs { "Reached", "Off" } do ring.transform:find(name).localPosition = { 0, height, 0 } end
end

function quality.close() QS_QualitySystem.Instance:UnInit() end

-- The grade, from 1 to 5. The program and the settings count from 0.
function quality.number()
    if current then return current end
    local ofMachine = QS_QualitySystem.Instance:GetDriverDetialLevel()
    return math.max(1, math.min(#grades, Settings.getInt("quality", ofMachine) + 1))
end

function quality.choose(number)
    Settings.setInt("quality", number - 1)
    apply(number)
end

return quality
