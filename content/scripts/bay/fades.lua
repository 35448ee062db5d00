-- What fades so that the camera sees past it: small things right before it, and whatever stands before those who are looked at for a moment.
-- And her outline, while something hides her all the same.
local hero, view, sightline, quality = require "bay.hero", require "bay.view", require "bay.sightline", require "bay.quality"

local fades = {
    filled = 0,                                         -- how much of the picture is filled by what is near and stays, from 0 to 1
    isHidden = false,                                   -- whether something that doesn't fade hides her
}
local secondsBetweenLooks <const> = 0.1
local untilLook = 0
local lineOfSight <const> = Probe.sphere(0.03)
local solid <const> = UT_Layer.MASK_SCENEOBJECT | UT_Layer.MASK_GROUND | UT_Layer.MASK_DEFAULT | UT_Layer.MASK_OBSTRUCT

-- ---- before those who are looked at ----

local covering = {}

-- Whatever stands between a lens and some places fades, until "fades.restore".
function fades.clear(lens, places)
    for _, place in ipairs(places) do
        for _, hit in ipairs(view.between(lens, place)) do
            local node = hit.collider.transform
            covering[node] = true
            HideOcclusionModel.Instance:AddFadeTrans(node)
        end
    end
end

function fades.restore()
    for node in pairs(covering) do
        if node:alive() then HideOcclusionModel.Instance:RemoveFadeTrans(node) end
    end
    covering = {}
end

-- ---- right before the camera ----

local vanished = {}                                     -- small things, by their colliders
local leastCovered <const> = 3                          -- points of the picture that a small thing has to cover, or it may stay
local middleOfPicture <const> = Probe.sphere(0.45)

-- Small things that are of no use go out of sight, wholly; those before the middle of the picture even if they are thin.
-- Far: metres before the camera, or nothing while it isn't behind her.
local function vanish(far)
    local former = vanished
    for _, node in pairs(former) do
        if node:alive() then HideOcclusionModel.Instance:RemoveFadeTrans(node) end
    end
    vanished = {}
    if not far then return end
    local camera = Camera.main.transform
    local angles = camera.eulerAngles
    local pitch = (angles.x + 180) % 360 - 180          -- above 0 when it looks down, below 0 when it looks up
    local filled, covered = view.filled(camera.position, angles.y, pitch, far)  -- covered: how many points each small thing covers, by its collider
    for _, hit in ipairs(Physics.sweepAll(middleOfPicture, Ray(camera.position, camera.forward), far, UT_Layer.MASK_SCENEOBJECT)) do
        if covered[hit.collider] then covered[hit.collider] = leastCovered end
    end
    fades.filled = filled
    for collider, count in pairs(covered) do
        local least = former[collider] and 1 or leastCovered              -- a lantern that sways doesn't come and go
        if count >= least then
            vanished[collider] = collider.transform
            HideOcclusionModel.Instance:AddFadeTrans(collider.transform)
        end
    end
end

-- ---- after a cut ----

local secondsOfCut <const> = 0.25                       -- after a cut, in which things in the way vanish at once
local secondsLeft = 0                                   -- of "secondsOfCut"
local usualSpeed                                        -- of a fade: the part of a thing that goes in a second
local speedAtOnce <const> = 1000
local coarseStep <const> = 0.4                          -- part of a thing: when more of it would go in one frame, it vanishes at once

function fades.cut() secondsLeft, untilLook = secondsOfCut, 0 end

-- Things vanish at once after a cut, and while frames are slow: nobody sees ghosts of crates and people.
local function hurry(delta)
    local effects = RD_RenderEffectController.Instance
    usualSpeed = usualSpeed or effects.occludeFadeSpeed
    secondsLeft = math.max(0, secondsLeft - delta)
    local isAtOnce = secondsLeft > 0 or delta * usualSpeed > coarseStep
    effects.occludeFadeSpeed = isAtOnce and speedAtOnce or usualSpeed
    if secondsLeft <= 0 then return end
    Camera.main.sceneObject:get(CameraBrain):step()     -- to its new place: what matters is what is in the way there
    HideOcclusionModel.Instance:UpdateOccludeObj()
    sightline.allGiveWay(Camera.main.transform.position)
end

-- ---- each frame ----

local function stays(hit)
    local model = HideOcclusionModel.GetBindingFromTransform(hit.collider.transform)
    return not model or not model.m_bEnableOcclusionFade
end

local function isBlocked(lens, way)
    for _, hit in ipairs(Physics.sweepAll(lineOfSight, Ray(lens, way), way:length() - 0.4, solid)) do
        if stays(hit) then return true end
    end
    return false
end

-- Whether anything that doesn't fade stands before somebody's chest or head.
function fades.isCovered(lens, place)
    for _, hit in ipairs(view.between(lens, place)) do
        if stays(hit) then return true end
    end
    return false
end

-- Whether neither her belt nor her face is seen from a lens, past what fades. With only a post before her feet she isn't hidden.
function fades.isHiddenFrom(lens)
    return isBlocked(lens, Vector3(hero.x - lens.x, hero.y + 0.95 - lens.y, hero.z - lens.z))
        and isBlocked(lens, Vector3(hero.x - lens.x, hero.y + 1.5 - lens.y, hero.z - lens.z))
end

-- After the camera has moved. Far: how many metres before the camera are kept free, or nil while it isn't behind her.
-- IsElsewhere: the camera looks at something of which she is no part.
function fades.update(delta, far, isElsewhere)
    untilLook = untilLook - delta
    if untilLook <= 0 then
        untilLook = secondsBetweenLooks
        vanish(far)
        fades.isHidden = not isElsewhere and fades.isHiddenFrom(Camera.main.transform.position)
        quality.hide(fades.isHidden)
        RD_RenderEffectController.Instance.enableModelFade = not isElsewhere           -- no house fades for her while something else is looked at
    end
    hurry(delta)
end

return fades
