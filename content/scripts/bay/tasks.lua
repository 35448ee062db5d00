-- The quest log: first whatever people miss this evening and have asked for; then the small things that she was asked for, and what she has of them.
-- Those stand in content/ui/tasks.txt; whoever wants something says so, and takes it when she greets him.
local ui, words, windows, rows, bag = require "bay.ui", require "bay.words", require "bay.windows", require "bay.rows", require "bay.bag"
local deeds, folk, keys, evening, ways = require "bay.deeds", require "bay.folk", require "bay.keys", require "bay.evening", require "bay.ways"

local tasks = {}
local all = {}                                          -- the small things; their names, texts and thanks are lists with one text for each language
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

-- Deeds that are 1 once she has done a task, and once somebody has asked her for it.
local function doneDeed(task) return "task " .. task.names[1] end
local function askedDeed(task) return "asked " .. task.names[1] end

local function isDone(task) return deeds.get(doneDeed(task)) > 0 end
local function wasAsked(task) return deeds.get(askedDeed(task)) > 0 end

-- How many she has of what is wanted, and no more than that.
local function countOwned(task) return math.min(task.wanted, bag.count(task.key)) end

-- ---- the window ----

-- The button of a row; without a text there is none.
local function setButton(row, text, isLit)
    row.says.text = text
    row.button.interactable, row.button.sceneObject.active = true, text ~= ""
    ui.mark(row.button, row.says, isLit, "#5C6C94")
end

-- A row about the whole evening, with an invitation as its picture.
local function fillEvening(row, buttonText)
    local invitation = bag.thing "Letter"
    row.picture.sprite, row.picture.colour = invitation.picture, invitation.colour
    row.name.text, row.name.colour = words.feast, ui.accent
    row.text.text, row.text.colour = evening.goal() or evening.rest(), ui.paper
    setButton(row, buttonText, true)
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
    local buttonText = words.goTo:format(folk.short(friend))
    if not isFound and friend.goes then buttonText = friend.goes[language] or buttonText end
    row.picture.sprite, row.picture.colour = thing.picture, thing.colour
    row.name.text, row.name.colour = title(friend, thing.names[language]), ui.accent
    row.text.text, row.text.colour = isFound and words.found or friend.asks[language], isFound and ui.paper or ui.quiet
    setButton(row, buttonText, isFound)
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
    local item = shown[number]
    if item == feast then
        fillEvening(row, words.toBoat)
    elseif item == toAsk then
        local friend = evening.next()
        fillEvening(row, friend and words.goTo:format(folk.short(friend)) or "")
    elseif item.wants then                              -- somebody who misses something
        fillWish(row, item)
    else
        fillTask(row, item)
    end
end

-- To whoever wants it, wherever he walks, or where it is to be looked for.
local function go(number)
    local item = shown[number]
    windows.close()
    if item == feast then ways.tell(evening.goToPier())
    elseif item == toAsk then ways.tell(evening.visit(evening.next()))
    elseif item.wants then ways.tell(evening.pursue(item))
    else ways.tell(evening.visit(item.friend)) end
end

-- Puts a list in order: what is in the window already keeps its place, and what is new comes after it.
local function keepPlaces(wanted)
    local isWanted, ordered = {}, {}
    for _, task in ipairs(wanted) do isWanted[task] = true end
    for _, former in ipairs { shown, wanted } do
        for _, task in ipairs(former) do
            if isWanted[task] then ordered[#ordered + 1], isWanted[task] = task, nil end
        end
    end
    return ordered
end

-- Puts one of a list at its top, if it is there.
local function putFirst(items, item)
    for number, other in ipairs(items) do
        if other == item then return table.insert(items, 1, table.remove(items, number)) end
    end
end

-- Puts whoever misses what she has found already before the others.
local function putFoundFirst(items)
    local found, others = {}, {}
    for _, item in ipairs(items) do
        local part = item.wants and bag.count(item.wants) > 0 and found or others
        part[#part + 1] = item
    end
    return table.move(others, 1, #others, #found + 1, found)
end

-- Only when the window opens, what she is told to do next goes to its top, with what she has found below it, and what is done goes to its end: nothing
-- moves before her eyes.
local function refresh(isOpening)
    local wanted, done = evening.wants(), {}
    if #wanted == 0 and evening.goal() then wanted[1] = evening.isFeast() and feast or toAsk end
    for _, task in ipairs(all) do
        if isDone(task) then done[#done + 1] = task
        elseif wasAsked(task) then wanted[#wanted + 1] = task end
    end
    if isOpening then
        local next = evening.goal() and wanted[1] or all[deeds.get "small"]              -- as "bay.hud" tells it
        wanted = putFoundFirst(keepPlaces(wanted))
        putFirst(wanted, next)
    end
    local both = table.move(done, 1, #done, #wanted + 1, wanted)
    if #both == 0 then both[1] = toAsk end
    if isOpening then
        shown = both
        list.open(#shown)
    else
        shown = keepPlaces(both)
        list.show(#shown)
    end
end

-- ---- what is said ----

-- If she has all that somebody wants for a task, he takes it and pays her, unless she has no room for coins. Returns his thanks, or nil.
local function take(who)
    for _, task in ipairs(all) do
        local isBrought = task.friend.who == who and not isDone(task) and countOwned(task) == task.wanted
        if isBrought and bag.add("Coin", task.coins) then
            deeds.set(doneDeed(task), 1)
            bag.add(task.key, -task.wanted)
            return words.rewarded:format(task.thanks[words.number()], task.coins)
        end
    end
end

-- Somebody asks her for the first thing that he still wants. Returns his words, or nil.
function tasks.ask(who)
    for number, task in ipairs(all) do
        if task.friend.who == who and not isDone(task) then
            deeds.set("small", number)                  -- the one that she was asked for last
            deeds.set(askedDeed(task), 1)
            return task.texts[words.number()]
        end
    end
end

local asksNext = {}                                     -- who asks for something small the next time, since he has spoken of his lantern last
local lastNews = {}                                     -- when somebody had news for her last, or thanked her
local secondsOfPeace <const> = 90                       -- after that, in which he wants nothing else

-- What he says to her, wherever they meet. What he misses comes alone. Else he takes what she has for a task of his, and may tell of the feast, too.
-- Whose lantern burns asks for smaller things every other time, but not as a guest of the feast, nor soon after he has had news or thanked her.
-- Which: his number among those who go by one name.
function tasks.greet(who, isGuest, which)
    local hasNews = evening.hasNews(who)
    local isAboutWish = hasNews and not evening.isOver()                        -- once the feast has been, his news is what he tells of it
    local isAtPeace = Time.game - (lastNews[who] or -math.huge) < secondsOfPeace
    local isHisTurn = asksNext[who] and not hasNews and not isAtPeace           -- to ask for something small
    local thanks, says
    if not isAboutWish then thanks = take(who) end
    if hasNews then
        says = evening.greet(who, which)
        if thanks then says = thanks .. " " .. says end
    else
        says = thanks or (isHisTurn and not isGuest and tasks.ask(who)) or evening.greet(who, which)
    end
    if hasNews or thanks then lastNews[who] = Time.game end
    asksNext[who] = not isHisTurn and evening.isLit(who)
    return says
end

-- The task that she was asked for last: the deed "small" keeps its number, or 0.
local function askedLast() return all[deeds.get "small"] end
function tasks.isAsked() return askedLast() ~= nil and not isDone(askedLast()) end

-- The evening is over: there is nothing small to do either, until somebody asks her for it.
function tasks.rest() deeds.set("small", 0) end

-- What she was asked for last, or else the first task that is still to be done. Returns its name, how many she has, and how many are wanted.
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
            deeds.set(doneDeed(task), 1)
        end
    end
end

function tasks.anew()
    for _, task in ipairs(all) do
        deeds.set(doneDeed(task), 0)
        deeds.set(askedDeed(task), 0)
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
