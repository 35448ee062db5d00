-- Every eye that stays somewhere is a lantern, with a ring as far as small things are there. One waits over the mill, one over the fields.
local Panel = require "showcase.panel"
local test, panel, lanterns = Scene.find(WorldStreamTest), Panel("The streamed coast", "lanterns", "sectors there"), {}
local mesh, looks = Asset.load("town/lantern", Mesh), { Asset.load("materials/painted", Material), Asset.load("materials/lantern", Material) }

test:AddEye { 91, 118, 322 }
test:AddEye { 226, 76, 372 }

local function lantern()
    local lantern = SceneObject("Lantern"):add(MeshRenderer)
    lantern.mesh, lantern.materials, lantern.transform.localScale = mesh, looks, { 9, 9, 9 }
    return lantern
end

function Update()
    for eye = 1, math.max(test.Eyes - 1, #lanterns) do
        lanterns[eye] = lanterns[eye] or lantern()
        lanterns[eye].sceneObject.active = eye < test.Eyes
        if eye < test.Eyes then
            local place = test:PlaceOf(eye)
            lanterns[eye].transform.position = place
            UT_DebugDraw.DrawFanRing({ place.x, place.y - 32, place.z }, test:RangeOf(eye) - 1, test:RangeOf(eye), { 0, 0, 1 }, 360, "#FFE08A", 0, 90)
        end
    end
    panel:show(test.Eyes - 1, test.Loaded)
end
