-- Who else lives here. Each has a place, or a way to go up and down. They turn to who comes near, and answer a greeting.
local hero, ground, things = require "bay.hero", require "bay.ground", require "bay.things"

local people = {}
local walk <const> = 1.1
local folk <const> = {
    { who = "fisher", face = 185, { 6.6, 0.9 } },
    { who = "keeper", face = 170, { 8.2, 5 } },
    { who = "sailor", { -21, 2.2 }, { 4.5, 1.7 } },
    { who = "gardener", { -17, 13.4 }, { 14, 13.8 } },
}

local function turn(from, to, share) return from + ((to - from + 540) % 360 - 180) * share end

local function person(given)
    local object = Asset.load("people/" .. given.who, ObjectTemplate):instantiate()
    local from, to = given[1], given[2]
    local x, z, face, target = from[1], from[2], given.face or 90, to
    local y = ground.below(x, given.who == "gardener" and 8 or 3.5, z, 6)
    local animator, state = object:get(Animator), nil
    local person = { transform = object.transform, place = { x = x, y = y, z = z }, height = 1.95, reach = 2.6, busy = 0 }

    local function play(name)
        if state ~= name then state = name; animator:play(name, 0, 0.25) end
    end

    function person:says() return "greet" end
    function person:use()
        self.busy = 2.2
        hero.wave()
        animator:play("Wave", 0, 0.2)
        things.tell(given.who, self)
    end
    function person:update(delta)
        if self.busy > 0 then
            self.busy = self.busy - delta
            if self.busy <= 0 then animator:play("Free", 0, 0.3) end
        end
        local dx, dz = hero.x - x, hero.z - z
        local isNear = dx * dx + dz * dz < 7 and math.abs(hero.y - y) < 2
        if isNear or self.busy > 0 then
            face = turn(face, math.deg(math.atan(dx, dz)), math.min(1, delta * 5))
            play("Idle")
        elseif target then
            local tx, tz = target[1] - x, target[2] - z
            local away = math.sqrt(tx * tx + tz * tz)
            if away < 0.2 then target = target == to and from or to; return end
            face = turn(face, math.deg(math.atan(tx, tz)), math.min(1, delta * 4))
            x, z = x + tx / away * walk * delta, z + tz / away * walk * delta
            play("Walk")
        else
            face = turn(face, given.face, math.min(1, delta * 2))
            play("Idle")
        end
        self.place.x, self.place.z = x, z
        self.transform.position = { x, y, z }
        self.transform.eulerAngles = { 0, face, 0 }
    end
    return person
end

function people.init()
    for number, given in ipairs(folk) do
        local one = person(given)
        things.add(one)
        hero.others[number] = one.place
    end
end

return people
