-- Places, turns and sizes. They are plain tables, so a script reads and changes them without asking the host.
-- Wherever the host takes one, a list does as well: object.transform.position = {0, 2, -5}
local sqrt, min, max = math.sqrt, math.min, math.max
local setmetatable <const> = debug.setmetatable        -- that of scripts looks for a finaliser first, which none of these has

local function class(name, fields, methods)
    local meta = { __name = name, __index = methods }
    setmetatable(methods, { __name = name, __call = methods.new, __tostring = function() return name end })
    methods.new = nil
    meta.__tostring = function(v)
        local texts = {}
        for i, field in ipairs(fields) do texts[i] = ("%.4g"):format(v[field]) end
        return "(" .. table.concat(texts, ", ") .. ")"
    end
    _G[name] = methods
    return meta
end

local V2, V3, V4, Q

-- ---- Vector2

---@class Vector2
---@field x number
---@field y number
---@overload fun(x?: number, y?: number): Vector2
---@operator add(Vector2): Vector2
---@operator sub(Vector2): Vector2
---@operator mul(Vector2|number): Vector2
---@operator div(number): Vector2
---@operator unm: Vector2
Vector2 = { new = function(_, x, y) return setmetatable({ x = x or 0, y = y or 0 }, V2) end }
V2 = class("Vector2", { "x", "y" }, Vector2)
V2.__add = function(a, b) return setmetatable({ x = a.x + b.x, y = a.y + b.y }, V2) end
V2.__sub = function(a, b) return setmetatable({ x = a.x - b.x, y = a.y - b.y }, V2) end
V2.__unm = function(a) return setmetatable({ x = -a.x, y = -a.y }, V2) end
V2.__eq = function(a, b) return a.x == b.x and a.y == b.y end
V2.__mul = function(a, b)
    if type(a) == "number" then a, b = b, a end
    if type(b) == "number" then return setmetatable({ x = a.x * b, y = a.y * b }, V2) end
    return setmetatable({ x = a.x * b.x, y = a.y * b.y }, V2)
end
V2.__div = function(a, n) return setmetatable({ x = a.x / n, y = a.y / n }, V2) end
function Vector2.dot(a, b) return a.x * b.x + a.y * b.y end
function Vector2.length(a) return sqrt(a.x * a.x + a.y * a.y) end
function Vector2.distance(a, b) return (a - b):length() end
function Vector2.normalized(a) local n = a:length() return n > 1e-5 and a / n or Vector2() end
function Vector2.lerp(a, b, t) return a + (b - a) * max(0, min(1, t)) end

-- ---- Vector3

---@class Vector3
---@field x number
---@field y number
---@field z number
---@overload fun(x?: number, y?: number, z?: number): Vector3
---@operator add(Vector3): Vector3
---@operator sub(Vector3): Vector3
---@operator mul(Vector3|number): Vector3
---@operator div(number): Vector3
---@operator unm: Vector3
Vector3 = { new = function(_, x, y, z) return setmetatable({ x = x or 0, y = y or 0, z = z or 0 }, V3) end }
V3 = class("Vector3", { "x", "y", "z" }, Vector3)
V3.__add = function(a, b) return setmetatable({ x = a.x + b.x, y = a.y + b.y, z = a.z + b.z }, V3) end
V3.__sub = function(a, b) return setmetatable({ x = a.x - b.x, y = a.y - b.y, z = a.z - b.z }, V3) end
V3.__unm = function(a) return setmetatable({ x = -a.x, y = -a.y, z = -a.z }, V3) end
V3.__eq = function(a, b) return a.x == b.x and a.y == b.y and a.z == b.z end
V3.__mul = function(a, b)
    if type(a) == "number" then a, b = b, a end
    if type(b) == "number" then return setmetatable({ x = a.x * b, y = a.y * b, z = a.z * b }, V3) end
    return setmetatable({ x = a.x * b.x, y = a.y * b.y, z = a.z * b.z }, V3)
end
V3.__div = function(a, n) return setmetatable({ x = a.x / n, y = a.y / n, z = a.z / n }, V3) end
function Vector3.dot(a, b) return a.x * b.x + a.y * b.y + a.z * b.z end
function Vector3.cross(a, b)
    return setmetatable({ x = a.y * b.z - a.z * b.y, y = a.z * b.x - a.x * b.z, z = a.x * b.y - a.y * b.x }, V3)
end
function Vector3.length(a) return sqrt(a.x * a.x + a.y * a.y + a.z * a.z) end
function Vector3.distance(a, b) return (a - b):length() end
function Vector3.normalized(a) local n = a:length() return n > 1e-5 and a / n or Vector3() end
function Vector3.lerp(a, b, t) return a + (b - a) * max(0, min(1, t)) end

-- ---- Vector4

---@class Vector4
---@field x number
---@field y number
---@field z number
---@field w number
---@overload fun(x?: number, y?: number, z?: number, w?: number): Vector4
---@operator add(Vector4): Vector4
---@operator sub(Vector4): Vector4
---@operator mul(Vector4|number): Vector4
Vector4 = { new = function(_, x, y, z, w) return setmetatable({ x = x or 0, y = y or 0, z = z or 0, w = w or 0 }, V4) end }
V4 = class("Vector4", { "x", "y", "z", "w" }, Vector4)
V4.__add = function(a, b) return Vector4(a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w) end
V4.__sub = function(a, b) return Vector4(a.x - b.x, a.y - b.y, a.z - b.z, a.w - b.w) end
V4.__eq = function(a, b) return a.x == b.x and a.y == b.y and a.z == b.z and a.w == b.w end
V4.__mul = function(a, b)
    if type(a) == "number" then a, b = b, a end
    return Vector4(a.x * b, a.y * b, a.z * b, a.w * b)
end

-- ---- Quaternion: a turn; of a * b, b turns first

---@class Quaternion
---@field x number
---@field y number
---@field z number
---@field w number
---@overload fun(x?: number, y?: number, z?: number, w?: number): Quaternion
---@operator mul(Quaternion): Quaternion
---@operator mul(Vector3): Vector3
Quaternion = { new = function(_, x, y, z, w) return setmetatable({ x = x or 0, y = y or 0, z = z or 0, w = w or 1 }, Q) end }
Q = class("Quaternion", { "x", "y", "z", "w" }, Quaternion)
Q.__eq = V4.__eq
Q.__mul = function(a, b)
    if b.w == nil then return Quaternion.turn(a, b) end
    return Quaternion(
        a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y,
        a.w * b.y + a.y * b.w + a.z * b.x - a.x * b.z,
        a.w * b.z + a.z * b.w + a.x * b.y - a.y * b.x,
        a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z)
end
function Quaternion.inverse(a) return Quaternion(-a.x, -a.y, -a.z, a.w) end
function Quaternion.turn(a, v)
    local u = Vector3(a.x, a.y, a.z)
    local t = u:cross(v) * 2
    return v + t * a.w + u:cross(t)
end
function Quaternion.euler(x, y, z) return Calc.euler(x, y, z) end
function Quaternion.about(axis, angle) return Calc.about(axis, angle) end
function Quaternion.look(forward, up) return Calc.look(forward, up or { 0, 1, 0 }) end
function Quaternion.toEuler(a) return Calc.toEuler(a) end

return V2, V3, V4, Q, "x", "y", "z", "w", Vector2(), Vector3(), Vector4(), Quaternion()
