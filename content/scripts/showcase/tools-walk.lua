-- A bell rings beside the house, and somebody hears it from where she is. Left alone she walks to and fro. The first two of some pictures go into one texture.
-- The key 2 shows them; the next time it takes them out again and puts the third one in.
local Panel = require "showcase.panel"

local post, bell = Scene.findObject "Bell post", Asset.load("showcase/tools-bell", SoundClip)
local pictures, walker = Scene.findObject "Page", Scene.findObject "Walker"
local page, mover = pictures:get(Canvas), walker:get(CharacterMover)
local she = Asset.load("people/hero", ObjectTemplate):instantiate(walker.transform)
local animator, state = she:get(Animator), nil
local panel = Panel("The bell", "metres away")
local time, untilBell, side, isLed, last = 0, 0, -1, false, walker.transform.position
local rings = Scene.findObject("Sound"):get(MeshRenderer).material

page.enabled = false

Sound.open()

local function turnPage()
    if page.enabled then pictures:call "Test2" else page.enabled = true end
end
panel:link("Pictures in one texture (2)", turnPage)

local function walk(delta)
    for _, key in ipairs { "w", "a", "s", "d" } do isLed = isLed or Input.isDown(Key[key]) end
    local at = walker.transform.position
    if not isLed then
        if at.x * side > 3.4 then side = -side end
        mover:move(Vector3(1.5 * side, 0, 0))
        at = walker.transform.position
    end
    local x, z = at.x - last.x, at.z - last.z
    local now = x * x + z * z > (0.3 * delta) ^ 2 and "Walk" or "Idle"
    if now == "Walk" then she.transform.eulerAngles = { 0, math.deg(math.atan(x, z)), 0 } end
    if now ~= state then animator:play(now, 0, 0.2) end
    state, last = now, at
    local hangs = post.transform.position
    panel:set(1, ("%.1f"):format(math.sqrt((at.x - hangs.x) ^ 2 + (at.z - hangs.z) ^ 2)))
end

function Update(delta)
    if time == 0 then pictures:call "Test1" end         -- the texture is there with the first frame
    time, untilBell = time + delta, untilBell - delta
    if untilBell < 0 then
        untilBell = 4
        Sound.play(bell, post)
    end
    rings:setFloat("_Age", 4 - untilBell)
    walk(delta)
    if Input.wentDown(Key.digit2) then turnPage() end
end
