-- What covers the game stands in one list. While something does, she isn't led; what came last has the keys, and Escape leaves it.
--     windows.cover(mirror)             now; Escape calls mirror.leave(). With mirror.isWhole names, small map and bar go, too
--     windows.uncover(mirror)           mirror.isOpen says which holds
-- Most of it are windows, which a player moves, resizes and raises as he likes. Each remembers its place.
--     local window = windows.new("shop", 640, 720, function(inside) … end)      build is called once, when it first opens
--     window.open()   window.close()   window.toggle()
local ui, words, sounds = require "bay.ui", require "bay.words", require "bay.sounds"

local windows = { isOpen = false }
local near <const>, margin <const> = 24, 16             -- units from an edge that draws a window, and that stay free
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
end

-- What has the keys; nothing while she is led. Of several windows it is the one that was touched last.
function windows.top()
    local top = covers[#covers]
    local front = top and top.frame and UIWindowManager.Instance:GetTopWindow()
    return front and byName[front.kUIName] or top
end

function windows.isWhole()
    for _, one in ipairs(covers) do if one.isWhole then return true end end
    return false
end

-- ---- windows ----

local function screen()
    if not canvas then canvas = ui.canvas("Windows", 60, LC_OnHookHelper.IsMobile() and 620) end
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

-- How far to go so that one of both sides meets an edge.
local function pull(low, high, lows, highs)
    for _, edge in ipairs(lows) do if math.abs(low - edge) < near then return edge - low end end
    for _, edge in ipairs(highs) do if math.abs(high - edge) < near then return edge - high end end
    return 0
end

-- Snaps to the edges of the screen and of other windows, and never loses its title.
local function settle(window)
    local room, side = canvas.transform.size, margin + ui.notch(canvas)
    local left, bottom, right, top = edges(window)
    local lefts, rights, bottoms, tops = { side }, { room.x - side }, { margin }, { room.y - margin }
    for _, other in ipairs(all) do
        if other ~= window and other.isOpen then
            local l, b, r, t = edges(other)
            lefts[#lefts + 1], lefts[#lefts + 2], rights[#rights + 1], rights[#rights + 2] = r + 8, l, l - 8, r
            bottoms[#bottoms + 1], bottoms[#bottoms + 2], tops[#tops + 1], tops[#tops + 2] = t + 8, b, b - 8, t
        end
    end
    local x, y = (left + right) / 2 + pull(left, right, lefts, rights), (bottom + top) / 2 + pull(bottom, top, bottoms, tops)
    local half = (top - bottom) / 2
    x, y = math.max(0, math.min(room.x, x)), math.max(64 - half, math.min(room.y - half, y))
    window.frame:SetInitPos(x / room.x, y / room.y)
end

local function place(window) return ("%.4f %.4f %d %d"):format(window.frame.iPosX, window.frame.iPosY, window.frame.iWidth, window.frame.iHeight) end

-- On a smaller screen than the last time it is smaller, too. The first time all of it is seen.
local function recall(window)
    local room, side = canvas.transform.size, margin + ui.notch(canvas)
    local x, y, width, height = Settings.getText("window." .. window.name):match "^(%S+) (%S+) (%d+) (%d+)$"
    width, height = math.min(tonumber(width) or window.width, room.x - side * 2), math.min(tonumber(height) or window.height, room.y - margin * 2)
    window.frame.m_kStretch.m_kMinSize = { math.min(window.least[1], width), math.min(window.least[2], height) }
    window.frame:SetInitSize(width, height)
    local first = math.max(side + width / 2, math.min(room.x - side - width / 2, window.x * room.x)) / room.x
    window.frame:SetInitPos(tonumber(x) or first, tonumber(y) or window.y)
    settle(window)
    window.place = place(window)
end

local function make(window)
    window.parts = Asset.load("ui/window", ObjectTemplate):instantiate(screen().transform):get(UIContainer)
    window.parts.sceneObject.name, window.group = window.name, window.parts.sceneObject:get(UIGroup)
    window.frame, window.rect, window.inside = window.parts.m_Window, window.parts:GetRectTransform(0), window.parts:GetRectTransform(1)
    window.frame.kUIName = window.name
    words.follow(window.parts:GetTmpText(0), window.name)
    window.parts:GetButton(0).clicked:add(function() sounds.click(); window.close() end)
    recall(window)
    window.build(window.inside)
end

-- X and y say where it opens the first time, as fractions of the screen.
function windows.new(name, width, height, build, x, y, least)
    local window = { name = name, width = width, height = height, build = build, x = x or 0.5, y = y or 0.5, least = least or { 480, 360 }, isOpen = false, isCovering = false }

    function window.open()
        if window.isOpen then return window.frame:OnShow() end
        if not window.parts then make(window) end
        windows.cover(window)
        window.parts.sceneObject.active = true
        window.frame:OnShow()
        count()
        if window.onOpen then window.onOpen() end
    end

    function window.close()
        if not window.isOpen then return end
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

function windows.close() for _, window in ipairs(all) do window.close() end end

function windows.update(delta)
    local isLetGo = Input.wentUp(Key.mouseLeft)
    for _, window in ipairs(all) do
        if window.isOpen then
            window.hide(window.group.alpha == 1)
            if window.onResize and (window.wide ~= window.rect.size.x) then
                window.wide = window.rect.size.x
                window.onResize()
            end
            if isLetGo and place(window) ~= window.place then
                settle(window)
                window.place = place(window)
                Settings.setText("window." .. window.name, window.place)
            end
        end
    end
end

return windows
