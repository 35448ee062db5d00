-- Whom the player points at: a sign tells who it is, the cursor what a click does. She goes to people and greets them, to things and uses them;
-- anywhere else a click leads there.
-- And who stands in the way of the camera fades.
local hero, ways = require "bay.hero", require "bay.ways"
local keys, ui, words = require "bay.keys", require "bay.ui", require "bay.words"
local figure, turns, eye, ground = require "bay.figure", require "bay.turns", require "bay.eye", require "bay.ground"
local quality, distance, partings, sightline = require "bay.quality", require "bay.distance", require "bay.partings", require "bay.sightline"

local sight = {}                                        -- "next": whom or what the hint with the key is about; "sight.hint" sets it
local fading = turns.new(4)                             -- people: where nobody is in the way of the camera, each has his turn once in four frames
local bodies = {}                                       -- all people who can be pointed at, by their numbers
local usable = {}                                       -- doors and other things that one uses, by their numbers
local inWay = {}                                        -- the numbers of those who stand in the way of the camera
-- All that can be pointed at: people, who alone have a "plate" with their name, and things. targets[thing] is the box in which it is drawn, in metres:
-- "at" is the middle of its foot, "tall" its height, "side" and "deep" half its width and depth. "turn" says which way it faces, in degrees; without one
-- it is equally broad from everywhere.
local targets = {}
local picked                                            -- whom or what the mouse means, also beside what is drawn
local hovered                                           -- the same, if a ray from the mouse hits it: sign and outline are about that
local sign
local farthest <const> = 60                             -- metres: whoever is farther off isn't pointed at

-- ---- who can be pointed at ----

-- Metres to each side of the middle of a grown body:
local sideOfHit <const> = 0.55                          -- what the mouse feels, and how broad a mount is
local sideOfBody <const> = 0.24                         -- what is drawn
local partOfHeight <const> = 0.93                       -- how tall what is drawn is, as a part of the height at which words hover over a head

-- Tells the game by which number it calls what is hit there.
local function giveNumber(object, id) object:add(CP_ColliderBase):Build(id, 0, false, false, 0) end

-- Makes somebody a target, with a shape that the mouse can hit.
function sight.add(body)
    bodies[body.id] = body
    fading:add(body)
    local hit, size = SceneObject("Hit", body.object.transform), body.look.size or 1
    targets[body] = { at = body.place, tall = body.height * partOfHeight, side = (body.look.mount and sideOfHit or sideOfBody) * size }
    hit.layer = UT_Layer.ID_NPC
    local shape = hit:add(CapsuleCollider)
    shape.centre, shape.height, shape.radius = { 0, body.height / 2, 0 }, body.height, sideOfHit * size
    giveNumber(body.object, body.id)
end

-- Makes a thing a target; call this again whenever the thing has moved. What has no "use" is picked up by whoever walks over it.
function sight.addPlace(thing, at, tall, broad, deep, turn)
    targets[thing] = { at = at, tall = tall, side = broad / 2, deep = (deep or broad) / 2, turn = turn }
end

function sight.removePlace(thing)
    targets[thing] = nil
    if picked == thing then picked = nil end
end

-- Gives a thing that one uses something to hit, as people have: a box of that size, round a centre that is measured from the object.
function sight.addThing(thing, object, centre, size)
    local id = figure.number()
    usable[id] = thing
    local foot = object.transform:toWorld { centre[1], centre[2] - size[2] / 2, centre[3] }
    sight.addPlace(thing, foot, size[2], size[1], size[3], object.transform.eulerAngles.y)
    local hit = SceneObject("Hit", object.transform)
    hit.layer = UT_Layer.ID_NPC                         -- nobody runs into it
    local shape = hit:add(BoxCollider)
    shape.centre, shape.size = centre, size
    giveNumber(object, id)
end

function sight.removeThing(thing)
    for id, other in pairs(usable) do
        if other == thing then usable[id] = nil end
    end
    if hovered == thing then hovered = nil end
    sight.removePlace(thing)
end

function sight.remove(body)
    bodies[body.id], inWay[body.id] = nil, nil
    fading:remove(body)
    if hovered == body then hovered = nil end
    sight.removePlace(body)
end

-- ---- who fades ----

local view                                              -- where the camera is
local frameTime                                         -- seconds: by so much he fades, however long ago his last turn was

local function fade(body)
    local fadesForHer = inWay[body.id] or eye.looksOn or partings.isOtherSpeaking(body)
    sightline.giveWay(body.figure, frameTime, body.place, view, fadesForHer)
    return body.figure.alpha ~= 1                       -- then his turn comes in every frame
end

-- ---- the pointer ----

-- Where the player points: for a mouse that turns the view that is the middle of the picture.
local function pointer()
    if Cursor.locked then return Vector3(Screen.width / 2, Screen.height / 2, 0) end
    return Vector3(Input.mousePosition.x, Input.mousePosition.y, 0)
end

-- Whether a wall or a hill hides the point so many metres above a place. What stands less than 0.3 metres before that point doesn't count.
local function isHidden(from, place, height) return ground.hides(from, Vector3(place.x, place.y + height, place.z), 0.3) end

local function isCovered(from, target) return isHidden(from, target.at, target.tall) and isHidden(from, target.at, target.tall / 2) end

-- Where something is drawn, how tall it is, and whether a wall or a hill hides it.
function sight.find(thing)
    local target = targets[thing]
    if not target then return thing.place, thing.height, false end
    return target.at, target.tall, isCovered(Camera.main.transform.position, target)
end

-- How far a target reaches to each side, in metres, seen from a place: a picture on a wall is narrow from beside it.
local function breadth(target, from)
    if not target.turn then return target.side end
    local turn = math.atan(target.at.x - from.x, target.at.z - from.z) - math.rad(target.turn)
    return target.side * math.abs(math.cos(turn)) + target.deep * math.abs(math.sin(turn))
end

-- How far beside what is drawn a hand still means it, as a part of the picture's height:
local reachOfFinger <const> = 0.05
local reachOfMouse <const> = 0.035
local metresBeside <const> = 0.35                       -- a mouse means nothing that is farther beside it
local metresBehind <const> = 2                          -- what she picks up in passing counts as so much farther off than what one goes for

-- How many pixels lie between a place on the screen and what is drawn of a target, 0 if the place is on it; nil if the target is behind the camera. Returns
-- also how wide a pixel is there, and how far ahead of the camera the target is, both in metres.
-- From: where the camera is. PixelAhead: how wide a pixel is a metre ahead of it, in metres.
local function findGap(target, at, camera, from, pixelAhead)
    local place = target.at
    local foot, head = camera:worldToScreen { place.x, place.y, place.z }, camera:worldToScreen { place.x, place.y + target.tall, place.z }
    -- What is drawn is a line on the screen, from the foot to the head, with a breadth to both sides.
    local lineX, lineY = head.x - foot.x, head.y - foot.y
    local squared = lineX * lineX + lineY * lineY
    if foot.z <= 0 or head.z <= 0 or squared <= 0 then return nil end
    local length = math.sqrt(squared)
    local x, y = at.x - foot.x, at.y - foot.y           -- from the foot to the place
    local up = (x * lineX + y * lineY) / squared        -- how high the place is: 0 at the foot, 1 at the head
    local nearestUp = math.max(0, math.min(1, up))      -- how high the point of the line is that is nearest to the place
    local pixelThere = pixelAhead * (foot.z + nearestUp * (head.z - foot.z))
    local fromLine = math.abs(x * lineY - y * lineX) / length
    local beside = math.max(0, fromLine - breadth(target, from) / pixelThere)
    local beyondEnd = (up - nearestUp) * length         -- over the head or below the foot
    return math.sqrt(beside ^ 2 + beyondEnd ^ 2), pixelThere, foot.z
end

-- What a place on the screen means: of what is drawn there the nearest to the camera, else whose name stands there, else what is drawn nearest to the place.
-- All that is seen gets a rank by that, and the lowest one is meant. This goes through all there is, so it makes no call that can be spared.
local function pick(at)
    local camera, isFinger = Camera.main, LC_OnHookHelper.IsMobile()
    local from = camera.transform.position
    local reach = Screen.height * (isFinger and reachOfFinger or reachOfMouse)
    local named = HUD_Helper.HUDFind(Vector3(at.x, at.y, 0))                    -- the number of the plate whose name stands there, or 0
    local pixelAhead = 2 * math.tan(math.rad(camera.fieldOfView / 2)) / Screen.height
    local best, lowestRank = nil, math.huge
    for thing, target in pairs(targets) do
        local place = target.at
        local isNear = (place.x - from.x) ^ 2 + (place.z - from.z) ^ 2 < farthest * farthest
        if isNear and (not thing.figure or thing.figure:isVisible()) then
            local gap, pixelThere, ahead = findGap(target, at, camera, from, pixelAhead)
            if gap then
                local isNamed = named > 0 and thing.plate and thing.plate.id == named
                if isNamed then gap = math.min(gap, 0.01) end                   -- after all that is drawn there, and before all that is only near
                local metres, rank = gap * pixelThere, math.huge
                if gap == 0 then rank = ahead + (thing.use and 0 or metresBehind)
                elseif gap < reach and (isFinger or metres < metresBeside) then rank = farthest + metres end    -- after all that is drawn there
                if rank < lowestRank and not isCovered(from, target) then best, lowestRank = thing, rank end
            end
        end
    end
    return best
end

-- ---- a tap, and what it means ----

local tapped                                            -- where a tap was that nobody has taken
local meant                                             -- whom or what that tap means
local pressed                                           -- while the button of the mouse is held: where it went down, and "thing", what lay there and is meant
-- The person and the other thing that were under the mouse last: "thing", where the mouse was, and when that was "seen".
local lastPerson = { x = 0, y = 0, seen = -math.huge }
local lastThing = { x = 0, y = 0, seen = -math.huge }
-- People walk on while a hand moves to them. For so many seconds a click still means what was there before:
local secondsAfterLeaving <const> = 0.8                 -- somebody who has walked on, where nothing is now,
local secondsAfterUncovering <const> = 0.45             -- somebody who has walked on, where a thing is seen now,
local secondsAfterCovering <const> = 0.45               -- and a thing before which somebody has walked
local handRests <const> = 0.03                          -- of the picture's height: a mouse that has moved less is still there

-- The game calls this with every tap and click, also with those on panels.
local function click(at)
    local canTap = keys.leads or eye.isGazing()
    if not canTap or MyInput.m_bIsBlockTouch or SkillInputManager.Instance:IsInMoveCooldown() then return end
    if Cursor.locked then at = pointer() end
    local isOnPanel = #Pointer.cast(Vector2(at.x, at.y)) > 0
    if isOnPanel then return end
    if eye.isGazing() then return eye.goOn() end        -- she has seen enough of the town from afar
    sight.tap(at)
    if not LC_OnHookHelper.IsMobile() then MyInput.PointerSelection(at) end     -- asks "bay.signs", which may take the tap; a phone does by itself
end

local function isThere(last, at) return math.abs(at.x - last.x) + math.abs(at.y - last.y) < Screen.height * handRests end

-- Whether the mouse was over somebody or something there, less than so many seconds ago, who can still be pointed at.
local function wasThere(last, at, seconds) return isThere(last, at) and Time.game - last.seen < seconds and targets[last.thing] ~= nil end

-- Whom or what the player means at a place on the screen: what is there now, or what was there a moment ago.
local function findMeant(at)
    local thing = pick(at)
    if thing and thing.plate then                       -- a person is there now
        local seconds = math.max(secondsAfterCovering, 2 * Time.delta)          -- at least two frames, however long they are
        return wasThere(lastThing, at, seconds) and lastThing.thing or thing
    end
    local seconds = thing and secondsAfterUncovering or secondsAfterLeaving
    return wasThere(lastPerson, at, seconds) and lastPerson.thing or thing
end

-- Notes a tap and what it means. "bay.touch" calls this, too: the game tells of no taps where the stick is.
function sight.tap(at)
    tapped = at
    if pressed and isThere(pressed, at) then meant = pressed.thing else meant = findMeant(at) end
end

-- A tap on a button that has nothing to do just now means what lies under it, but never the ground.
function sight.tapThrough(at)
    local thing = pick(at)
    if thing then tapped, meant = at, thing end
end

-- For whoever answers a tap himself: it does nothing here any more.
function sight.take() tapped = nil end

function sight.isDark() return false end                -- whether the picture is hidden: "launch" puts its own here

local greetsWithin <const> = 1.9                        -- metres: so near she goes to somebody whom she visits
local speaksWithin <const> = 5                          -- metres: from farther away she would have to shout

-- Leads her to somebody, wherever he walks, to greet him; where() gives his place, with his "body" if he is in sight.
function sight.visit(where)
    return ways.follow(where, greetsWithin, function()
        local at = where()
        if at and at.body then at.body:greet() end
    end)
end

local function isNearEnough(thing)
    local far = distance.between(thing.place, hero) + math.abs(thing.place.y - hero.y)
    return (thing.plate and far < speaksWithin) or thing:isInReach()
end

-- Leads her to a person or a thing, wherever that goes, to greet or use it there.
function sight.meet(thing)
    local at = targets[thing].at
    if not thing.use then return ways.tell(ways.go(Vector3(at.x, at.y, at.z))) end
    if isNearEnough(thing) then
        ways.stop()
        return thing:use()
    end
    local function where() return targets[thing] and thing.place end
    local function arrive()
        if thing.greet then thing:greet() else thing:use() end          -- "use" would say goodbye to somebody who still speaks
    end
    ways.tell(ways.follow(where, thing.reach * 0.8, arrive))
end

-- To what has a sign because the mouse is over it.
function sight.meetPointed()
    if hovered and targets[hovered] then sight.meet(hovered) end
end

local function answerTap()
    if sight.isDark() then tapped = nil end             -- nobody means what can't be seen
    if tapped then
        -- While somebody speaks, a click on a person means that one; any other click only ends the talk, whatever lies there.
        local canMeet = meant and targets[meant] and (meant.plate or not eye.looksOn)
        if canMeet then sight.meet(meant)
        elseif eye.isHers() then ways.point(Camera.main:screenRay(Vector2(tapped.x, tapped.y)))
        else eye.goOn() end
    end
    tapped, meant = nil, nil
end

-- ---- outlines ----

local outlinedFigure                                    -- the figure that has an outline
local outlinedVisual                                    -- the visual that it had then: a new body brings another one

-- Two lines round somebody, both in the colour of lanterns: red, green and blue of each, then how wide each is, and how dense.
local function lineOut(visual) visual:OpenOutLine(1, 0.71, 0.35, 1, 0.71, 0.35, 1, 1, 1, 1) end

-- Gives a figure an outline, or nobody. Only one has it at a time.
local function outline(shown)
    outlinedFigure = shown
    local visual = shown and shown.visual
    if visual == outlinedVisual then return end
    if outlinedVisual and outlinedVisual:alive() then outlinedVisual:CloseOutLine() end
    outlinedVisual = visual
    if visual then lineOut(visual) end
end

-- The first outline takes the driver some milliseconds, so all have one in a picture that nobody sees.
function sight.rehearse()
    local visuals = {}
    for _, body in pairs(bodies) do
        if body.figure.isReady then visuals[#visuals + 1] = body.figure.visual end
    end
    for _, visual in ipairs(visuals) do lineOut(visual) end
    local camera, whole = Camera.main, Camera.main.viewport
    camera.viewport = Rect(0, 0, 0.05, 0.05)
    camera:render()
    camera.viewport = whole
    for _, visual in ipairs(visuals) do visual:CloseOutLine() end
end

local function fromView(place) return distance.between(place, view) end

-- Whoever is pointed at has an outline, also behind a wall; without a pointer whom the key would greet.
local function outlinePointed()
    local thing = hovered or sight.next
    local isLined = thing and thing.figure and thing.figure:isVisible() and thing.plate.speech <= 0       -- no glow over a face that speaks
    outline(isLined and thing.figure or nil)
    local standsBefore = isLined and fromView(hero) < fromView(thing.place) or false
    quality.cover(standsBefore)                         -- then the outline is drawn behind her
end

-- ---- what lies under the mouse ----

local secondsBetweenLooks <const> = 0.06                -- under a mouse that rests
local pointed = Vector3(-1, -1, 0)                      -- where the mouse was at the last look
local seenFrom                                          -- where the camera was at the last look: once it has moved, another thing may lie there
local looked = 0                                        -- when the last look was
local isLaidAside = false                               -- the player leads her by keys, and hasn't moved the mouse since: it points at nothing

function sight.hint(thing) sight.next = thing end

local function noteLaidAside()
    local right, ahead = keys.way()
    local usesKeys = right ~= 0 or ahead ~= 0
    isLaidAside = Input.mouseMovement:length() == 0 and (isLaidAside or usesKeys)
end

-- Notes what lies under the mouse when its button goes down. Returns whether it has gone down in this frame.
local function notePress()
    if not Input.isDown(Key.mouseLeft) then
        pressed = nil
        return false
    end
    if pressed then return false end
    local down = pointer()
    pressed = { x = down.x, y = down.y, thing = findMeant(down) }
    return true
end

-- Whether it is time to look what lies under the mouse.
local function isDue(at)
    if at.x ~= pointed.x or at.y ~= pointed.y then return true end
    if pressed and hovered then return false end        -- a click is for what was pressed, whatever comes there
    return view ~= seenFrom or Time.game >= looked + secondsBetweenLooks
end

local function canPoint()
    if not keys.leads or eye.looksOn or MyInput.m_bIsBlockTouch then return false end          -- no sign lies over what a moment shows
    return not (Cursor.locked or LC_OnHookHelper.IsMobile() or Input.usesPad or isLaidAside or MyInput.IsHoveringUI(nil))
end

local function look(at)
    if not canPoint() then
        hovered = nil
        LC_CursorManager.Instance:SetCursorType(enum_CursorType.NormalAble, false)
        return
    end
    picked = pick(at)
    if picked then
        local last = picked.plate and lastPerson or lastThing
        last.thing, last.x, last.y, last.seen = picked, at.x, at.y, Time.game
    end
    MyInput.InputBase_On_Hover()                        -- sends the ray, and calls "typeOf" and "hover", which sets "hovered"
    local hasGivenWay = hovered and hovered.figure and not hovered.figure:isVisible()
    if not MyInput.m_bIsHoverOnUnit or hasGivenWay then hovered = nil end            -- only ground or sky is there, or somebody who has faded
end

-- The game says what lies under the mouse: a unit, or nil for the ground.
local function hover(_, unit, isClick)
    if not isClick then hovered = unit and (bodies[unit.m_iUUID] or usable[unit.m_iUUID]) end
end

-- What the sign says: who is there, and what a click does. Nothing while he speaks, or where the hint with the key says the same; and nothing of
-- things during a talk.
local function signText()
    if not hovered or hovered == sight.next then return "" end
    local plate = hovered.plate
    if plate and plate.speech > 0 then return "" end
    if not plate and partings.canLeave() then return "" end
    local says = words[hovered:says()] or ""
    if says ~= "" then says = words.click:format(says) end
    if not plate then return says end
    return ("<color=%s>%s</color>\n%s"):format(ui.accent, plate:name(), says)
end

local function isPerson() return hovered and hovered.plate end

local function tell()
    local at = Input.mousePosition
    noteLaidAside()
    local isPress = notePress()
    if not isPress and not isDue(at) then return end
    pointed, seenFrom, looked = at, view, Time.game
    look(at)
    sign.set(signText())
    outlinePointed()
    if not isPerson() then sign.at(at.x, at.y + Screen.height * 0.03) end
end

-- Once the camera has moved, puts the sign under whomever the mouse is over, so that his face is free. The hint with the key stands there, too.
function sight.follow()
    if outlinedFigure and not outlinedFigure:isVisible() then outline(nil) end  -- he has given way since
    if not isPerson() or sign.text == "" then return end
    eye.settle()
    local at = hovered.place
    sign.under(Vector3(at.x, at.y, at.z), hovered.height, Vector3(hero.x, hero.y, hero.z), 0)
end

-- What the game takes somebody or something for, by its number: only what "pick" has found counts, all else is ground.
local function typeOf(id)
    local thing = bodies[id] or usable[id]
    if not thing or thing ~= picked then return MyTouchType.WalkUnitArea end
    return thing.plate and MyTouchType.ChatNPC or MyTouchType.TravelPoint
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
    view, frameTime = Camera.main.transform.position, delta
    fading:each(delta, fade)
    tell()
    answerTap()
end

function sight.close()
    local looker = LC_CamOcclusionManager.Instance
    looker:OnTargetRemove()
    looker.m_OnOcclusionChange = nil
end

return sight
