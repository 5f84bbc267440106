/** Where the pieces fly, in pixels from their origin. */
const flights = [
  [-36, -24],
  [-27, -41],
  [-18, -31],
  [-11, -49],
  [1, -40],
  [7, -52],
  [14, -38],
  [21, -43],
  [28, -29],
  [34, -36],
  [39, -21],
  [44, -13],
] as const
const colours = ["#f25f5c", "#ffe066", "#247ba0", "#70c1b3", "#9b5de5"]

const place = () => document.querySelector("#confetti")!

export const clearConfetti = () => place().replaceChildren()

export function playConfetti(isCalm: boolean) {
  // Pieces still in flight go first, so a replay never adds to them.
  clearConfetti()
  const factor = isCalm ? 0.48 : 1
  flights.forEach(([flightX, flightY], index) => {
    // Calm mode skips the odd indexes, which leaves six of the twelve pieces.
    if (isCalm && index % 2) return
    const [x, y] = [flightX * factor, flightY * factor]
    const piece = document.createElement("i")
    piece.style.background = colours[index % colours.length]!
    // Indexes 0, 3, 6 and 9 become dots; 4 and 8 become longer strips. Index 0 fits both tests,
    // and the dot wins.
    if (index % 3 === 0) Object.assign(piece.style, {width: "5px", height: "5px", borderRadius: "50%"})
    else if (index % 4 === 0) piece.style.height = "11px"
    place().append(piece)
    const twist = (index % 2 ? -1 : 1) * (120 + 27 * index) * factor
    // The last height, with y growing downwards: piece 0 ends at -24 + 39 + 0 = 15 pixels below
    // its origin.
    const fall = (flightY + 39 + 5 * (index % 4)) * factor
    const frames = [
      {transform: "scale(0.45)", opacity: 1, easing: "ease-out"},
      {transform: `translate(${x}px, ${y}px) rotate(${twist}deg)`, opacity: 1, offset: 0.52},
      {transform: `translate(${1.18 * x}px, ${fall}px) rotate(${1.7 * twist}deg) scale(0.85)`, opacity: 0},
    ]
    const duration = (isCalm ? 480 : 780) + 85 * (index % 4)
    // Filling backwards applies the small first frame during the delay; otherwise a waiting piece
    // would show at full size.
    const flight = piece.animate(frames, {duration, delay: 28 * (index % 3), fill: "backwards"})
    flight.onfinish = () => piece.remove()
  })
}
