-- What covers the game stands in one list. While something does, she isn't led; what came last has the keys, and Escape leaves it.
--     windows.cover(mirror)             now; Escape calls mirror.leave(). With mirror.isWhole names, small map and bar go, too
--     windows.uncover(mirror)           mirror.isOpen says which holds
-- Keys and pad go back from all of it, and choose among what can be tapped below mirror.inside, a transform. With mirror.readKeys it has keys of its own.
-- Most of it are windows, which a player moves, resizes and raises as he likes. Each remembers its place.
--     local window = windows.new("shop", 640, 720, function(inside) … end)      build is called once, when it first opens
--     window.open()   window.close()   window.toggle()   windows.shows "shop"
-- They open below what else is seen while one plays, side by side, and she is seen beside them.
local ui, words, sounds, keys, focus = require "bay.ui", require "bay.words", require "bay.sounds", require "bay.keys", require "bay.focus"
local eye = require "bay.eye"

local windows = { isOpen = false }
local near <const>, margin <const>, gap <const> = 24, 24, 16           -- units from an edge that draws a window, that stay free there, and between two
local grip <const> = 160                                -- of a window that was pushed out so much is left
local narrow <const> = 0.2                              -- of the picture: she isn't shown in less
local isPhone <const> = LC_OnHookHelper.IsMobile()
local blocks <const> = MUIBlockMgr.Instance
local all, byName, canvas = {}, {}, nil
local covers = {}                                       -- in the order in which they came

-- ---- whatever covers the game ----

function windows.uncover(panel)
    panel.isOpen = false
    for number, one in ipairs(covers) do
        if one == panel then return table.remove(covers, number) end
    end
end

function windows.cover(panel)
    windows.uncover(panel)
    panel.isOpen, covers[#covers + 1] = true, panel
    focus.forget()
end

-- What has the keys; nothing while she is led. Of several windows it is the one that was touched last.
function windows.top()
    local top = covers[#covers]
    local front = top and top.frame and UIWindowManager.Instance:GetTopWindow()
    return front and byName[front.kUIName] or top
end

function windows.isAway() return false end              -- whether she is on her way to another place, and a dark page hides all but the menu

-- Whether a key may open a window now.
function windows.mayOpen() return not windows.isAway() and (windows.isOpen or not windows.top()) end

function windows.isWhole()
    for _, one in ipairs(covers) do if one.isWhole then return true end end
    return false
end

-- ---- windows ----

local function screen()
    if not canvas then canvas = ui.canvas("Windows", 60, ui.phone) end
    return canvas
end

local function count()
    windows.isOpen = false
    for _, window in ipairs(all) do windows.isOpen = windows.isOpen or window.isOpen end
end

-- Left, bottom, right and top, in units.
local function edges(window)
    local room, frame = canvas.transform.size, window.frame
    local x, y, width, height = frame.iPosX * room.x, frame.iPosY * room.y, window.rect.size.x, window.rect.size.y
    return x - width / 2, y - height / 2, x + width / 2, y + height / 2
end

-- The middle of the widest part that none of them covers, as a fraction of the screen; just the middle if she has no room there.
local function free()
    local wide, from, to = canvas.transform.size.x, 0, 0
    for number = 0, #all do
        local start, stop = 0, wide
        if number > 0 then start = all[number].isOpen and select(3, edges(all[number])) or wide end
        for _, other in ipairs(all) do
            if other.isOpen then
                local left, _, right = edges(other)
                if right > start + 1 then stop = math.min(stop, left) end
            end
        end
        if stop - start > to - from then from, to = start, stop end
    end
    return to - from > wide * narrow and (from + to) / 2 / wide or 0.5
end

-- How far to go so that one of both sides meets an edge.
local function pull(low, high, lows, highs)
    for _, edge in ipairs(lows) do if math.abs(low - edge) < near then return edge - low end end
    for _, edge in ipairs(highs) do if math.abs(high - edge) < near then return edge - high end end
    return 0
end

local function move(window, x, y)
    local room = canvas.transform.size
    window.frame:SetInitPos(x / room.x, y / room.y)
end

-- Snaps to the edges of the screen and of other windows. Its title and its cross are never lost.
local function settle(window)
    local room, side = canvas.transform.size, margin + ui.notch(canvas)
    local left, bottom, right, top = edges(window)
    local lefts, rights, bottoms, tops = { side }, { room.x - side }, { margin }, { room.y - margin }
    for _, other in ipairs(all) do
        if other ~= window and other.isOpen then
            local l, b, r, t = edges(other)
            lefts[#lefts + 1], lefts[#lefts + 2], rights[#rights + 1], rights[#rights + 2] = r + gap, l, l - gap, r
            bottoms[#bottoms + 1], bottoms[#bottoms + 2], tops[#tops + 1], tops[#tops + 2] = t + gap, b, b - gap, t
        end
    end
    local x, y = (left + right) / 2 + pull(left, right, lefts, rights), (bottom + top) / 2 + pull(bottom, top, bottoms, tops)
    local wide, half = (right - left) / 2, (top - bottom) / 2
    move(window, math.max(grip - wide, math.min(room.x - wide, x)), math.max(64 - half, math.min(room.y - half, y)))
end

local function describePlace(window) return ("%.4f %.4f %d %d"):format(window.frame.iPosX, window.frame.iPosY, window.frame.iWidth, window.frame.iHeight) end

-- ---- where a window opens ----

local function isFree(window, lying, x, y)
    local wide, half = window.rect.size.x / 2, window.rect.size.y / 2
    for _, other in ipairs(lying) do
        local l, b, r, t = edges(other)
        if x - wide < r and x + wide > l and y - half < t and y + half > b then return false end
    end
    return true
end

-- Puts it as near to its usual place as it can lie there beside the others. False when there is no room.
local function fit(window, lying)
    local room, side = canvas.transform.size, margin + ui.notch(canvas)
    local wide, half = window.rect.size.x / 2, window.rect.size.y / 2
    local lowX, highX, lowY, highY = side + wide, room.x - side - wide, margin + half, room.y - margin - half
    local usualX, usualY = math.max(lowX, math.min(highX, window.x * room.x)), math.max(lowY, math.min(highY, window.y * room.y))
    local columns, lines = { usualX, lowX, highX }, { usualY, lowY, highY }
    for _, other in ipairs(lying) do
        local l, b, r, t = edges(other)
        columns[#columns + 1], columns[#columns + 2] = l - gap - wide, r + gap + wide
        lines[#lines + 1], lines[#lines + 2] = b - gap - half, t + gap + half
    end
    local bestX, bestY, least = nil, nil, math.huge
    for _, x in ipairs(columns) do
        for _, y in ipairs(lines) do
            local away, isInside = (x - usualX) ^ 2 + (y - usualY) ^ 2, x > lowX - 1 and x < highX + 1 and y > lowY - 1 and y < highY + 1
            if away < least and isInside and isFree(window, lying, x, y) then bestX, bestY, least = x, y, away end
        end
    end
    if bestX then move(window, bestX, bestY) end
    return bestX ~= nil
end

-- In the order in which they were opened.
local function lyingBeside(window, another)
    local lying = {}
    for _, one in ipairs(covers) do if one.frame and one ~= window and one ~= another then lying[#lying + 1] = one end end
    return lying
end

-- One of the others moves over, if that is enough.
local function shift(window, lying)
    for _, one in ipairs(lying) do
        local x, y, rest = one.frame.iPosX, one.frame.iPosY, lyingBeside(window, one)
        if fit(window, rest) then
            rest[#rest + 1] = window
            if fit(one, rest) then one.place = describePlace(one); return true end
            one.frame:SetInitPos(x, y)
        end
    end
    return false
end

-- On a smaller screen than the last time it is smaller, too.
local function resize(window, width, height)
    local room, side = canvas.transform.size, margin + ui.notch(canvas)
    width, height = math.min(width, room.x - side * 2), math.min(height, room.y - margin * 2)
    window.frame.m_kStretch.m_kMinSize = { math.min(window.least[1], width), math.min(window.least[2], height) }
    window.frame:SetInitSize(width, height)
end

-- Where the player has put it; else where it lies on no other one. If there is no such place another one moves over, or the one that was opened first goes.
local function arrange(window)
    local x, y, width, height = Settings.getText("window." .. window.name):match "^(%S+) (%S+) (%d+) (%d+)$"
    if x and not isPhone then
        resize(window, tonumber(width), tonumber(height))
        window.frame:SetInitPos(tonumber(x), tonumber(y))
        settle(window)
    else
        resize(window, window.width, window.height)
        local lying = lyingBeside(window)
        while not fit(window, lying) and not shift(window, lying) do
            lying[1].close()
            table.remove(lying, 1)
        end
    end
    window.place = describePlace(window)
end

local function make(window)
    window.parts = Asset.load("ui/window", ObjectTemplate):instantiate(screen().transform):get(UIContainer)
    window.parts.sceneObject.name, window.group = window.name, window.parts.sceneObject:get(UIGroup)
    window.frame, window.rect, window.inside = window.parts.m_Window, window.parts:GetRectTransform(0), window.parts:GetRectTransform(1)
    window.frame.kUIName = window.name
    HUD_Helper.HUDKeepFree(window.rect)                 -- nobody's name looks out from under it
    words.follow(window.parts:GetTmpText(0), window.name)
    window.parts:GetButton(0).clicked:add(window.close)
    if isPhone then                                     -- a finger that misses a button by a little doesn't push it away
        window.frame.m_kDragger:SetCanDrag(false)
        window.frame.m_kStretch.sceneObject.active = false
    end
    arrange(window)
    window.build(window.inside)
end

-- X and y say where it opens the first time, as fractions of the screen.
function windows.new(name, width, height, build, x, y, least)
    local window = {
        name = name, width = width, height = height, build = build, x = x or 0.5, y = y or 0.5, least = least or { 480, 360 },
        isOpen = false, isCovering = false,
    }

    function window.open()
        if window.isOpen then return window.frame:OnShow() end
        if window.parts then arrange(window) else make(window) end
        windows.cover(window)
        eye.goOn()                                      -- to her, if somebody was looked at
        window.parts.sceneObject.active = true
        window.frame:OnShow()
        count()
        if window.onOpen then window.onOpen() end
    end

    function window.close()
        if not window.isOpen then return end
        sounds.close()
        windows.uncover(window)
        window.hide(false)
        window.frame:OnHide()
        window.parts.sceneObject.active = false
        count()
    end

    window.leave = window.close

    -- Once it is there, the world behind it isn't drawn.
    function window.hide(isWhole)
        if isWhole == window.isCovering then return end
        window.isCovering = isWhole
        if isWhole then blocks:AddUINames(window.parts.transform) else blocks:RemoveUINames(window.parts.transform) end
    end

    function window.toggle() if window.isOpen then window.close() else window.open() end end

    function window.isTop() return window.isOpen and UIWindowManager.Instance:GetTopWindow() == window.frame end

    all[#all + 1], byName[name] = window, window
    return window
end

-- As Escape does it. False when there is nothing to leave.
function windows.leave()
    local top = windows.top()
    if top then top.leave() end
    return top ~= nil
end

function windows.shows(name) return byName[name].isOpen end

function windows.close() for _, window in ipairs(all) do window.close() end end

local function readKeys()
    local top = windows.top()
    if not top or ui.isWriting() then return end
    if keys.went "Back" then top.leave() elseif top.readKeys then top.readKeys() elseif top.inside then focus.read(top.inside) end
end

-- The picture is larger or smaller than before: all of them have to find their places anew.
local seen <const> = {}
local function followScreen()
    local room = canvas.transform.size
    if seen.x == room.x and seen.y == room.y then return end
    seen.x, seen.y = room.x, room.y
    for _, window in ipairs(lyingBeside()) do if window.isOpen then arrange(window) end end
end

function windows.update()
    readKeys()
    if canvas then followScreen() end
    eye.centre(windows.isOpen and free() or 0.5)
    local isLetGo = Input.wentUp(Key.mouseLeft)
    for _, window in ipairs(all) do
        if window.isOpen then
            window.hide(window.group.alpha == 1)
            if window.onResize and (window.wide ~= window.rect.size.x) then
                window.wide = window.rect.size.x
                window.onResize()
            end
            if isLetGo and not isPhone and describePlace(window) ~= window.place then
                settle(window)
                window.place = describePlace(window)
                Settings.setText("window." .. window.name, window.place)
            end
        end
    end
end

return windows
