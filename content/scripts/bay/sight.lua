-- Whom the camera looks at is greeted with a click, anywhere else a click leads there; and who stands in its way to the player fades.
local hero, ways, plates = require "bay.hero", require "bay.ways", require "bay.plates"

local sight = {}
local near <const> = 0.55
local seen <const> = UT_Layer.MASK_NPC | UT_Layer.MASK_GROUND | UT_Layer.MASK_SCENEOBJECT
local bodies, inWay, last = {}, {}, 0

function sight.init()
    local looker = LC_CamOcclusionManager.Instance
    looker.m_OnOcclusionChange = function(id, isInWay) inWay[id] = isInWay or nil end
    looker:OnTargetCreate()
end

-- Gives somebody a number, and something to hit.
function sight.add(body)
    last = last + 1
    body.id, body.shown = last, 1
    bodies[last] = body
    local hit = SceneObject("Hit", body.object.transform)
    hit.layer = UT_Layer.ID_NPC
    local shape = hit:add(CapsuleCollider)
    shape.centre, shape.height, shape.radius = { 0, 0.9, 0 }, 2, 0.6         -- easy to point at past her shoulder
    body.object:add(CP_ColliderBase):Build(last, 0, false, false, 0)
end

function sight.remove(body) bodies[body.id], inWay[body.id] = nil, nil end

local function fade(body, eye, delta)
    local isBefore = inWay[body.id] and UT_ShapeManager.GetPointToSegmentShortestDistance({ body.place.x, body.place.z }, { eye.x, eye.z }, { hero.x, hero.z }) < near
    local wanted = isBefore and 0.3 or 1
    if body.shown == wanted then return end
    local step = delta * 4
    body.shown = math.max(body.shown - step, math.min(body.shown + step, wanted))
    body.figure:fade(body.shown)
end

function sight.update(delta, leads)
    local eye = Camera.main.transform.position
    for _, body in pairs(bodies) do fade(body, eye, delta) end
    if leads and Cursor.locked and Input.wentDown(Key.mouseLeft) and not plates.tap(Screen.width / 2, Screen.height / 2) then
        local isHit, id = PS_Physics.CameraCenterRayCastLua(Camera.main, 20, seen, false)
        if isHit and bodies[id] then bodies[id]:use() else ways.point(Camera.main:viewportRay(Vector2(0.5, 0.5))) end
    end
end

function sight.close()
    local looker = LC_CamOcclusionManager.Instance
    looker:OnTargetRemove()
    looker.m_OnOcclusionChange = nil
end

return sight
