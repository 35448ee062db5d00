-- A bell rings beside the house. The first two pictures go into one texture; the key 2 takes them out again and puts the third one in.
local post, bell = Scene.findObject "Bell post", Asset.load("showcase/tools-bell", SoundClip)
local pictures = Scene.findObject "Page"
local time, untilBell = 0, 0

Sound.open()

function Update(delta)
    if time == 0 then pictures:call "Test1" end         -- the texture is there with the first frame
    time, untilBell = time + delta, untilBell - delta
    if untilBell < 0 then
        untilBell = 4
        Sound.play(bell, post)
    end
    if Input.wentDown(Key.digit2) then pictures:call "Test2" end
end
