export type ConfettiShape = 'square' | 'circle' | 'star'

export interface ConfettiBurst {
  /** Where it starts, as shares of the window: 0, 0 is the top left corner. */
  origin?: { x: number; y: number }
  /** Degrees; 90 is straight up. */
  angle?: number
  /** Degrees that the burst fans out over. */
  spread?: number
  particleCount?: number
  /** Pixels in the first frame. */
  startVelocity?: number
  /** What is left of the velocity after each frame. */
  decay?: number
  gravity?: number
  /** Size, with 1 for a piece of about 10 pixels. */
  scalar?: number
  /** Frames that a piece lives, of which there are 60 in a second. */
  ticks?: number
  colors?: readonly string[]
  shapes?: readonly ConfettiShape[]
}

export interface ConfettiPiece {
  x: number
  y: number
  velocityX: number
  velocityY: number
  fall: number
  decay: number
  /** Angle on the screen, and around its own long side, which makes it flicker like paper. */
  turn: number
  turnSpeed: number
  flip: number
  flipSpeed: number
  size: number
  color: string
  shape: ConfettiShape
  age: number
  ticks: number
}

const COLORS = ['#26ccff', '#a25afd', '#ff5e7e', '#88ff5a', '#fcff42', '#ffa62d', '#ff36ff']
const SHAPES: readonly ConfettiShape[] = ['square', 'circle']
const FALL_PX = 3

const pick = <Item>(items: readonly Item[], random: () => number): Item =>
  items[Math.min(items.length - 1, Math.floor(random() * items.length))]!

/** The pieces of a burst in a window of this size. */
export function throwConfetti(
  burst: ConfettiBurst,
  width: number,
  height: number,
  random: () => number = Math.random,
): ConfettiPiece[] {
  const { origin = { x: 0.5, y: 0.5 }, angle = 90, spread = 45, particleCount = 50 } = burst
  const { startVelocity = 45, decay = 0.9, gravity = 1, scalar = 1, ticks = 200 } = burst
  const colors = burst.colors?.length ? burst.colors : COLORS
  const shapes = burst.shapes?.length ? burst.shapes : SHAPES
  return Array.from({ length: Math.max(0, Math.round(particleCount)) }, () => {
    const direction = ((angle + (random() - 0.5) * spread) * Math.PI) / 180
    const speed = startVelocity * (0.5 + random() * 0.5)
    return {
      x: origin.x * width,
      y: origin.y * height,
      velocityX: Math.cos(direction) * speed,
      velocityY: -Math.sin(direction) * speed,
      fall: gravity * FALL_PX,
      decay,
      turn: random() * Math.PI * 2,
      turnSpeed: (random() - 0.5) * 0.2,
      flip: random() * Math.PI * 2,
      flipSpeed: 0.1 + random() * 0.12,
      size: (8 + random() * 4) * scalar,
      color: pick(colors, random),
      shape: pick(shapes, random),
      age: 0,
      ticks,
    }
  })
}

/** Moves a piece on by one frame; false when its life is over. */
export function movePiece(piece: ConfettiPiece): boolean {
  piece.x += piece.velocityX
  piece.y += piece.velocityY + piece.fall
  piece.velocityX *= piece.decay
  piece.velocityY *= piece.decay
  piece.turn += piece.turnSpeed
  piece.flip += piece.flipSpeed
  piece.age += 1
  return piece.age < piece.ticks
}
