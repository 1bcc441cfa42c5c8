import type { BoardRoom } from './WhiteboardSdk'

const PAPER = '#fffdf7'
const DOTS = { spacing: 24, color: 'rgba(59, 130, 246, 0.10)' }
const GRID = { spacing: 48, color: 'rgba(15, 23, 42, 0.07)' }

/** Paints the paper that the panel shows behind the board. */
function drawBoardPaper(context: CanvasRenderingContext2D, width: number, height: number): void {
  context.fillStyle = PAPER
  context.fillRect(0, 0, width, height)
  context.fillStyle = DOTS.color
  for (let x = DOTS.spacing; x <= width; x += DOTS.spacing)
    for (let y = DOTS.spacing; y <= height; y += DOTS.spacing) {
      context.beginPath()
      context.arc(x, y, 1, 0, 2 * Math.PI)
      context.fill()
    }
  context.fillStyle = GRID.color
  for (let x = GRID.spacing - 1; x < width; x += GRID.spacing) context.fillRect(x, 0, 1, height)
  for (let y = GRID.spacing - 1; y < height; y += GRID.spacing) context.fillRect(0, y, width, 1)
}

/** The board on its paper; null where the browser cannot make the picture. */
export async function renderBoardPng(room: BoardRoom, width: number, height: number): Promise<Blob | null> {
  const newContext = () => Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')
  // Two canvases, because the eraser must not take the paper away.
  const [board, output] = [newContext(), newContext()]
  if (!board || !output) return null
  room.snapshot(board, width, height)
  drawBoardPaper(output, width, height)
  output.drawImage(board.canvas, 0, 0)
  return new Promise((resolve) => output.canvas.toBlob(resolve, 'image/png'))
}
