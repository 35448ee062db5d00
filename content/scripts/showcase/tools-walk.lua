-- A bell rings beside the house. The first two pictures go into one texture. The key 2 shows them; the next time it takes them out again and puts the third one in.
local post, bell = Scene.findObject "Bell post", Asset.load("showcase/tools-bell", SoundClip)
local pictures = Scene.findObject "Page"
local page = pictures:get(Canvas)
local time, untilBell = 0, 0
local rings = Scene.findObject("Sound"):get(MeshRenderer).material

page.enabled = false

Sound.open()

function Update(delta)
    if time == 0 then pictures:call "Test1" end         -- the texture is there with the first frame
    time, untilBell = time + delta, untilBell - delta
    if untilBell < 0 then
        untilBell = 4
        Sound.play(bell, post)
    end
    rings:setFloat("_Age", 4 - untilBell)
    if not Input.wentDown(Key.digit2) then return end
    if page.enabled then pictures:call "Test2" else page.enabled = true end
end
