-- What "people/town.txt" says below each of its people: names, clothes, words, and what somebody misses. A line that can't be read is told by its number.
--     folk.of.angler.asks[words.number()]
local folk = { of = {}, all = {} }
local file <const> = "people/town.txt"
local texts <const> = { name = true, says = true, asks = true, waits = true, thanks = true, after = true }
local number = 0                                        -- of the line that is being read

local function fault(text, ...) Log.error(("%s:%d: " .. text):format(file, number, ...)) end

-- Three numbers, and what stands behind them.
local function place(text)
    local x, y, z, rest = text:match "^(%-?[%d.]+)%s+(%-?[%d.]+)%s+(%-?[%d.]+)%s*(.-)$"
    if x then return { x = tonumber(x), y = tonumber(y), z = tonumber(z) }, rest end
end

local read = {}

function read.wears(one, text)
    local look = {}
    for part in text:gmatch "[^,]+" do
        local key, value = part:match "^%s*(%a+)%s+(.-)%s*$"
        if not key then return fault("\"%s\" is nothing to wear, such as \"hat cap_red\"", part) end
        look[key] = tonumber(value) or value
    end
    one.looks[#one.looks + 1] = look
end

function read.wants(one, text)
    local key, where, rest = text:match "^(%a+#?%x*)%s+at%s+(%a+)%s+(.*)$"
    local at = rest and place(rest)
    if not at then return fault("\"%s\" is no wish: a thing, at, a place, x y z", text) end
    one.wants, one.lies, one.where, one.line = key, at, where, number
end

function read.lantern(one, text)
    local at, turn = place(text)
    if not at then return fault("\"%s\" is no place for a lantern: x y z, and the side", text) end
    one.lantern, at.turn = at, tonumber(turn) or 0
end

function read.heard(one, text) one.heard = text end

local function take(one, key, text)
    if read[key] then return read[key](one, text) end
    if not texts[key] then return fault("nobody knows what \"%s\" is", key) end
    local english, chinese = text:match "^(.-)%s*|%s*(.*)$"
    if not english then return fault("\"%s\" lacks its Chinese: English | Chinese", key) end
    one[key] = { english, chinese }
end

-- Whoever misses something needs all that goes with it; else the evening would never end.
local function check(one)
    if not one.wants then return end
    for _, key in ipairs { "name", "lantern", "asks", "waits", "thanks", "after" } do
        if not one[key] then
            number = one.line
            fault("\"%s\" misses something, and lacks \"%s\"", one.who, key)
            one.wants = nil
        end
    end
end

local one
for line in (Asset.load("people/town", TextAsset).text .. "\n"):gmatch "(.-)\r?\n" do
    number = number + 1
    local who, key, text = line:match "^(%a%S*)", line:match "^%s+(%a+)%s+(.-)%s*$"
    if who then
        one = folk.of[who] or { who = who, looks = {}, home = place(line:match "^%S+%s+%S+%s+%S+%s+(.*)" or "") }
        if not folk.of[who] then folk.of[who], folk.all[#folk.all + 1] = one, one end
    elseif key and one then take(one, key, text)
    elseif line:match "^%s+[^%s#]" then fault("\"%s\" says nothing", line) end
end
for _, each in ipairs(folk.all) do check(each) end

return folk
