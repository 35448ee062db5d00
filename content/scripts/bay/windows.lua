-- What covers the game stands in one list. While something does, she isn't led; what came last has the keys, and Escape leaves it.
--     windows.cover(mirror)             now; Escape calls mirror.leave(). With mirror.isWhole names, small map and bar go, too
--     windows.uncover(mirror)           mirror.isOpen says which holds
-- Keys and pad go back from all of it, and choose among what can be tapped below mirror.inside, a transform. With mirror.readKeys it has keys of its own.
-- Most of it are windows, which a player moves, resizes and raises as he likes. Each remembers its place.
--     local window = windows.new("shop", { width = 640, height = 720 }, function(inside) … end)      build is called once, when it first opens
--     window.open()   window.close()   window.toggle()   windows.shows "shop"
-- They open below what else is seen while one plays, side by side, and she is seen beside them.
local ui, words, sounds, keys, focus = require "bay.ui", require "bay.words", require "bay.sounds", require "bay.keys", require "bay.focus"
local eye = require "bay.eye"

local windows = { isOpen = false }
local isPhone <const> = LC_OnHookHelper.IsMobile()
local blocks <const> = MUIBlockMgr.Instance             -- what covers the world, which isn't drawn behind it
local snapsWithin <const> = 24                          -- units from an edge that draws a window
local margin <const> = 24                               -- units that stay free at the edges of the screen
local gap <const> = 16                                  -- units between two windows
local grip <const> = 160                                -- units that are left of a window that was pushed out at the side …
local gripBelow <const> = 64                            -- … and below
local narrowest <const> = 0.2                           -- part of the picture: she isn't shown in less
local all = {}
local byName = {}
local canvas
local covers = {}                                       -- in the order in which they came

-- ---- whatever covers the game ----

function windows.uncover(panel)
    panel.isOpen = false
    for number, cover in ipairs(covers) do
        if cover == panel then
            table.remove(covers, number)
            return
        end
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
    for _, cover in ipairs(covers) do if cover.isWhole then return true end end
    return false
end

-- ---- where windows are ----

local function screen()
    if not canvas then canvas = ui.canvas("Windows", 60, ui.phone) end
    return canvas
end

local function noteOpen()
    windows.isOpen = false
    for _, window in ipairs(all) do windows.isOpen = windows.isOpen or window.isOpen end
end

-- Left, bottom, right and top, in units.
local function edges(window)
    local room, frame, size = canvas.transform.size, window.frame, window.rect.size
    local x, y = frame.iPosX * room.x, frame.iPosY * room.y
    return x - size.x / 2, y - size.y / 2, x + size.x / 2, y + size.y / 2
end

-- Units at each side that windows leave free.
local function sideMargin() return margin + ui.notch(canvas) end

-- How far to the right no window is from a place on.
local function freeUntil(start)
    local stop = canvas.transform.size.x
    for _, window in ipairs(all) do
        if window.isOpen then
            local left, _, right = edges(window)
            if right > start + 1 then stop = math.min(stop, left) end
        end
    end
    return stop
end

-- The middle of the widest part that none of them covers, as a fraction of the screen; just the middle if she has no room there.
local function middleOfFree()
    local wide, from, to = canvas.transform.size.x, 0, freeUntil(0)
    for _, window in ipairs(all) do
        if window.isOpen then
            local _, _, start = edges(window)
            local stop = freeUntil(start)
            if stop - start > to - from then from, to = start, stop end
        end
    end
    return to - from > wide * narrowest and (from + to) / 2 / wide or 0.5
end

local function move(window, x, y)
    local room = canvas.transform.size
    window.frame:SetInitPos(x / room.x, y / room.y)
end

-- ---- a window that was let go ----

-- Edges of another window that draw one: to lie beside it, and in line with it. Lows are those for its left or lower side.
local function addEdges(lows, highs, low, high)
    lows[#lows + 1] = high + gap
    lows[#lows + 1] = low
    highs[#highs + 1] = low - gap
    highs[#highs + 1] = high
end

-- How far to go so that one of both sides meets an edge.
local function pull(low, high, lows, highs)
    for _, edge in ipairs(lows) do if math.abs(low - edge) < snapsWithin then return edge - low end end
    for _, edge in ipairs(highs) do if math.abs(high - edge) < snapsWithin then return edge - high end end
    return 0
end

-- Snaps to the edges of the screen and of other windows. Its title and its cross are never lost.
local function settle(window)
    local room, side = canvas.transform.size, sideMargin()
    local lefts, rights, bottoms, tops = { side }, { room.x - side }, { margin }, { room.y - margin }
    for _, other in ipairs(all) do
        if other ~= window and other.isOpen then
            local left, bottom, right, top = edges(other)
            addEdges(lefts, rights, left, right)
            addEdges(bottoms, tops, bottom, top)
        end
    end
    local left, bottom, right, top = edges(window)
    local x, y = (left + right) / 2 + pull(left, right, lefts, rights), (bottom + top) / 2 + pull(bottom, top, bottoms, tops)
    local halfWide, halfHigh = (right - left) / 2, (top - bottom) / 2
    x = math.max(grip - halfWide, math.min(room.x - halfWide, x))
    y = math.max(gripBelow - halfHigh, math.min(room.y - halfHigh, y))
    move(window, x, y)
end

local function describePlace(window)
    local frame = window.frame
    return ("%.4f %.4f %d %d"):format(frame.iPosX, frame.iPosY, frame.iWidth, frame.iHeight)
end

-- ---- where a window opens ----

-- Whether it lies on none of the others, with its middle at a place.
local function isFree(window, lying, x, y)
    local halfWide, halfHigh = window.rect.size.x / 2, window.rect.size.y / 2
    for _, other in ipairs(lying) do
        local left, bottom, right, top = edges(other)
        if x - halfWide < right and x + halfWide > left and y - halfHigh < top and y + halfHigh > bottom then return false end
    end
    return true
end

-- Puts it as near to its usual place as it can lie there beside the others. False when there is no room.
local function fit(window, lying)
    local room, side = canvas.transform.size, sideMargin()
    local halfWide, halfHigh = window.rect.size.x / 2, window.rect.size.y / 2
    local lowX, highX, lowY, highY = side + halfWide, room.x - side - halfWide, margin + halfHigh, room.y - margin - halfHigh
    local usualX, usualY = math.max(lowX, math.min(highX, window.middleX * room.x)), math.max(lowY, math.min(highY, window.middleY * room.y))
    local columns, lines = { usualX, lowX, highX }, { usualY, lowY, highY }     -- where its middle could be
    for _, other in ipairs(lying) do
        local left, bottom, right, top = edges(other)
        columns[#columns + 1], columns[#columns + 2] = left - gap - halfWide, right + gap + halfWide
        lines[#lines + 1], lines[#lines + 2] = bottom - gap - halfHigh, top + gap + halfHigh
    end
    local bestX, bestY, least = nil, nil, math.huge
    for _, x in ipairs(columns) do
        for _, y in ipairs(lines) do
            local away = (x - usualX) ^ 2 + (y - usualY) ^ 2
            local isInside = x > lowX - 1 and x < highX + 1 and y > lowY - 1 and y < highY + 1
            if away < least and isInside and isFree(window, lying, x, y) then bestX, bestY, least = x, y, away end
        end
    end
    if bestX then move(window, bestX, bestY) end
    return bestX ~= nil
end

-- All open windows but one or two, in the order in which they were opened.
local function lyingBeside(window, another)
    local lying = {}
    for _, cover in ipairs(covers) do
        if cover.frame and cover ~= window and cover ~= another then lying[#lying + 1] = cover end
    end
    return lying
end

-- One of the others moves over, if that is enough.
local function shift(window, lying)
    for _, other in ipairs(lying) do
        local formerX, formerY, rest = other.frame.iPosX, other.frame.iPosY, lyingBeside(window, other)
        if fit(window, rest) then
            rest[#rest + 1] = window
            if fit(other, rest) then
                other.place = describePlace(other)
                return true
            end
            other.frame:SetInitPos(formerX, formerY)
        end
    end
    return false
end

-- On a smaller screen than the last time it is smaller, too.
local function resize(window, width, height)
    local room = canvas.transform.size
    width, height = math.min(width, room.x - sideMargin() * 2), math.min(height, room.y - margin * 2)
    window.frame.m_kStretch.m_kMinSize = { math.min(window.leastWidth, width), math.min(window.leastHeight, height) }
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

-- ---- windows ----

local function make(window)
    local parts = Asset.load("ui/window", ObjectTemplate):instantiate(screen().transform):get(UIContainer)
    window.parts, window.group, window.frame = parts, parts.sceneObject:get(UIGroup), parts.m_Window
    window.rect, window.inside = parts:GetRectTransform(0), parts:GetRectTransform(1)
    parts.sceneObject.name, window.frame.kUIName = window.name, window.name
    HUD_Helper.HUDKeepFree(window.rect)                 -- nobody's name looks out from under it
    words.follow(parts:GetTmpText(0), window.name)
    parts:GetButton(0).clicked:add(window.close)
    if isPhone then                                     -- a finger that misses a button by a little doesn't push it away
        window.frame.m_kDragger:SetCanDrag(false)
        window.frame.m_kStretch.sceneObject.active = false
    end
    arrange(window)
    window.build(window.inside)
end

-- How it opens the first time:
--     width, height              in units
--     middleX, middleY           where its middle is, as fractions of the screen from the lower left; without them in that of the screen
--     leastWidth, leastHeight    how small it can be made, in units
function windows.new(name, opens, build)
    local window = {
        name = name, build = build, width = opens.width, height = opens.height,
        middleX = opens.middleX or 0.5, middleY = opens.middleY or 0.5,
        leastWidth = opens.leastWidth or 480, leastHeight = opens.leastHeight or 360,
        isOpen = false, isCovering = false,
    }

    function window.open()
        if window.isOpen then return window.frame:OnShow() end
        if window.parts then arrange(window) else make(window) end
        windows.cover(window)
        eye.goOn()                                      -- to her, if somebody was looked at
        window.parts.sceneObject.active = true
        window.frame:OnShow()
        noteOpen()
        if window.onOpen then window.onOpen() end
    end

    function window.close()
        if not window.isOpen then return end
        sounds.close()
        windows.uncover(window)
        window.hide(false)
        window.frame:OnHide()
        window.parts.sceneObject.active = false
        noteOpen()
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

-- ---- in each frame ----

local function readKeys()
    local top = windows.top()
    if not top or ui.isWriting() then return end
    if keys.went "Back" then top.leave() elseif top.readKeys then top.readKeys() elseif top.inside then focus.read(top.inside) end
end

-- The picture is larger or smaller than before: all of them have to find their places anew.
local roomBefore <const> = {}
local function followScreen()
    local room = canvas.transform.size
    if roomBefore.x == room.x and roomBefore.y == room.y then return end
    roomBefore.x, roomBefore.y = room.x, room.y
    for _, window in ipairs(lyingBeside()) do if window.isOpen then arrange(window) end end
end

local function followPlayer(window, isLetGo)
    if window.onResize and window.widthBefore ~= window.rect.size.x then
        window.widthBefore = window.rect.size.x
        window.onResize()
    end
    if isLetGo and not isPhone and describePlace(window) ~= window.place then
        settle(window)
        window.place = describePlace(window)
        Settings.setText("window." .. window.name, window.place)
    end
end

function windows.update()
    readKeys()
    if canvas then followScreen() end
    eye.centre(windows.isOpen and middleOfFree() or 0.5)
    local isLetGo = Input.wentUp(Key.mouseLeft)
    for _, window in ipairs(all) do
        if window.isOpen then
            window.hide(window.group.alpha == 1)
            followPlayer(window, isLetGo)
        end
    end
end

return windows
