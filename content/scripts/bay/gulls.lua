-- Gulls that circle over the harbour: a few beats of the wings, then they glide. "bay.sounds" lets one of them cry now and then.
local gulls = {}
local flock = {}
-- Where the gulls circle, in metres:
local middleX <const> = 5
local middleZ <const> = 12
-- The same tables for all gulls and all frames: the engine copies what it gets.
local place <const> = {}
local angles <const> = {}                               -- in degrees

function gulls.init()
    for i = 1, 4 do
        local bird = Asset.load("town/gull", ObjectTemplate):instantiate().transform
        flock[i] = {
            transform = bird, right = bird:find "Right", left = bird:find "Left",
            angle = i * 2.1,                            -- how far round the circle it is, in radians
            radius = 9 + i * 4, height = 11.5 + i * 1.6, speed = 6.5 + i * 0.4,           -- metres, and metres a second
            wing = nil,                                 -- degrees by which its wings are raised; none before the first frame
        }
    end
end

-- The object of one of them.
function gulls.any() return flock[math.random(#flock)].transform.sceneObject end

function gulls.update(delta)
    local time = Time.game
    for i, bird in ipairs(flock) do
        bird.angle = bird.angle + bird.speed / bird.radius * delta
        place[1] = middleX + bird.radius * math.sin(bird.angle)
        place[2] = bird.height + math.sin(time * 0.4 + i)               -- a metre up and down
        place[3] = middleZ + bird.radius * math.cos(bird.angle)
        bird.transform.position = place
        angles[1], angles[2], angles[3] = 0, math.deg(bird.angle) + 90, -22             -- along the circle, and leaning into it
        bird.transform.eulerAngles = angles
        local beats = math.max(0, math.sin(time * 0.7 + i * 1.7))       -- how strongly it beats its wings, from 0 to 1: half of the time it glides
        local wing = 8 + 30 * beats * math.sin(time * 11 + i)           -- 8 degrees while it glides
        if wing ~= bird.wing then                       -- the wings of a gliding gull stay as they are
            bird.wing = wing
            angles[2], angles[3] = 0, wing
            bird.right.localEulerAngles = angles
            angles[3] = -wing
            bird.left.localEulerAngles = angles
        end
    end
end

return gulls
