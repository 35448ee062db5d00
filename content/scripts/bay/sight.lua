-- Whom the player points at: a sign tells who it is, the cursor what a click does. She goes to people and greets them, to things and uses them;
-- anywhere else a click leads there.
-- And who stands in the way of the camera fades.
local hero, ways = require "bay.hero", require "bay.ways"
local keys, ui, words = require "bay.keys", require "bay.ui", require "bay.words"
local figure, turns, eye, ground = require "bay.figure", require "bay.turns", require "bay.eye", require "bay.ground"
local quality = require "bay.quality"

local sight = {}
local bodies, inWay = {}, {}
local fading = turns.new(4)
local used = {}                                         -- doors and the like, by their numbers
-- All that can be meant, with where it is drawn: at, its lowest point; so many metres tall, and to each side. What has a turn, in degrees, is so deep.
local targets = {}
local over, picked, sign                                -- whom the mouse is over, and what it means
local goal, meant                                       -- where a tap was that nobody has taken, and what it means
-- Who was under the mouse last, and what else was: "who", where the mouse was, and when.
local passer, lain = { x = 0, y = 0, seen = -math.huge }, { x = 0, y = 0, seen = -math.huge }
-- Seconds that a click still means him when he has walked on, and where something stood behind him; of the picture's height.
local reacts <const>, reflex <const>, still <const> = 0.8, 0.3, 0.03
local pressed                                           -- while the mouse is held, where it went down, and "who" lay there: the click means him
local looked, pointed, rests <const> = 0, Vector3(-1, -1, 0), 0.06    -- under a mouse that rests, it is looked once in so many seconds,
local seenFrom                                          -- unless what lies there is another thing by now, since the view has moved
local isLaid = false                                    -- she is led by keys, and the mouse lies where it was left
local lined, outlined                                   -- who has an outline, and what is seen of him
local talks <const> = 5                                 -- metres, from farther away she would have to shout
local wide <const>, drawn <const> = 0.55, 0.24          -- metres beside the middle of a grown body that the mouse feels, as of a mount, and that are drawn
local far <const> = 60                                  -- metres, the farthest that anybody is pointed at
-- Beside what is drawn a hand still means it: so much of the picture's height, with a finger and a mouse, and with that no more than so many metres.
local finger <const>, mouse <const>, spare <const> = 0.05, 0.035, 0.35
local passing <const> = 2                               -- metres that what she picks up in passing counts as farther off than what one goes for

-- Gives somebody something to hit.
function sight.add(body)
    bodies[body.id] = body
    fading:add(body)
    local hit, size = SceneObject("Hit", body.object.transform), body.look.size or 1
    targets[body] = { at = body.place, tall = body.height * 0.93, side = (body.look.mount and wide or drawn) * size }
    hit.layer = UT_Layer.ID_NPC
    local shape = hit:add(CapsuleCollider)
    shape.centre, shape.height, shape.radius = { 0, body.height / 2, 0 }, body.height, wide * size
    body.object:add(CP_ColliderBase):Build(body.id, 0, false, false, 0)
end

-- Anything that lies somewhere, again whenever it lies otherwise. What has no "use" is picked up by whoever walks over it.
function sight.addPlace(one, at, tall, broad, deep, turn)
    targets[one] = { at = at, tall = tall, side = broad / 2, deep = (deep or broad) / 2, turn = turn }
end

function sight.removePlace(one)
    targets[one] = nil
    if picked == one then picked = nil end
end

-- Gives a thing the same as people have.
function sight.addThing(thing, object, centre, size)
    local id = figure.number()
    used[id] = thing
    local foot = object.transform:toWorld { centre[1], centre[2] - size[2] / 2, centre[3] }
    sight.addPlace(thing, foot, size[2], size[1], size[3], object.transform.eulerAngles.y)
    local hit = SceneObject("Hit", object.transform)
    hit.layer = UT_Layer.ID_NPC                         -- nobody runs into it
    local shape = hit:add(BoxCollider)
    shape.centre, shape.size = centre, size
    object:add(CP_ColliderBase):Build(id, 0, false, false, 0)
end

function sight.removeThing(thing)
    for id, one in pairs(used) do if one == thing then used[id] = nil end end
    if over == thing then over = nil end
    sight.removePlace(thing)
end

local function typeOf(id)
    local one = bodies[id] or used[id]
    if not one or one ~= picked then return MyTouchType.WalkUnitArea end
    return one.plate and MyTouchType.ChatNPC or MyTouchType.TravelPoint
end

function sight.remove(body)
    bodies[body.id], inWay[body.id] = nil, nil
    fading:remove(body)
    if over == body then over = nil end
    sight.removePlace(body)
end

local view, moment                                      -- from where it is seen, and the seconds of this frame
local function fade(body)
    body.figure:giveWay(moment, body.place, view, inWay[body.id] or eye.isListening)
    return body.figure.alpha ~= 1
end

-- ---- the pointer ----

-- The middle of the picture counts for a mouse that turns the view.
local function pointer()
    if Cursor.locked then return Vector3(Screen.width / 2, Screen.height / 2, 0) end
    return Vector3(Input.mousePosition.x, Input.mousePosition.y, 0)
end

local function isHidden(from, place, height) return ground.hides(from, Vector3(place.x, place.y + height, place.z), 0.3) end

local function isCovered(from, target) return isHidden(from, target.at, target.tall) and isHidden(from, target.at, target.tall / 2) end

-- Where something is drawn, how tall it is, and whether a wall or a hill hides it.
function sight.find(one)
    local target = targets[one]
    if not target then return one.place, one.height, false end
    return target.at, target.tall, isCovered(Camera.main.transform.position, target)
end

-- How far it reaches to each side, seen from there: a picture on a wall is narrow from beside it.
local function breadth(target, from)
    if not target.turn then return target.side end
    local round = math.atan(target.at.x - from.x, target.at.z - from.z) - math.rad(target.turn)
    return target.side * math.abs(math.cos(round)) + target.deep * math.abs(math.sin(round))
end

-- What a place on the screen means: of all that is seen, the nearest that is drawn there, else whose name stands there, else what is nearest to it in the
-- picture.
local function pick(at)
    local camera, best, least = Camera.main, nil, math.huge
    local from, isFinger = camera.transform.position, LC_OnHookHelper.IsMobile()
    local reach = Screen.height * (isFinger and finger or mouse)
    local named = HUD_Helper.HUDFind(Vector3(at.x, at.y, 0))
    local pixel = 2 * math.tan(math.rad(camera.fieldOfView / 2)) / Screen.height          -- how wide it is a metre ahead
    for thing, target in pairs(targets) do
        local place, tall = target.at, target.tall
        if (place.x - from.x) ^ 2 + (place.z - from.z) ^ 2 < far * far and (not thing.figure or thing.figure:isVisible()) then
            local foot, head = camera:worldToScreen { place.x, place.y, place.z }, camera:worldToScreen { place.x, place.y + tall, place.z }
            local x, y = head.x - foot.x, head.y - foot.y
            local long = x * x + y * y
            if foot.z > 0 and head.z > 0 and long > 0 then
                local px, py, size = at.x - foot.x, at.y - foot.y, math.sqrt(long)
                local up = (px * x + py * y) / long
                local along = math.max(0, math.min(1, up))
                local metres = pixel * (foot.z + along * (head.z - foot.z))                   -- of a pixel; what is beside the camera is far from any
                local across = math.max(0, math.abs(px * y - py * x) / size - breadth(target, from) / metres)
                local pixels = math.sqrt(across ^ 2 + ((up - along) * size) ^ 2)
                if named > 0 and thing.plate and thing.plate.id == named then pixels = math.min(pixels, 0.01) end
                local isBeside = pixels < reach and (isFinger or pixels * metres < spare)
                local counts = pixels == 0 and foot.z + (thing.use and 0 or passing) or isBeside and far + pixels * metres or math.huge
                if counts < least and not isCovered(from, target) then best, least = thing, counts end
            end
        end
    end
    return best
end

-- Every tap. What hovers over the world may take it; else it means what is seen there.
local function click(at)
    if not (keys.leads or eye.isGazing()) or MyInput.m_bIsBlockTouch or SkillInputManager.Instance:IsInMoveCooldown() then return end
    if Cursor.locked then at = pointer() end
    if #Pointer.cast(Vector2(at.x, at.y)) > 0 then return end
    if eye.isGazing() then return eye.goOn() end
    sight.tap(at)
    if not LC_OnHookHelper.IsMobile() then MyInput.PointerSelection(at) end
end

local function isThere(one, at) return math.abs(at.x - one.x) + math.abs(at.y - one.y) < Screen.height * still end

-- Whoever is there, or was a moment ago, as the player's hand knows it.
local function find(at)
    local one, since = pick(at), isThere(passer, at) and Time.game - passer.seen or math.huge
    local isNew = one and one.plate and isThere(lain, at) and Time.game - lain.seen < math.max(reflex, 2 * Time.delta)       -- he has just come by
    if isNew and targets[lain.who] then return lain.who end
    return since < (one and (one.plate and 0 or reflex) or reacts) and passer.who or one
end

-- Also one that the game hasn't seen, since it fell on the room of the stick.
function sight.tap(at)
    goal = at
    if pressed and isThere(pressed, at) then meant = pressed.who else meant = find(at) end
end

-- A tap on a button that has nothing to do just now means what lies under it, but never the ground.
function sight.tapThrough(at)
    local one = pick(at)
    if one then goal, meant = at, one end
end

function sight.isDark() return false end                -- whether the picture is hidden
sight.isInTalk = false                                  -- whether the key says goodbye: then no sign tells of things

-- Whoever takes a tap says so.
function sight.take() goal = nil end

local function away(body) return math.sqrt((body.place.x - hero.x) ^ 2 + (body.place.z - hero.z) ^ 2) + math.abs(body.place.y - hero.y) end

-- To somebody, wherever he walks, to greet him; where() says where he is, with his body if he is in sight.
function sight.visit(where)
    return ways.follow(where, 1.9, function()
        local at = where()
        if at and at.body then at.body:greet() end
    end)
end

-- To whatever was meant, wherever it goes, and to what one does there.
function sight.meet(thing)
    local at = targets[thing].at
    if not thing.use then return ways.tell(ways.go(Vector3(at.x, at.y, at.z))) end
    if thing.plate and away(thing) < talks or thing:isInReach() then
        ways.stop()
        return thing:use()
    end
    ways.tell(ways.follow(function() return targets[thing] and thing.place end, thing.reach * 0.8, function() (thing.greet or thing.use)(thing) end))
end

-- To what has a sign because the mouse is over it.
function sight.meetPointed() if over and targets[over] then sight.meet(over) end end

-- What the mouse is over.
local function hover(_, unit, isClick)
    if not isClick then over = unit and (bodies[unit.m_iUUID] or used[unit.m_iUUID]) end
end

-- Whoever is pointed at has an outline, also behind a wall; without a pointer whom the key would greet: "sight.next".
local function lineOut(visual) visual:OpenOutLine(1, 0.71, 0.35, 1, 0.71, 0.35, 1, 1, 1, 1) end
local function outline(one)
    lined = one
    local visual = one and one.visual
    if visual == outlined then return end
    if outlined and outlined:alive() then outlined:CloseOutLine() end
    outlined = visual
    if visual then lineOut(visual) end
end

-- The first outline takes the driver some milliseconds, so all have one in a picture that nobody sees.
function sight.rehearse()
    local all = {}
    for _, body in pairs(bodies) do if body.figure.isReady then all[#all + 1] = body.figure.visual end end
    for _, visual in ipairs(all) do lineOut(visual) end
    local camera, whole = Camera.main, Camera.main.viewport
    camera.viewport = Rect(0, 0, 0.05, 0.05)
    camera:render()
    camera.viewport = whole
    for _, visual in ipairs(all) do visual:CloseOutLine() end
end

local function isPerson() return over and over.plate end

local function fromView(one) return (one.x - view.x) ^ 2 + (one.z - view.z) ^ 2 end

local function tell()
    local at, right, ahead = Input.mousePosition, keys.way()
    isLaid = Input.mouseMovement.x == 0 and (isLaid or right ~= 0 or ahead ~= 0)
    local isSame, isHeld = at.x == pointed.x and at.y == pointed.y, Input.isDown(Key.mouseLeft)
    if not isHeld then pressed = nil end
    if isHeld and not pressed then
        local on = pointer()
        pressed = { x = on.x, y = on.y, who = find(on) }
    elseif isSame and (view == seenFrom and Time.game < looked + rests or over and isHeld) then return end
    pointed, seenFrom, looked = at, view, Time.game
    local isPointing = keys.leads and not eye.isListening and not MyInput.m_bIsBlockTouch         -- nothing lies over what the view shows her for a moment
    if not isPointing or Cursor.locked or LC_OnHookHelper.IsMobile() or Input.usesPad or isLaid or MyInput.IsHoveringUI(nil) then
        over = nil
        LC_CursorManager.Instance:SetCursorType(enum_CursorType.NormalAble, false)
    else
        picked = pick(at)
        local there = picked and picked.plate and passer or lain
        if picked then there.who, there.x, there.y, there.seen = picked, at.x, at.y, Time.game end
        MyInput.InputBase_On_Hover()
        -- Neither the sky tells anything, nor whoever has given way.
        if not MyInput.m_bIsHoverOnUnit or over and over.figure and not over.figure:isVisible() then over = nil end
    end
    local isTold = over and (over == sight.next or over.plate and over.plate.speech > 0)       -- a hint stands there, with the key; or what he says
    local says = over and not isTold and (over.plate or not sight.isInTalk) and words[over:says()] or ""
    if says ~= "" then says = words.click:format(says) end
    sign.set(isPerson() and not isTold and ("<color=%s>%s</color>\n%s"):format(ui.accent, over.plate:name(), says) or says)
    local told = over or sight.next
    local isLined = told and told.figure and told.figure:isVisible() and told.plate.speech <= 0              -- no glow over a face that speaks
    outline(isLined and told.figure or nil)
    quality.cover(isLined and fromView(hero) < fromView(told.place) or false)
    if not isPerson() then sign.at(at.x, at.y + Screen.height * 0.03) end
end

-- After the camera has moved: under whomever the mouse is over, as the hint with the key is, so that his face is free.
function sight.follow()
    if lined and not lined:isVisible() then outline(nil) end            -- he has given way since
    if not isPerson() or sign.text == "" then return end
    eye.settle()
    local at = over.place
    sign.under(Vector3(at.x, at.y, at.z), over.height, Vector3(hero.x, hero.y, hero.z), 0)
end

function sight.init()
    local looker = LC_CamOcclusionManager.Instance
    looker.m_OnOcclusionChange = function(id, isInWay) inWay[id] = isInWay or nil end
    looker:OnTargetCreate()
    sign = ui.sign(ui.canvas("Pointed at", 12).transform, 20, 400)
    HUD_Helper.HUDKeepFree(sign.rect)
    MyInput.GetUnitType = typeOf
    MyInput.TouchRaycastPos, MyInput.TouchScreenPos = hover, click
    for name, type in pairs { chat = enum_CursorType.Chat, greet = enum_CursorType.ChatFinal, use = enum_CursorType.Door } do
        LC_CursorManager.Instance:RefreshCursorType(type, "cursor-" .. name .. ".png")
    end
end

function sight.update(delta)
    view, moment = Camera.main.transform.position, delta
    fading:each(delta, fade)
    tell()
    if sight.isDark() then goal = nil end               -- nobody means what can't be seen
    -- Who has heard enough means neither ground nor things behind somebody who speaks, but perhaps whom she greets next.
    if goal and meant and targets[meant] and (meant.plate or not eye.isListening) then sight.meet(meant)
    elseif goal and eye.isHers() then ways.point(Camera.main:screenRay(Vector2(goal.x, goal.y)))
    elseif goal then eye.goOn() end
    goal, meant = nil, nil
end

function sight.close()
    local looker = LC_CamOcclusionManager.Instance
    looker:OnTargetRemove()
    looker.m_OnOcclusionChange = nil
end

return sight
