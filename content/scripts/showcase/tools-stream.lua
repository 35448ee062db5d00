-- Each eye but one's own is a lantern with a ring: the plots of the village that it touches are there. Two of them wander.
local Panel = require "showcase.panel"
local test, panel, lanterns, time = Scene.find(WorldStreamTest), Panel("Streaming", "lanterns", "plots there"), {}, 0
local plot <const>, height <const> = 14, 13

local function put(name, mesh, materials, x, y, z)
    local object = SceneObject(name):add(MeshRenderer)
    object.mesh, object.materials, object.transform.position = Asset.load(mesh, Mesh), materials, { x, y, z }
    return object
end

-- Where plots can be.
local line = { Asset.load("showcase/plot-frame", Material) }
for x = -1.5, 1.5 do for z = -1, 1 do put("Frame", "showcase/plot-frame", line, x * plot, -0.6, z * plot) end end

local lanternMaterials = { Asset.load("materials/painted", Material), Asset.load("materials/lantern", Material) }
local function makeLantern()
    local lantern = put("Lantern", "town/lantern", lanternMaterials, 0, 0, 0)
    lantern.transform.localScale = { 5, 5, 5 }
    local ray = put("Ray", "Cylinder", { lanternMaterials[2] }, 0, 0, 0).transform  -- down to the middle of its ring
    ray:setParent(lantern.transform)
    ray.localPosition, ray.localScale = { 0, -height / 10, 0 }, { 0.03, height / 10, 0.03 }
    return lantern
end

local wanderers <const> = { SceneObject("Wanderer").transform, SceneObject("Other wanderer").transform }
for _, wanderer in ipairs(wanderers) do test:AddEye(wanderer) end

function Update(delta)
    time = time + delta
    local angle = time * 0.16
    wanderers[1].position = { -12 - 5 * math.cos(angle), height, 4 + 9 * math.sin(angle) }
    wanderers[2].position = { 18 + 4 * math.sin(angle), height, -12 * math.cos(angle) }
    for eye = 1, math.max(test.Eyes - 1, #lanterns) do
        lanterns[eye] = lanterns[eye] or makeLantern()
        lanterns[eye].sceneObject.active = eye < test.Eyes
        if eye < test.Eyes then
            local place, range = test:PlaceOf(eye), test:RangeOf(eye)
            lanterns[eye].transform.position = place
            for width = range - 0.3, range, 0.06 do UT_DebugDraw.DrawFanRing({ place.x, 0.1, place.z }, width, width, { 0, 0, 1 }, 360, "#FFE08A", 0, 90) end
        end
    end
    panel:show(test.Eyes - 1, ("%d of 12"):format(test.Loaded))
end
