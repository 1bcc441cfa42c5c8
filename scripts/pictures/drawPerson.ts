/**
 * Describes the sample people as data and paints one of them for a given moment. The picture
 * depends only on the arguments, so the same second gives the same frame and no state is kept
 * between calls. `drawPerson` works in units of a hundredth of the height and paints from back to
 * front: wall, pots, hair behind the head, clothes, face, features. Moving a step therefore
 * changes what covers what.
 */
interface Look {
  cut: 'short' | 'long' | 'bun' | 'beard'
  hasGlasses?: boolean
  hair: string
  skin: readonly [face: string, neck: string]
  clothes: readonly [shirt: string, apron: string]
  wall: readonly [string, string]
  /** The colors of the board and of the pots on it. */
  shelf: readonly [string, string, string, string, string]
}

/** The people of the sample workspace, who are drawn where others would be filmed. */
export const LOOKS: Readonly<Record<string, Look>> = {
  'June Ashby': {
    cut: 'bun',
    hair: '#8a4a2b',
    skin: ['#f0c4a0', '#dca57d'],
    clothes: ['#f6efe6', '#2f5d62'],
    wall: ['#efe3d3', '#d9b99b'],
    shelf: ['#8a6a52', '#b4532a', '#2f5d62', '#e0a458', '#8fb3a5'],
  },
  'Theo Marsh': {
    cut: 'beard',
    hair: '#1f1a18',
    skin: ['#8d5a3b', '#6f432a'],
    clothes: ['#e0a458', '#7a3b1e'],
    wall: ['#dfe7e3', '#a9c0b6'],
    shelf: ['#5d6f66', '#7a3b1e', '#f6efe6', '#2f5d62', '#c9784f'],
  },
  'Lucía Romero': {
    cut: 'long',
    hair: '#2b1d1a',
    skin: ['#d99f77', '#bd8159'],
    clothes: ['#b4532a', '#f6efe6'],
    wall: ['#f3e6df', '#e2b6a4'],
    shelf: ['#a97f6b', '#f6efe6', '#2f5d62', '#b4532a', '#e0a458'],
  },
  'Owen Pryce': {
    cut: 'short',
    hasGlasses: true,
    hair: '#c9a35c',
    skin: ['#f3cfb3', '#dfae8b'],
    clothes: ['#3f4a6b', '#e8dcc8'],
    wall: ['#e4e3ee', '#b6b4cf'],
    shelf: ['#77759a', '#3f4a6b', '#c9784f', '#f6efe6', '#8fb3a5'],
  },
}

/**
 * Draws a person at one moment of their film, in front of a wall with pots. The function is sent to
 * pages as text, so it can't use anything outside of itself.
 */
export function drawPerson(
  pen: CanvasRenderingContext2D,
  width: number,
  height: number,
  look: Look,
  seconds: number,
  isSpeaking: boolean,
) {
  const { cut, hair, skin, clothes, wall, shelf } = look
  // The width in the same units: a picture of 256 by 240 is about 107 wide, one of 256 by 492 only
  // 52.
  const wide = (100 * width) / height
  const fill = (color: string, draw: () => void) => {
    pen.fillStyle = color
    pen.beginPath()
    draw()
    pen.fill()
  }
  const line = (color: string, thickness: number, draw: () => void) => {
    pen.strokeStyle = color
    pen.lineWidth = thickness
    pen.beginPath()
    draw()
    pen.stroke()
  }
  // Returns the drawing step instead of running it, because `fill` and `line` must begin the path
  // first.
  const oval = (x: number, y: number, across: number, down: number) => () =>
    pen.ellipse(x, y, across, down, 0, 0, 2 * Math.PI)
  pen.save()
  // In a narrow picture the shoulders, 76 units across, reach beyond the edges. The clip is set in
  // pixels, before the scale changes the units.
  pen.beginPath()
  pen.rect(0, 0, width, height)
  pen.clip()
  pen.scale(height / 100, height / 100)
  pen.lineCap = 'round'

  const light = pen.createLinearGradient(0, 0, wide, 100)
  light.addColorStop(0, wall[0])
  light.addColorStop(1, wall[1])
  pen.fillStyle = light
  pen.fillRect(0, 0, wide, 100)
  // Each pot has its place as a share of the width, its size across and its height above the
  // board, whose top is at 34.
  const pots = [
    [0.1, 9, 13],
    [0.2, 7, 8],
    [0.79, 8, 9],
    [0.9, 10, 14],
  ] as const
  for (const [index, [place, size, tall]] of pots.entries()) {
    // Heights of the curve's control points. A pot 13 tall has its rim at 21, `neck` at 24.25 and
    // `waist` at 26.2.
    const [x, neck, waist] = [wide * place, 34 - tall * 0.75, 34 - tall * 0.6]
    // The first color belongs to the board, so pot 0 takes color 1.
    fill(shelf[index + 1] ?? '', () => {
      pen.moveTo(x - size * 0.28, 34 - tall)
      pen.lineTo(x + size * 0.28, 34 - tall)
      pen.bezierCurveTo(x + size * 0.3, neck, x + size * 0.75, waist, x + size * 0.35, 34)
      pen.lineTo(x - size * 0.35, 34)
      pen.bezierCurveTo(x - size * 0.75, waist, x - size * 0.3, neck, x - size * 0.28, 34 - tall)
    })
  }
  pen.fillStyle = shelf[0]
  pen.fillRect(0, 34, wide * 0.27, 1.6)
  pen.fillRect(wide * 0.72, 34, wide, 1.6)

  // From here on, x = 0 is the middle of the person. The sway takes about 4.8 seconds and the
  // bobbing about 3, so the two don't move in step.
  pen.translate(wide / 2 + 0.8 * Math.sin(seconds * 1.3), 4 + 0.4 * Math.sin(seconds * 2.1))
  // Long hair and the bun lie behind the head, so they come before the neck and face that cover
  // their middle.
  if (cut === 'long') fill(hair, () => pen.roundRect(-19, 20, 38, 52, [19, 19, 9, 9]))
  if (cut === 'bun') fill(hair, oval(0, 16, 7.5, 7))
  fill(clothes[0], () => {
    pen.moveTo(-38, 100)
    pen.bezierCurveTo(-38, 76, -22, 73, -8, 70)
    pen.lineTo(8, 70)
    pen.bezierCurveTo(22, 73, 38, 76, 38, 100)
  })
  fill(skin[1], () => pen.roundRect(-7, 56, 14, 18, 7))
  fill(clothes[1], () => {
    pen.moveTo(-17, 100)
    pen.lineTo(-14, 80)
    pen.quadraticCurveTo(0, 86, 14, 80)
    pen.lineTo(17, 100)
  })
  for (const side of [-1, 1]) {
    line(clothes[1], 2.6, () => {
      pen.moveTo(13 * side, 81)
      pen.lineTo(11 * side, 72)
    })
    // Long hair would cover the ears, so they are left out.
    if (cut !== 'long') fill(skin[0], oval(15.5 * side, 44, 3, 4))
  }
  fill(skin[0], () => pen.roundRect(-15, 22, 30, 41, [15, 15, 14, 14]))
  // Starts slightly wider than the face and dips to 64, just past the chin at 63, so no skin shows
  // below it. The way back leaves the mouth's surroundings to be drawn on top later.
  if (cut === 'beard')
    fill(hair, () => {
      pen.moveTo(-15.3, 43)
      pen.bezierCurveTo(-16, 71, 16, 71, 15.3, 43)
      pen.bezierCurveTo(12, 54, 6, 51, 0, 51)
      pen.bezierCurveTo(-6, 51, -12, 54, -15.3, 43)
    })
  fill(hair, () => {
    pen.moveTo(-16, 42)
    pen.bezierCurveTo(-19, 14, 19, 12, 16, 42)
    if (cut === 'long') pen.bezierCurveTo(14, 34, 4, 32, -4, 28)
    else pen.bezierCurveTo(14, 33, 8, 30, 4, 31)
    pen.bezierCurveTo(-6, 33, -13, 33, -16, 42)
  })
  // A blink fills the first 0.16 seconds of every 3.7. At four frames a second, the frame at 3.75
  // has closed eyes and the one at 4 has open ones; second 0 is closed, too.
  const eyeHeight = seconds % 3.7 < 0.16 ? 0.3 : 1.9
  for (const side of [-6.2, 6.2]) {
    fill('#2a211e', oval(side, 44, 1.5, eyeHeight))
    line(hair, 1.1, () => pen.arc(side, 42.5, 4, -2.3, -0.9))
    if (look.hasGlasses) line('#3b2f2a', 0.9, oval(side, 44, 4.6, 4.6))
  }
  line(skin[1], 1.2, () => {
    pen.moveTo(0, 45)
    pen.quadraticCurveTo(1.8, 49, -0.6, 49.6)
  })
  // Between 1 and 3 while speaking. Zero marks a closed mouth, which stays a single line.
  const open = isSpeaking ? 1 + 2 * Math.abs(Math.sin(seconds * 7)) : 0
  line('#8c3b36', 1.2, () => {
    pen.moveTo(-5, 54)
    pen.quadraticCurveTo(0, 57.5 + open, 5, 54)
    // An open mouth goes back to its first corner with a flatter curve. The shape is filled here,
    // and `line` then strokes the same path.
    if (open === 0) return
    pen.quadraticCurveTo(0, 55.4, -5, 54)
    pen.fillStyle = '#8c3b36'
    pen.fill()
  })
  pen.restore()
}
