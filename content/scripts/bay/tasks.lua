-- The quest log: first whatever people miss this evening and have asked for; then the small things that she was asked for, and what she has of them.
-- Those stand in content/ui/tasks.txt; whoever wants something says so, and takes it when she greets him.
local ui, words, windows, rows, bag = require "bay.ui", require "bay.words", require "bay.windows", require "bay.rows", require "bay.bag"
local deeds, folk, keys, evening, ways = require "bay.deeds", require "bay.folk", require "bay.keys", require "bay.evening", require "bay.ways"

local tasks = {}
local all, list, window = {}, nil, nil
local peace <const> = 90                                -- seconds
local shown = {}                                        -- in the order of the list: a want of the evening, or one of "all"

local function read()
    for _, row in ipairs(Asset.rows "ui/tasks") do
        all[#all + 1] = {
            key = row.thing, wanted = row.count, coins = row.coins, who = folk.of[row.who], names = row.name, texts = row.text, thanks = row.thanks,
        }
    end
end

local function isDone(task) return deeds.get("task " .. task.names[1]) > 0 end
local function wasAsked(task) return deeds.get("asked " .. task.names[1]) > 0 end
local function has(task) return math.min(task.wanted, bag.count(task.key)) end

local function press(row, text, isLit)
    row.says.text, row.button.interactable, row.button.sceneObject.active = text, true, text ~= ""
    ui.mark(row.button, row.says, isLit, "#5C6C94")
end

-- All lanterns burn: the feast comes before everything else. And as long as nobody waits for anything, all that there is to do is to ask.
local feast <const>, first <const> = {}, {}
local function fillFeast(row, button)
    local invitation = bag.thing "Letter"
    row.picture.sprite, row.picture.colour = invitation.picture, invitation.colour
    row.name.text, row.text.text, row.name.colour, row.text.colour = words.feast, evening.goal() or evening.rest(), ui.accent, ui.paper
    press(row, button, true)
end

-- Who wants what; nobody is named twice.
local function title(one, name)
    local who = folk.both(one)
    return name:find(who, 1, true) and name or who .. ": " .. name
end

-- Somebody who waits for his lantern, and the way to what he misses, or to him.
local function fillWant(row, one)
    local thing, language, isFound = bag.thing(one.wants), words.number(), bag.count(one.wants) > 0
    row.picture.sprite, row.picture.colour = thing.picture, thing.colour
    row.name.text, row.text.text = title(one, thing.names[language]), isFound and words.found or ""
    row.name.colour, row.text.colour = ui.accent, ui.paper
    press(row, not isFound and one.goes and one.goes[language] or words.goTo:format(folk.short(one)), isFound)
end

local function fill(row, number)
    local task, language = shown[number], words.number()
    if task == feast then return fillFeast(row, words.toBoat) end
    if task == first then
        local one = evening.next()
        return fillFeast(row, one and words.goTo:format(folk.short(one)) or "")
    end
    if task.wants then return fillWant(row, task) end
    local thing, isIt = bag.thing(task.key), isDone(task)
    row.picture.sprite, row.picture.colour = thing.picture, thing.colour
    row.name.text = title(task.who, task.names[language])
    row.text.text = isIt and "" or ("%s: %d / %d"):format(thing.names[language], has(task), task.wanted)
    row.name.colour, row.text.colour = isIt and ui.quiet or ui.paper, ui.quiet
    press(row, isIt and words.taskDone or words.goTo:format(folk.short(task.who)), not isIt and has(task) == task.wanted)
    row.button.interactable = not isIt
end

-- To whoever wants it, wherever he walks, or where it is to be looked for.
local function go(number)
    local task = shown[number]
    windows.close()
    if task == feast then return ways.tell(evening.goToPier()) end
    ways.tell(task.wants and evening.pursue(task) or not task.wants and evening.visit(task == first and evening.next() or task.who))
end

local function refresh(isNew)
    shown = evening.wants()
    if #shown == 0 and evening.goal() then shown[1] = evening.isFeast() and feast or first end
    for _, isOver in ipairs { false, true } do
        for _, task in ipairs(all) do if isDone(task) == isOver and (isOver or wasAsked(task)) then shown[#shown + 1] = task end end
    end
    if #shown == 0 then shown[1] = first end
    if isNew then list.open(#shown) else list.show(#shown) end
end

-- What he says when she has all of what he wants; he takes it.
local function take(one)
    for _, task in ipairs(all) do
        if task.who.who == one and not isDone(task) and has(task) == task.wanted then
            deeds.set("task " .. task.names[1], 1)
            bag.add(task.key, -task.wanted)
            bag.add("Coin", task.coins)
            return words.rewarded:format(task.thanks[words.number()], task.coins)
        end
    end
end

-- What he still wants, in his words.
function tasks.ask(one)
    for number, task in ipairs(all) do
        if task.who.who == one and not isDone(task) then
            deeds.set("small", number)
            deeds.set("asked " .. task.names[1], 1)
            return task.texts[words.number()]
        end
    end
end

-- What he says to her, wherever they meet: what he misses comes first, then what she has for him, and what he tells of the feast goes with that. Whose lantern
-- burns speaks of smaller things every other time, but not as a guest of the feast, nor soon after he or his friend has thanked her.
local isTold, thanked = {}, {}
function tasks.greet(who, isGuest)
    local hasNews, rests = evening.hasNews(who), Time.game - (thanked[who] or -math.huge) < peace
    local thanks = (evening.isOver() or not hasNews) and take(who)
    local says = not hasNews and (thanks or isTold[who] and not rests and not isGuest and tasks.ask(who)) or evening.greet(who)
    if hasNews or thanks then thanked[who] = Time.game end
    isTold[who] = (hasNews or rests or not isTold[who]) and evening.isLit(who)
    return hasNews and thanks and thanks .. " " .. says or says
end

-- At its end the evening is over: nothing small is left to do until somebody asks her for it.
function tasks.rest() deeds.set("small", 0) end

local function asked() return all[deeds.get "small"] end
function tasks.isAsked() return asked() ~= nil and not isDone(asked()) end

-- What she was asked for last, or else the first one that is still to be done, and how far it is.
function tasks.next()
    for _, task in ipairs(tasks.isAsked() and { asked() } or all) do if not isDone(task) then return task.names[words.number()], has(task), task.wanted end end
end

-- What she had done before towns kept it comes along, once.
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
    window = windows.new("tasks", 620, 648, function(inside)
        list = rows.new(inside, fill, go)
        words.follow(list.list, function() if window.isOpen then refresh() end end)
    end, 0.2146, 0.411)
    window.onOpen, window.onResize = function() refresh(true) end, function() list.refresh() end
    tasks.toggle, tasks.open = window.toggle, window.open
    deeds.follow(function()
        bringFormer()
        if window.isOpen then refresh() end
    end)
end

return tasks
