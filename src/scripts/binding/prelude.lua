-- Runs first in every new state and builds what the host needs of Lua itself.
local open, log, quit, search, relieve, hint, connect, runs_on, calls_itself = ...
local setmetatable <const> = setmetatable              -- scripts get another one

-- ---- errors ----

local own <const> = { ["@prelude.lua"] = true, ["@values.lua"] = true }

-- The nearest caller that is not part of this binding, counted as the caller counts; none where the host called.
local function outside(level)
    local info = debug.getinfo(level + 1, "Sl")
    while info and own[info.source] do
        level = level + 1
        info = debug.getinfo(level + 1, "Sl")
    end
    return info and level, info
end

-- The host never raises: it leaves this to be closed when its function is over, which then raises here.
-- 1: text, 2: which argument is wrong, 3: the text names its place already, 4: what the function takes
local raise = { __close = function(e)
    local text, level = e[1], outside(3)
    if level == 3 then
        local called = debug.getinfo(2, "n")
        local name = called.name
        if e[2] then
            text = name and ("bad argument %d of %s: %s"):format(e[2], name, text) or text
            if e[4] then text = text .. "; it takes " .. e[4] end
        elseif called.namewhat == "field" and text:find('must stand before the ":"', 1, true) then
            text = ("%s: write :%s(…), not .%s(…)"):format(text, name, name)
        end
    end
    error(text, not e[3] and level or 0)
end }

-- What a class was asked for last and doesn't have, and where. Most faults with nothing come from there. Scripts may look again and
-- again whether something is there, so only what is had quickly is noted.
local missed = setmetatable({}, { __mode = "v" })
local getinfo <const> = debug.getinfo

local function names(...)
    local all = {}
    for _, part in ipairs { ... } do
        for name in next, part do all[#all + 1] = tostring(name) end
    end
    return table.concat(all, " ")
end

-- Members of the engine begin with a small letter, those of other classes often with a large one.
local british <const> = {}                              -- and some write color for colour
local otherwise = setmetatable({}, { __index = function(all, key)
    if type(key) ~= "string" then return end            -- nothing can be kept by the key nil
    local first = key:match "^%a"
    local other = first and (first:lower() == first and first:upper() or first:lower()) .. key:sub(2)
    local spelt = key:gsub("([Cc])olor", "%1olour"):gsub("([Cc])enter", "%1entre")
    all[key], british[key] = other, spelt ~= key and spelt or nil
    return other
end })
local told, warn <const> = {}, warn

local touch                                             -- looks for a member of a class that nobody has used yet

local function miss(class, key, get, own)
    local info = getinfo(3, "fl")
    if info and info.func == touch then info = getinfo(4, "fl") end
    missed.class, missed.key, missed.get, missed.own, missed.by, missed.line = class, key, get, own, info and info.func, info and info.currentline
    local other, spelt = otherwise[key], british[key]
    if spelt and (get[spelt] or rawget(own, spelt)) then other = spelt end
    if other and (get[other] or rawget(own, other)) and not told[class .. key] then
        told[class .. key] = true
        warn(("%s has no %s: write %s"):format(class, key, other))
    end
end

local parts = {}            -- class -> what it has of getters and setters, and its metatables
local transform             -- that class: scripts may call something of their own so

-- Whoever looks for a place, a turn or a size in an object means that of its transform, and other parts are found by the object.
local function elsewhere(get, key)
    if get.sceneObject and _G.SceneObject[key] then return (": write sceneObject:%s"):format(key) end
    if not get.transform then return end
    local _ = parts[transform] or transform.position   -- opens it
    return parts[transform].get[key] and (": write transform.%s"):format(key)
end

-- What may be meant by a name that gave nothing, or by what can't be done with a value.
local function meant(text)
    local event = text:match "call a %S*Event%S* value %(%a+ '([%w_]+)'%)"
    if event then return ("write %s:add(function() … end)"):format(event) end
    if text:find("call a table value (for iterator", 1, true) then return "write ipairs(…) or pairs(…) round the table" end
    local name = text:match "%(global '([%w_]+)'%)"
    if name then return name:len() > 1 and hint(name, names(_G)):match '^: (write .*)' end
    if not missed.by or type(missed.key) ~= "string" then return end
    local place = ("%s:%d: "):format(getinfo(missed.by, "S").short_src, missed.line)
    if text:sub(1, #place) ~= place or not text:find("nil", #place, true) then return end
    local class, key, get, own = missed.class, missed.key, missed.get, missed.own
    return ("%s has no %s%s"):format(class, key, elsewhere(get, key) or hint(key, names(get, own)))
end

-- An error may be any value. Where a table lies tells nothing, and differs each time.
local function content(e)
    if type(e) ~= "table" or getmetatable(e) then return tostring(e) end
    local parts = {}
    for key, value in next, e do parts[#parts + 1] = ("%s = %s"):format(key, type(value) == "table" and "{…}" or tostring(value)) end
    table.sort(parts)
    return ("table: { %s }"):format(table.concat(parts, ", "))
end

local function explain(e)
    local text = type(e) == "string" and e or content(e)
    -- So many calls aren't gone through once more.
    if text:sub(-14) == "stack overflow" and text:sub(-16) ~= "C stack overflow" then return { text .. calls_itself, "" } end
    local fault = text:match "^values%.lua:%d+: (.*)" or text:match "^prelude%.lua:%d+: (.*)"
    if fault then                                       -- a vector or a function here was given something else: say where, not what it is called in there
        local level, info = outside(2)
        if info and info.what == "C" then level, info = outside(level + 1) end
        if info then text = ("%s:%d: %s"):format(info.short_src, info.currentline, (fault:gsub(" %(%a+ '[^']*'%)$", ""))) end
    end
    if not text:find "^[^\n]-:%d+: " then                -- some functions of Lua itself don't say where they were called
        local raiser, level, info = getinfo(2, "Sf"), outside(3)
        local is_silent = raiser.what == "C" and raiser.func ~= error
        if is_silent and info and info.currentline > 0 then
            text = ("%s:%d: %s"):format(info.short_src, info.currentline, text)
        end
    end
    text = text:gsub("( not found:)\n\tno field package.preload%b[]\n\t", "%1 ")
    local more = meant(text)
    local calls = debug.traceback("", 2):gsub("\n\t[^\n]*prelude%.lua:[^\n]*", ""):gsub("\n\t%[C%]: in function 'error'", "")
    return { more and text .. "; " .. more or text, calls }
end

-- ---- classes of the host ----

local numbers = {}          -- class -> number, number -> class

local function adopt(to, from)
    for name, value in next, from do
        if rawget(to, name) == nil then rawset(to, name, value) end
    end
end

-- What to write in place of "object.key = value", if there is something for it.
local function instead(get, object, key, value)
    local now, one = get[key] and object[key], key:match "^(.+)s$"
    local each = one and "set" .. one:sub(1, 1):upper() .. one:sub(2)
    if each and now and object[each] then return (": write :%s(…)"):format(each) end
    if type(now) == "userdata" and now.add then return (": write %s:add(%s)"):format(key, type(value) == "function" and "function() … end" or "…") end
    local method = "set" .. key:sub(1, 1):upper() .. key:sub(2)
    if object[method] then return (": write :%s(…)"):format(method) end
    local place = not get[key] and get.transform and object.transform
    if place and place[method] then return (": write transform:%s(…)"):format(method) end
    return place and place[key] and (": write transform.%s"):format(key)
end

local function refuse(class, key, set, get, object, value)
    local more = type(key) == "string" and instead(get, object, key, value) or get[key] and "" or hint(tostring(key), names(set, get))
    error(("%s has no %s that can be set%s"):format(class, tostring(key), more), outside(3) or 0)
end

-- Lets scripts reach what a class has at this moment.
local function open_up(class)
    local p = parts[class]
    local name, reads = p.meta.__name, {}
    adopt(reads, p.get)
    adopt(reads, p.static_get)                          -- objects know what their class has
    p.static_meta.__index = connect(p.static_get, class, name, miss)
    p.meta.__index = connect(reads, class, name, miss, p.element, false, not p.element and p.static_meta.__index)
    p.meta.__newindex = connect(p.set, p.get, name, refuse, p.set_element, true)
end

-- Makes a class usable once its members are in these tables. Gives the metatable of its objects.
local function finish(class, get, set, static_get, static_set, new, name, base, collect)
    setmetatable(class, nil)
    local meta = { __name = name, __gc = collect }
    for key, value in next, class do
        if key:sub(1, 2) == "__" then meta[key], class[key] = value, nil end
    end
    if base then
        adopt(class, base)
        adopt(get, parts[base].get)
        adopt(set, parts[base].set)
        adopt(static_get, parts[base].static_get)
        adopt(static_set, parts[base].static_set)
        meta.__tostring = meta.__tostring or parts[base].meta.__tostring
    end
    local static_meta = {
        __name = name,
        __newindex = function(_, key, value)
            local setter = static_set[key]
            if setter then return setter(nil, value) end
            if type(value) ~= "function" or static_get[key] then refuse(name, key, static_set, static_get, class, value) end
            rawset(class, key, value)                   -- scripts may add functions
        end,
        __call = new or function() error(("a script can't make a %s"):format(name), 2) end,
        __tostring = function() return name end,
        __pairs = function()                            -- the names of all it has
            local all = {}
            for _, part in ipairs { get, set, static_get, static_set, class } do
                for key, value in next, part do all[key] = value end
            end
            return next, all
        end
    }
    parts[class] = { base = base, get = get, set = set, static_get = static_get, static_set = static_set, meta = meta, static_meta = static_meta,
        element = meta.__index, set_element = meta.__newindex }
    open_up(class)
    setmetatable(class, static_meta)
    return meta
end

-- Gives a class, and what derives from it, members that it doesn't have yet.
local function extend(members, get, set, static_get, static_set, _, class)
    adopt(parts[class].static_get, static_get)
    adopt(parts[class].static_set, static_set)
    for heir, part in next, parts do
        local above = heir
        while above and above ~= class do above = parts[above].base end
        if above then
            adopt(heir, members)
            adopt(part.get, get)
            adopt(part.set, set)
            open_up(heir)
        end
    end
end

-- A class costs nothing until a script first touches it.
function touch(class, key) open(numbers[class]) return class[key] end

local unopened = {
    __index = touch,
    __newindex = function(class, key, value) open(numbers[class]) class[key] = value end,
    __call = function(class, ...) open(numbers[class]) return class(...) end,
    __tostring = function(class) open(numbers[class]) return tostring(class) end,
    __pairs = function(class) open(numbers[class]) return pairs(class) end
}

local function declare(number, name)
    local class = setmetatable({}, unopened)
    numbers[class], numbers[number] = number, class
    if name == "Transform" then transform = class end
    if name and _G[name] == nil then _G[name] = class end
end

-- ---- the standard functions, as far as they differ here ----

function print(...)
    local texts = table.pack(...)
    for i = 1, texts.n do texts[i] = tostring(texts[i]) end
    log(table.concat(texts, "\t"))
end

-- Compiled code can't be checked, so only texts are loaded.
local load_any, load_file = load, loadfile
function load(chunk, name, _, ...) return load_any(chunk, name, "t", ...) end
function loadfile(name, _, ...) return load_file(name, "t", ...) end
function dofile(name) return assert(load_file(name, "t"))() end

-- Modules that need each other would load each other for ever.
local function find(name)
    local level, info = 3, debug.getinfo(3, "S")
    while info do
        if info.what == "main" and info.source == "@" .. name then
            error(("%s is not loaded yet and needs this module itself: require it later, in the function that uses it"):format(name), 3)
        end
        level = level + 1
        info = debug.getinfo(level, "S")
    end
    return search(name)
end

package.searchers = { package.searchers[1], find }
package.path, package.cpath, package.loadlib, package.searchpath = "", "", nil, nil
debug.getregistry = nil                                 -- what the host keeps there must stay whole, and so must what its functions hold
local set_value = debug.setupvalue
function debug.setupvalue(of, ...)
    if debug.getinfo(of, "S").what ~= "C" then return set_value(of, ...) end
end
os.exit = function(code) quit(code == nil and 0 or code == true and 0 or tonumber(code) or 1) end

-- ---- memory ----

-- A script that never stops growing shall end with an error, not take the computer with it. Each round of the
-- collector lets this look at the next chance; the collector itself can't be asked meanwhile.
local most = 2 * 1024 * 1024                            -- kilobytes

local function look()
    debug.sethook()
    if collectgarbage("count") <= most then return end
    relieve()                                           -- the host may hold much that nobody needs any more
    collectgarbage()
    debug.sethook()
    if collectgarbage("count") > most then error(("the scripts use more than %d MB"):format(most // 1024), 2) end
end

local function watch()
    setmetatable({}, { __gc = function()
        if not debug.gethook() then debug.sethook(look, "", 1) end
        watch()
    end })
end
watch()

-- Nothing can stop a finaliser that doesn't end, but a coroutine in it.
local guarded = setmetatable({}, { __mode = "k" })
function _G.setmetatable(object, meta)
    local finish = type(meta) == "table" and rawget(meta, "__gc")
    if finish and not guarded[finish] and type(finish) == "function" then
        function meta.__gc(dead)
            local work = coroutine.create(finish)
            if not debug.gethook(work) then debug.sethook(work) end     -- that of "watch" above is inherited and does nothing here, but keeps others away
            local works, fault = coroutine.resume(work, dead)
            if works then return end
            if type(fault) == "string" and fault:sub(-1) == "\3" then
                local at = debug.getinfo(work, 0, "Sl")
                fault = ("%s:%d: %s"):format(at.short_src, at.currentline, runs_on)
            end
            error(fault, 0)
        end
        guarded[meta.__gc] = true
    end
    return setmetatable(object, meta)
end

-- This one could take everything at once.
local rep = string.rep
function string.rep(text, count, between)
    if tonumber(count) and count * (#text + #(between or "")) > most * 1024 then error("resulting string too large", 2) end
    return rep(text, count, between)
end

-- Nothing can stop a pattern while it is matched. Wildcards side by side try each way to share the text among them: with some thousand letters for ever.
local short <const>, most_ways <const>, wild <const> = 300, 1000, "%.[*+-][()]*"
local plain = { find = string.find, gsub = string.gsub }
for _, name in ipairs { "find", "match", "gmatch", "gsub" } do
    local does = string[name]
    string[name] = function(text, pattern, ...)
        if type(text) == "string" and #text > short and type(pattern) == "string" then
            local sought, beside = plain.gsub(pattern, "%%.", "x"), 2
            while plain.find(sought, wild:rep(beside + 1)) do beside = beside + 1 end
            if beside > 2 and beside * #text > most_ways then
                error(("this pattern would take for ever: it has %d wildcards side by side, for %d letters"):format(beside, #text), 2)
            end
        end
        return does(text, pattern, ...)
    end
end

local function limit(kilobytes) most = kilobytes end

return raise, explain, setmetatable({}, { __mode = "v" }), numbers, {},
    function(t, k) return t[k] end, function(t, k, v) t[k] = v end, finish, declare, limit, extend
