-- All that covers the game: menus, the mirror, windows. While something does, the player doesn't lead her; what came last has the keys.
--     windows.cover(mirror)             from now on the mirror covers the game. Escape calls mirror.leave()
--     windows.uncover(mirror)           and no longer
--     mirror.isOpen                     which of both holds
--     mirror.hidesSigns                 set it if the mirror also hides names, small map and bar
--     mirror.inside                     a transform: keys and pad choose among what can be tapped below it …
--     mirror.readKeys                   … or this function reads them, if it is set
-- Windows are covers that a player moves, resizes and raises as he likes. Each remembers its place.
--     local window = windows.new("shop", { width = 640, height = 720 }, function(inside) … end)      build is called once, when it first opens
--     window.open()   window.close()   window.toggle()   windows.shows "shop"
-- Windows open side by side, below what else is seen while one plays, and the camera shows her beside them.
local ui, words, sounds, keys, focus = require "bay.ui", require "bay.words", require "bay.sounds", require "bay.keys", require "bay.focus"
local eye = require "bay.eye"

local windows = { isOpen = false }                      -- whether any that a player moves is open: menus and the mirror don't count
local isPhone <const> = LC_OnHookHelper.IsMobile()
local blocks <const> = MUIBlockMgr.Instance             -- what covers the world, which isn't drawn behind it
local snapsWithin <const> = 24                          -- units: a window that is let go snaps to an edge that is nearer
local margin <const> = 24                               -- units that stay free at the edges of the screen
local gap <const> = 16                                  -- units between two windows
local grip <const> = 160                                -- units that are left of a window that was pushed out at the side …
local gripBelow <const> = 64                            -- … and below
local tolerance <const> = 1                             -- units by which places may differ that are meant to be the same
-- Parts of the screen's width:
local narrowest <const> = 0.2                           -- nothing is shown between windows that leave less
local besideHer <const> = 0.1                           -- so much stays free to each side of her
local all = {}                                          -- all windows, also those that aren't open
local byName = {}
local canvas                                            -- of all windows; nothing until the first one opens
local covers = {}                                       -- what covers the game now, in the order in which it came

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
    panel.isOpen = true
    covers[#covers + 1] = panel
    focus.forget()
end

-- What has the keys; nothing while the game isn't covered. Of several windows it is the one that was touched last.
function windows.top()
    local top = covers[#covers]
    local front = top and top.frame and UIWindowManager.Instance:GetTopWindow()         -- only windows have a frame
    return front and byName[front.kUIName] or top
end

-- Whether she is on her way to another place, and a dark page hides all but the menu. "launch.lua" puts coast.isAway here.
function windows.isAway() return false end

-- Whether a key may open a window now: beside other windows, or when nothing covers the game.
function windows.mayOpen()
    if windows.isAway() then return false end
    return windows.isOpen or not windows.top()
end

-- Whether names, small map and bar are hidden.
function windows.hidesSigns()
    for _, cover in ipairs(covers) do if cover.hidesSigns then return true end end
    return false
end

-- ---- where windows are ----

local function noteOpen()
    windows.isOpen = false
    for _, window in ipairs(all) do windows.isOpen = windows.isOpen or window.isOpen end
end

-- Where a window has its left, lower, right and upper edge, in units.
local function edges(window)
    local screen, frame, size = canvas.transform.size, window.frame, window.rect.size
    local x, y = frame.iPosX * screen.x, frame.iPosY * screen.y
    return x - size.x / 2, y - size.y / 2, x + size.x / 2, y + size.y / 2
end

-- Units at each side that windows leave free.
local function sideMargin() return margin + ui.notch(canvas) end

-- Where the free room to the right of a place ends, in units: at the next window, or at the edge of the screen. If a window covers the
-- place, the end lies to the left of it: there is no room.
local function freeUntil(start)
    local stop = canvas.transform.size.x
    for _, window in ipairs(all) do
        if window.isOpen then
            local left, _, right = edges(window)
            if right > start + tolerance then stop = math.min(stop, left) end
        end
    end
    return stop
end

-- Calls take(left, right) with each part of the screen that is free and not too narrow: where it begins and ends, as fractions of the screen's width.
local function eachFree(take)
    local screenWidth = canvas.transform.size.x
    local function try(left)
        local right = freeUntil(left)
        if right - left > screenWidth * narrowest then take(left / screenWidth, right / screenWidth) end
    end
    try(0)
    for _, window in ipairs(all) do
        if window.isOpen then
            local _, _, right = edges(window)
            try(right)
        end
    end
end

-- Where she is to be seen, as a fraction of the screen's width: as near to its middle as windows leave room for her, so that the view hardly turns.
-- Nothing if they leave none.
local function placeForHer()
    local best
    eachFree(function(left, right)
        local place = math.max(left + besideHer, math.min(right - besideHer, 0.5))
        if not best or math.abs(place - 0.5) < math.abs(best - 0.5) then best = place end
    end)
    return best
end

-- The middle of the widest part of the screen that no window covers, as a fraction of its width.
function windows.freeMiddle()
    local middle, widest = 0.5, 0
    if windows.isOpen then eachFree(function(left, right) if right - left > widest then middle, widest = (left + right) / 2, right - left end end) end
    return middle
end

-- Puts the middle of a window at a place, in units.
local function move(window, x, y)
    local screen = canvas.transform.size
    window.frame:SetInitPos(x / screen.x, y / screen.y)
end

-- ---- a window that was let go ----

-- A window snaps to the others: it lies beside them, or in line with them. "Lows" are places for its left or lower side, "highs" for its right or upper
-- one. Each of the others, which reaches from "low" to "high", adds two to both.
local function addEdges(lows, highs, low, high)
    lows[#lows + 1] = high + gap
    lows[#lows + 1] = low
    highs[#highs + 1] = low - gap
    highs[#highs + 1] = high
end

-- How far a window that reaches from "low" to "high" has to move until one of these sides is at one of its places; 0 if none is near.
local function pull(low, high, lows, highs)
    for _, edge in ipairs(lows) do if math.abs(low - edge) < snapsWithin then return edge - low end end
    for _, edge in ipairs(highs) do if math.abs(high - edge) < snapsWithin then return edge - high end end
    return 0
end

-- Snaps a window to the edges of the screen and of other windows. Its title and its cross stay on the screen.
local function settle(window)
    local screen, side = canvas.transform.size, sideMargin()
    local lefts, rights, bottoms, tops = { side }, { screen.x - side }, { margin }, { screen.y - margin }
    for _, other in ipairs(all) do
        if other ~= window and other.isOpen then
            local left, bottom, right, top = edges(other)
            addEdges(lefts, rights, left, right)
            addEdges(bottoms, tops, bottom, top)
        end
    end
    local left, bottom, right, top = edges(window)
    local x = (left + right) / 2 + pull(left, right, lefts, rights)
    local y = (bottom + top) / 2 + pull(bottom, top, bottoms, tops)
    local halfWide, halfHigh = (right - left) / 2, (top - bottom) / 2
    x = math.max(grip - halfWide, math.min(screen.x - halfWide, x))
    y = math.max(gripBelow - halfHigh, math.min(screen.y - halfHigh, y))
    move(window, x, y)
end

-- Place and size of a window as the settings keep them: its middle as fractions of the screen, then width and height in units.
local function describePlace(window)
    local frame = window.frame
    return ("%.4f %.4f %d %d"):format(frame.iPosX, frame.iPosY, frame.iWidth, frame.iHeight)
end

-- ---- where a window opens ----

-- Whether a window with its middle at x, y would lie on none of the others, which are "lying" there.
local function isFree(window, lying, x, y)
    local halfWide, halfHigh = window.rect.size.x / 2, window.rect.size.y / 2
    for _, other in ipairs(lying) do
        local left, bottom, right, top = edges(other)
        if x - halfWide < right and x + halfWide > left and y - halfHigh < top and y + halfHigh > bottom then return false end
    end
    return true
end

-- Puts a window where it lies on none of the others, as near to its usual place as it can. False when there is no room.
local function fit(window, lying)
    local screen, side = canvas.transform.size, sideMargin()
    local halfWide, halfHigh = window.rect.size.x / 2, window.rect.size.y / 2
    -- Its middle can be between these:
    local lowX, highX = side + halfWide, screen.x - side - halfWide
    local lowY, highY = margin + halfHigh, screen.y - margin - halfHigh
    local function isInside(x, y) return x > lowX - tolerance and x < highX + tolerance and y > lowY - tolerance and y < highY + tolerance end

    -- Its middle is tried at each of these columns on each of these lines: at its usual place, at the edges of the screen, and beside the others.
    local usualX = math.max(lowX, math.min(highX, window.middleX * screen.x))
    local usualY = math.max(lowY, math.min(highY, window.middleY * screen.y))
    local columns, lines = { usualX, lowX, highX }, { usualY, lowY, highY }
    for _, other in ipairs(lying) do
        local left, bottom, right, top = edges(other)
        columns[#columns + 1], columns[#columns + 2] = left - gap - halfWide, right + gap + halfWide
        lines[#lines + 1], lines[#lines + 2] = bottom - gap - halfHigh, top + gap + halfHigh
    end
    local bestX, bestY
    local least = math.huge                             -- from the usual place to the best one, squared
    for _, x in ipairs(columns) do
        for _, y in ipairs(lines) do
            local away = (x - usualX) ^ 2 + (y - usualY) ^ 2
            if away < least and isInside(x, y) and isFree(window, lying, x, y) then bestX, bestY, least = x, y, away end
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

-- Moves one of the others aside to make room for a window. False when that isn't enough.
local function makeRoom(window, lying)
    for _, other in ipairs(lying) do
        local rest = lyingBeside(window, other)
        if fit(window, rest) then                       -- it would fit without the other one, which has to find another place then
            rest[#rest + 1] = window
            if fit(other, rest) then
                other.place = describePlace(other)
                return true
            end
        end
    end
    return false
end

-- Gives a window its size in units, or less where the screen has no room for that.
local function resize(window, width, height)
    local screen = canvas.transform.size
    width, height = math.min(width, screen.x - sideMargin() * 2), math.min(height, screen.y - margin * 2)
    window.frame.m_kStretch.m_kMinSize = { math.min(window.leastWidth, width), math.min(window.leastHeight, height) }
    window.frame:SetInitSize(width, height)
end

-- Puts a window where the player has last put it; else where it lies on no other. If there is no such place another one moves aside,
-- or those that were opened first are closed.
local function arrange(window)
    local x, y, width, height = Settings.getText("window." .. window.name):match "^(%S+) (%S+) (%d+) (%d+)$"
    if x and not isPhone then
        resize(window, tonumber(width), tonumber(height))
        window.frame:SetInitPos(tonumber(x), tonumber(y))
        settle(window)
    else
        resize(window, window.width, window.height)
        local lying = lyingBeside(window)
        while not fit(window, lying) and not makeRoom(window, lying) do
            lying[1].close()
            table.remove(lying, 1)
        end
    end
    window.place = describePlace(window)
end

-- ---- windows ----

local function make(window)
    if not canvas then canvas = ui.canvas("Windows", 60, ui.phone) end
    local parts = Asset.load("ui/window", ObjectTemplate):instantiate(canvas.transform):get(UIContainer)
    window.parts = parts
    window.group = parts.sceneObject:get(UIGroup)       -- lets the window fade in
    window.frame = parts.m_Window                       -- knows place and size, and follows the player's mouse
    window.rect, window.inside = parts:GetRectTransform(0), parts:GetRectTransform(1)
    parts.sceneObject.name, window.frame.kUIName = window.name, window.name
    HUD_Helper.HUDKeepFree(window.rect)                 -- nobody's name looks out from under it
    words.follow(parts:GetTmpText(0), window.name)      -- the title
    parts:GetButton(0).clicked:add(window.close)        -- the cross
    if isPhone then                                     -- a finger that misses a button by a little doesn't push the window away
        window.frame.m_kDragger:SetCanDrag(false)
        window.frame.m_kStretch.sceneObject.active = false
    end
    arrange(window)
    window.build(window.inside)
end

-- How a window opens the first time:
--     width, height              in units
--     middleX, middleY           where its middle is, as fractions of the screen from the lower left; 0.5 without them
--     leastWidth, leastHeight    how small it can be made, in units
-- Whoever makes a window may set window.onOpen, window.onResize (its width has changed) and window.readKeys.
function windows.new(name, opens, build)
    local window = {
        name = name, build = build, width = opens.width, height = opens.height,
        middleX = opens.middleX or 0.5, middleY = opens.middleY or 0.5,
        leastWidth = opens.leastWidth or 480, leastHeight = opens.leastHeight or 360,
        isOpen = false,
    }
    local isWorldHidden = false

    function window.open()
        if window.isOpen then return window.frame:OnShow() end          -- it comes to the front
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
        window.hideWorld(false)
        window.frame:OnHide()
        window.parts.sceneObject.active = false
        noteOpen()
    end

    window.leave = window.close

    -- The world isn't drawn behind a window that has faded in.
    function window.hideWorld(isHidden)
        if isHidden == isWorldHidden then return end
        isWorldHidden = isHidden
        if isHidden then blocks:AddUINames(window.parts.transform) else blocks:RemoveUINames(window.parts.transform) end
    end

    function window.toggle() if window.isOpen then window.close() else window.open() end end

    function window.isTop() return window.isOpen and UIWindowManager.Instance:GetTopWindow() == window.frame end

    all[#all + 1], byName[name] = window, window
    return window
end

-- Leaves what has the keys, as Escape does. False when nothing covers the game.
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
    if keys.went "Back" then top.leave()
    elseif top.readKeys then top.readKeys()
    elseif top.inside then focus.read(top.inside) end
end

-- When the screen is larger or smaller than before, all open windows find their places anew.
local screenBefore <const> = {}
local function followScreen()
    local screen = canvas.transform.size
    if screenBefore.x == screen.x and screenBefore.y == screen.y then return end
    screenBefore.x, screenBefore.y = screen.x, screen.y
    for _, window in ipairs(lyingBeside()) do if window.isOpen then arrange(window) end end     -- one may have closed another
end

-- What the player has done to a window: its size counts at once, its place when the mouse button is let go.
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
    eye.showAt(not windows.isOpen and 0.5 or placeForHer() or eye.seenAt)           -- where nothing shows her, the view stays as it is
    local isLetGo = Input.wentUp(Key.mouseLeft)
    for _, window in ipairs(all) do
        if window.isOpen then
            window.hideWorld(window.group.alpha == 1)
            followPlayer(window, isLetGo)
        end
    end
end

return windows
