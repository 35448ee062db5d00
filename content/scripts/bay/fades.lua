-- What fades so that the camera sees past it: small things right before it, and whatever stands before those who are looked at for a moment.
-- And her outline, while something hides her all the same.
local hero, view, figure, quality = require "bay.hero", require "bay.view", require "bay.figure", require "bay.quality"

local fades = {
    filled = 0,                                         -- how much of the picture is filled by what is near and stays, from 0 to 1
    isHidden = false,                                   -- that hides her
}
local secondsBetweenLooks <const> = 0.1
local untilLook = 0
local lineOfSight <const> = Probe.sphere(0.03)
local solid <const> = UT_Layer.MASK_SCENEOBJECT | UT_Layer.MASK_GROUND | UT_Layer.MASK_DEFAULT | UT_Layer.MASK_OBSTRUCT

-- ---- before those who are looked at ----

local covering = {}

-- Whatever stands between a lens and those places fades, until "fades.restore".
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
local leastCovered <const> = 3                          -- in so many places of the picture something small is in the way
local middleOfPicture <const> = Probe.sphere(0.45)

-- Small things that are of no use go out of sight, wholly; those before the middle of the picture even if they are thin.
-- Far: metres before the camera, or nothing while it isn't behind her.
local function vanish(far)
    local before = vanished
    for _, node in pairs(before) do
        if node:alive() then HideOcclusionModel.Instance:RemoveFadeTrans(node) end
    end
    vanished = {}
    if not far then return end
    local camera = Camera.main.transform
    local angles = camera.eulerAngles
    local filled, things = view.filled(camera.position, angles.y, (angles.x + 180) % 360 - 180, far)
    for _, hit in ipairs(Physics.sweepAll(middleOfPicture, Ray(camera.position, camera.forward), far, UT_Layer.MASK_SCENEOBJECT)) do
        if things[hit.collider] then things[hit.collider] = leastCovered end
    end
    fades.filled = filled
    for collider, count in pairs(things) do
        if count >= (before[collider] and 1 or leastCovered) then         -- a lantern that sways doesn't come and go
            vanished[collider] = collider.transform
            HideOcclusionModel.Instance:AddFadeTrans(collider.transform)
        end
    end
end

-- ---- after a cut ----

local secondsOfCut <const> = 0.25                       -- in which what is in the way goes at once
local secondsLeft = 0                                   -- of them
local usualSpeed                                        -- at which it fades otherwise, as a part of it in a second
local coarseStep <const> = 0.4                          -- of a fade that is no fade any more

function fades.cut() secondsLeft, untilLook = secondsOfCut, 0 end

-- Nobody sees ghosts of crates and people then, nor where there are so few pictures in a second that each would show some.
local function hurry(delta)
    local effects = RD_RenderEffectController.Instance
    usualSpeed, secondsLeft = usualSpeed or effects.occludeFadeSpeed, math.max(0, secondsLeft - delta)
    effects.occludeFadeSpeed = (secondsLeft > 0 or delta * usualSpeed > coarseStep) and 1000 or usualSpeed
    if secondsLeft <= 0 then return end
    Camera.main.sceneObject:get(CameraBrain):step()     -- what is in the way there, not where it was before the cut
    HideOcclusionModel.Instance:UpdateOccludeObj()
    figure.allGiveWay(Camera.main.transform.position)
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
function fades.cover(lens, place)
    for _, hit in ipairs(view.between(lens, place)) do
        if stays(hit) then return true end
    end
    return false
end

-- Whether neither her belt nor her face is seen from a lens, past what fades. Who only has a post before her feet isn't hidden.
function fades.hide(lens)
    return isBlocked(lens, Vector3(hero.x - lens.x, hero.y + 0.95 - lens.y, hero.z - lens.z))
        and isBlocked(lens, Vector3(hero.x - lens.x, hero.y + 1.5 - lens.y, hero.z - lens.z))
end

-- After the camera has moved. Far: as many metres as are kept free before it while it is behind her. IsElsewhere: it looks at what she is no part of.
function fades.update(delta, far, isElsewhere)
    untilLook = untilLook - delta
    if untilLook <= 0 then
        untilLook = secondsBetweenLooks
        vanish(far)
        fades.isHidden = not isElsewhere and fades.hide(Camera.main.transform.position)
        quality.hide(fades.isHidden)
        RD_RenderEffectController.Instance.enableModelFade = not isElsewhere           -- no house fades for her while something else is looked at
    end
    hurry(delta)
end

return fades
