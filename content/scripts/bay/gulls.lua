-- Gulls that circle over the harbour: a few beats of the wings, then they glide. "sounds" lets one of them cry now and then.
local gulls = {}
local flock = {}
-- One of each for all: the host copies what it gets.
local spot <const> = {}
local turn <const> = {}

function gulls.init()
    for i = 1, 4 do
        local bird = Asset.load("town/gull", ObjectTemplate):instantiate().transform
        flock[i] = {
            transform = bird, right = bird:find "Right", left = bird:find "Left",
            angle = i * 2.1, radius = 9 + i * 4, height = 11.5 + i * 1.6, speed = 6.5 + i * 0.4,
        }
    end
end

function gulls.any() return flock[math.random(#flock)].transform.sceneObject end

function gulls.update(delta)
    local time = Time.game
    for i, bird in ipairs(flock) do
        bird.angle = bird.angle + bird.speed / bird.radius * delta
        local s, c = math.sin(bird.angle), math.cos(bird.angle)
        spot[1], spot[2], spot[3] = 5 + bird.radius * s, bird.height + math.sin(time * 0.4 + i), 12 + bird.radius * c
        bird.transform.position = spot
        turn[1], turn[2], turn[3] = 0, math.deg(bird.angle) + 90, -22
        bird.transform.eulerAngles = turn
        local beats = math.max(0, math.sin(time * 0.7 + i * 1.7))
        local wing = 8 + 30 * beats * math.sin(time * 11 + i)
        if wing ~= bird.wing then                       -- gliding, they are still
            bird.wing, turn[2], turn[3] = wing, 0, wing
            bird.right.localEulerAngles = turn
            turn[3] = -wing
            bird.left.localEulerAngles = turn
        end
    end
end

return gulls
