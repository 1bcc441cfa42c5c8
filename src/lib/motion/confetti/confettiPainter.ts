import { movePiece, throwConfetti, type ConfettiBurst, type ConfettiPiece } from './particles'

export interface ConfettiPainter {
  /** Width and height of the window in its own pixels, and how many pixels of the screen one of them has. */
  resize: (width: number, height: number, density: number) => void
  burst: (burst: ConfettiBurst) => void
  /** All pieces vanish at once. */
  reset: () => void
}

type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

const FRAME_MS = 1000 / 60
/** After a pause (a hidden tab) the pieces go on from where they were. */
const MAX_FRAMES_AT_ONCE = 4

const SHAPE_PATHS = {
  square: (context: Context, size: number) => context.rect(-size / 2, -size / 3, size, size / 1.5),
  circle: (context: Context, size: number) => context.arc(0, 0, size / 2, 0, Math.PI * 2),
  star: (context: Context, size: number) => {
    for (let point = 0; point < 10; point += 1) {
      const radius = point % 2 === 0 ? size * 0.75 : size * 0.32
      const angle = (point * Math.PI) / 5 - Math.PI / 2
      context.lineTo(Math.cos(angle) * radius, Math.sin(angle) * radius)
    }
  },
} as const

function drawPiece(context: Context, piece: ConfettiPiece, density: number): void {
  const { x, y, turn, flip, size, color, shape, age, ticks } = piece
  context.setTransform(density, 0, 0, density, x * density, y * density)
  context.rotate(turn)
  context.scale(1, Math.cos(flip))
  context.globalAlpha = 1 - age / ticks
  context.fillStyle = color
  context.beginPath()
  SHAPE_PATHS[shape](context, size)
  context.fill()
}

/** Draws confetti on a canvas, in the page or in a worker, for as long as there is any. */
export function createConfettiPainter(canvas: HTMLCanvasElement | OffscreenCanvas): ConfettiPainter {
  const context = canvas.getContext('2d') as Context | null
  if (!context) throw new Error('This canvas cannot be drawn on')
  let pieces: ConfettiPiece[] = []
  let [width, height, density] = [0, 0, 1]
  let lastFrameMs: number | null = null

  const wipe = () => {
    context.setTransform(1, 0, 0, 1, 0, 0)
    context.clearRect(0, 0, canvas.width, canvas.height)
  }
  const draw = (nowMs: number) => {
    const elapsedMs = lastFrameMs === null ? FRAME_MS : nowMs - lastFrameMs
    const frames = Math.min(MAX_FRAMES_AT_ONCE, Math.round(elapsedMs / FRAME_MS))
    for (let frame = 0; frame < frames; frame += 1) pieces = pieces.filter(movePiece)
    if (frames > 0) lastFrameMs = nowMs
    wipe()
    for (const piece of pieces) drawPiece(context, piece, density)
    if (pieces.length > 0) requestAnimationFrame(draw)
    else lastFrameMs = null
  }

  return {
    resize: (newWidth, newHeight, newDensity) => {
      ;[width, height, density] = [newWidth, newHeight, newDensity]
      canvas.width = Math.round(width * density)
      canvas.height = Math.round(height * density)
    },
    burst: (burst) => {
      const isResting = pieces.length === 0 && lastFrameMs === null
      pieces.push(...throwConfetti(burst, width, height))
      if (isResting && pieces.length > 0) requestAnimationFrame(draw)
    },
    reset: () => {
      pieces = []
      wipe()
    },
  }
}
