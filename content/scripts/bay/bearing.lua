-- How many degrees it is round from one direction to another, the shorter way: from -180 to 180, to the right above 0.
--     local bearing = require "bay.bearing"
--     face = face + bearing(face, wanted) * part
return function(from, to) return (to - from + 540) % 360 - 180 end
