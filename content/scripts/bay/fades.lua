-- What fades so that the camera sees past it: small things right before it, and whatever stands before those who are looked at for a moment.
-- And her outline, while something hides her all the same.
local hero, view, figure, quality = require "bay.hero", require "bay.view", require "bay.figure", require "bay.quality"

-- How much of the picture is filled by what is near and stays; and whether that hides her.
local fades = { filled = 0, isHidden = false }
local again <const> = 0.1                               -- seconds between two looks
local untilLook = 0
local line <const> = Probe.sphere(0.03)
local walls <const> = UT_Layer.MASK_SCENEOBJECT | UT_Layer.MASK_GROUND | UT_Layer.MASK_DEFAULT | UT_Layer.MASK_OBSTRUCT

-- ---- before those who are looked at ----

local covering = {}

-- Whatever stands between a place and them, until "fades.restore".
function fades.clear(from, places)
    for _, place in ipairs(places) do
        for _, hit in ipairs(view.between(from, place)) do
            local node = hit.collider.transform
            covering[node] = true
            HideOcclusionModel.Instance:AddFadeTrans(node)
        end
    end
end

function fades.restore()
    for node in pairs(covering) do if node:alive() then HideOcclusionModel.Instance:RemoveFadeTrans(node) end end
    covering = {}
end

-- ---- right before the camera ----

local vanished = {}                                     -- small things, by their colliders
local few <const>, thin <const> = 3, Probe.sphere(0.45) -- in so many places of the picture something small is in the way

-- Those that are of no use go out of sight, wholly; those before the middle of the picture even if they are thin. Far: metres, as long as she follows them.
local function vanish(far)
    local before = vanished
    for _, node in pairs(before) do if node:alive() then HideOcclusionModel.Instance:RemoveFadeTrans(node) end end
    vanished = {}
    if not far then return end
    local at = Camera.main.transform
    local angles = at.eulerAngles
    local part, things = view.filled(at.position, angles.y, (angles.x + 180) % 360 - 180, far)
    for _, hit in ipairs(Physics.sweepAll(thin, Ray(at.position, at.forward), far, UT_Layer.MASK_SCENEOBJECT)) do
        if things[hit.collider] then things[hit.collider] = few end
    end
    fades.filled = part
    for collider, count in pairs(things) do
        if count >= (before[collider] and 1 or few) then         -- a lantern that sways doesn't come and go
            vanished[collider] = collider.transform
            HideOcclusionModel.Instance:AddFadeTrans(collider.transform)
        end
    end
end

-- ---- after a cut ----

local sudden, blink <const>, usual = 0, 0.25, nil       -- seconds after it in which what is in the way goes at once; how fast it fades otherwise
local coarse <const> = 0.4                              -- a step of a fade that is no fade any more

function fades.cut() sudden, untilLook = blink, 0 end

-- Nobody sees ghosts of crates and people then, nor where there are so few pictures in a second that each would show some.
local function hurry(delta)
    local effects = RD_RenderEffectController.Instance
    usual, sudden = usual or effects.occludeFadeSpeed, math.max(0, sudden - delta)
    effects.occludeFadeSpeed = (sudden > 0 or delta * usual > coarse) and 1000 or usual
    if sudden <= 0 then return end
    Camera.main.sceneObject:get(CameraBrain):step()     -- what is in the way there, not where it was before the cut
    HideOcclusionModel.Instance:UpdateOccludeObj()
    figure.allGiveWay(Camera.main.transform.position)
end

-- ---- each frame ----

local function stays(hit)
    local model = HideOcclusionModel.GetBindingFromTransform(hit.collider.transform)
    return not model or not model.m_bEnableOcclusionFade
end

local function isBlocked(from, way)
    for _, hit in ipairs(Physics.sweepAll(line, Ray(from, way), way:length() - 0.4, walls)) do if stays(hit) then return true end end
    return false
end

-- Whether anything that doesn't fade stands before somebody's chest or head.
function fades.cover(from, place)
    for _, hit in ipairs(view.between(from, place)) do if stays(hit) then return true end end
    return false
end

-- Whether neither her face nor her belt is seen from a place, past what fades. Who only has a post before her feet isn't hidden.
function fades.hide(from)
    return isBlocked(from, Vector3(hero.x - from.x, hero.y + 0.95 - from.y, hero.z - from.z))
        and isBlocked(from, Vector3(hero.x - from.x, hero.y + 1.5 - from.y, hero.z - from.z))
end

-- After the camera has moved. Far: as many metres as are kept free before it while it is behind her. IsElsewhere: it looks at what she is no part of.
function fades.update(delta, far, isElsewhere)
    untilLook = untilLook - delta
    if untilLook <= 0 then
        untilLook = again
        vanish(far)
        fades.isHidden = not isElsewhere and fades.hide(Camera.main.transform.position)
        quality.hide(fades.isHidden)
        RD_RenderEffectController.Instance.enableModelFade = not isElsewhere           -- no house fades for her while something else is looked at
    end
    hurry(delta)
end

return fades
