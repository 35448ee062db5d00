-- The quest log: first whatever people miss this evening and have asked for; then the small things that she was asked for, and what she has of them.
-- Those stand in content/ui/tasks.txt; whoever wants something says so, and takes it when she greets him.
local ui, words, windows, rows, bag = require "bay.ui", require "bay.words", require "bay.windows", require "bay.rows", require "bay.bag"
local deeds, folk, keys, evening, ways = require "bay.deeds", require "bay.folk", require "bay.keys", require "bay.evening", require "bay.ways"

local tasks = {}
local all = {}                                          -- the small things, as rows of the texts have them
local window
local list                                              -- the rows in the window
local shown = {}                                        -- what each row is about: somebody who misses something, a task, or one of these two:
local feast <const> = {}                                -- all lanterns burn: the feast comes before everything else
local toAsk <const> = {}                                -- nobody waits for anything: all that there is to do is to ask

local function read()
    for _, row in ipairs(Asset.rows "ui/tasks") do
        all[#all + 1] = {
            key = row.thing, wanted = row.count, coins = row.coins, friend = folk.of[row.who], names = row.name, texts = row.text, thanks = row.thanks,
        }
    end
end

local function isDone(task) return deeds.get("task " .. task.names[1]) > 0 end
local function wasAsked(task) return deeds.get("asked " .. task.names[1]) > 0 end
local function countOwned(task) return math.min(task.wanted, bag.count(task.key)) end

-- ---- the window ----

-- The button of a row; without a text there is none.
local function setButton(row, text, isLit)
    row.says.text = text
    row.button.interactable, row.button.sceneObject.active = true, text ~= ""
    ui.mark(row.button, row.says, isLit, "#5C6C94")
end

local function fillFeast(row, button)
    local invitation = bag.thing "Letter"
    row.picture.sprite, row.picture.colour = invitation.picture, invitation.colour
    row.name.text, row.name.colour = words.feast, ui.accent
    row.text.text, row.text.colour = evening.goal() or evening.rest(), ui.paper
    setButton(row, button, true)
end

-- Who wants what; nobody is named twice.
local function title(friend, name)
    local called = folk.both(friend)
    return name:find(called, 1, true) and name or called .. ": " .. name
end

-- Somebody who waits for his lantern, and the way to what he misses, or to him.
local function fillWish(row, friend)
    local thing, language = bag.thing(friend.wants), words.number()
    local isFound = bag.count(friend.wants) > 0
    local way = not isFound and friend.goes and friend.goes[language] or words.goTo:format(folk.short(friend))
    row.picture.sprite, row.picture.colour = thing.picture, thing.colour
    row.name.text, row.name.colour = title(friend, thing.names[language]), ui.accent
    row.text.text, row.text.colour = isFound and words.found or "", ui.paper
    setButton(row, way, isFound)
end

local function fillTask(row, task)
    local thing, language = bag.thing(task.key), words.number()
    local isOver = isDone(task)
    local count = ("%s: %d / %d"):format(thing.names[language], countOwned(task), task.wanted)
    row.picture.sprite, row.picture.colour = thing.picture, thing.colour
    row.name.text, row.name.colour = title(task.friend, task.names[language]), isOver and ui.quiet or ui.paper
    row.text.text, row.text.colour = isOver and "" or count, ui.quiet
    if isOver then setButton(row, words.taskDone, false)
    else setButton(row, words.goTo:format(folk.short(task.friend)), countOwned(task) == task.wanted) end
    row.button.interactable = not isOver
end

local function fill(row, number)
    local task = shown[number]
    if task == feast then
        fillFeast(row, words.toBoat)
    elseif task == toAsk then
        local friend = evening.next()
        fillFeast(row, friend and words.goTo:format(folk.short(friend)) or "")
    elseif task.wants then
        fillWish(row, task)
    else
        fillTask(row, task)
    end
end

-- To whoever wants it, wherever he walks, or where it is to be looked for.
local function go(number)
    local task = shown[number]
    windows.close()
    if task == feast then ways.tell(evening.goToPier())
    elseif task == toAsk then ways.tell(evening.visit(evening.next()))
    elseif task.wants then ways.tell(evening.pursue(task))
    else ways.tell(evening.visit(task.friend)) end
end

-- What was in the list already keeps its place; what is new comes after it.
local function inOrder(wanted)
    local isWanted, ordered = {}, {}
    for _, task in ipairs(wanted) do isWanted[task] = true end
    for _, former in ipairs { shown, wanted } do
        for _, task in ipairs(former) do
            if isWanted[task] then ordered[#ordered + 1], isWanted[task] = task, nil end
        end
    end
    return ordered
end

-- Tasks that are done go to the end of the list only when the window opens: nothing moves before her eyes.
local function refresh(isOpening)
    local wanted, done = evening.wants(), {}
    if #wanted == 0 and evening.goal() then wanted[1] = evening.isFeast() and feast or toAsk end
    for _, task in ipairs(all) do
        if isDone(task) then done[#done + 1] = task
        elseif wasAsked(task) then wanted[#wanted + 1] = task end
    end
    if isOpening then wanted = inOrder(wanted) end
    table.move(done, 1, #done, #wanted + 1, wanted)
    if #wanted == 0 then wanted[1] = toAsk end
    shown = isOpening and wanted or inOrder(wanted)
    if isOpening then list.open(#shown) else list.show(#shown) end
end

-- ---- what is said ----

-- If she has all that somebody wants for a task, he takes it and pays her. Returns his thanks, or nil.
local function take(who)
    for _, task in ipairs(all) do
        if task.friend.who == who and not isDone(task) and countOwned(task) == task.wanted then
            deeds.set("task " .. task.names[1], 1)
            bag.add(task.key, -task.wanted)
            bag.add("Coin", task.coins)
            return words.rewarded:format(task.thanks[words.number()], task.coins)
        end
    end
end

-- Somebody asks her for the first thing that he still wants. Returns his words, or nil.
function tasks.ask(who)
    for number, task in ipairs(all) do
        if task.friend.who == who and not isDone(task) then
            deeds.set("small", number)
            deeds.set("asked " .. task.names[1], 1)
            return task.texts[words.number()]
        end
    end
end

local isTold = {}                                       -- who has spoken of his lantern last, and speaks of something smaller next
local thanked = {}                                      -- when somebody has thanked her last
local secondsOfPeace <const> = 90                       -- after thanks, in which he wants nothing else

-- What he says to her, wherever they meet: what he misses comes first, then what she has for him, and what he tells of the feast goes with that. Whose lantern
-- burns speaks of smaller things every other time, but not as a guest of the feast, nor soon after he or his friend has thanked her.
function tasks.greet(who, isGuest)
    local hasNews = evening.hasNews(who)
    local rests = Time.game - (thanked[who] or -math.huge) < secondsOfPeace
    local thanks = (evening.isOver() or not hasNews) and take(who)
    local says
    if not hasNews then
        local mayAsk = isTold[who] and not rests and not isGuest
        says = thanks or (mayAsk and tasks.ask(who))
    end
    says = says or evening.greet(who)
    if hasNews or thanks then thanked[who] = Time.game end
    isTold[who] = (hasNews or rests or not isTold[who]) and evening.isLit(who)
    if hasNews and thanks then return thanks .. " " .. says end
    return says
end

-- At its end the evening is over: nothing small is left to do until somebody asks her for it.
function tasks.rest() deeds.set("small", 0) end

-- The task that she was asked for last: the deed "small" keeps its number, or 0.
local function askedLast() return all[deeds.get "small"] end
function tasks.isAsked() return askedLast() ~= nil and not isDone(askedLast()) end

-- What she was asked for last, or else the first one that is still to be done, and how far it is.
function tasks.next()
    for _, task in ipairs(tasks.isAsked() and { askedLast() } or all) do
        if not isDone(task) then return task.names[words.number()], countOwned(task), task.wanted end
    end
end

-- Tasks that were done before towns kept deeds stand in the settings: they become deeds, once.
local function bringFormer()
    for _, task in ipairs(all) do
        local former = "task." .. task.names[1]
        if deeds.isKnown and Settings.getInt(former, 0) == 1 then
            Settings.setInt(former, 0)
            deeds.set("task " .. task.names[1], 1)
        end
    end
end

function tasks.anew()
    for _, task in ipairs(all) do
        deeds.set("task " .. task.names[1], 0)
        deeds.set("asked " .. task.names[1], 0)
    end
end

function tasks.update()
    if keys.went "Quests" and windows.mayOpen() then window.toggle() end
end

function tasks.init()
    read()
    window = windows.new("tasks", { width = 620, height = 648, middleX = 0.2146, middleY = 0.411 }, function(inside)
        list = rows.new(inside, fill, go)
        words.follow(list.list, function()
            if window.isOpen then refresh() end
        end)
    end)
    window.onOpen = function() refresh(true) end
    window.onResize = function() list.refresh() end
    tasks.toggle, tasks.open = window.toggle, window.open
    deeds.follow(function()
        bringFormer()
        if window.isOpen then refresh() end
    end)
end

return tasks
