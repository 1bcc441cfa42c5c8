import { type PointerEvent, useState } from 'react'

interface Ink {
  color: string
  widthPx: number
  /** The canvas gets the device pixels of its box, also after a resize; otherwise it keeps its own size. */
  fitsBox?: boolean
}

/** A larger drawing is refused. A zoomed page on a large screen has more pixels. */
const MAX_PIXELS = 1_900_000

/** How many pixels the drawing has for each CSS pixel. */
const densityOf = ({ clientWidth, clientHeight }: HTMLCanvasElement): number =>
  Math.min(devicePixelRatio, Math.sqrt(MAX_PIXELS / Math.max(1, clientWidth * clientHeight)))

function createPad({ color, widthPx, fitsBox }: Ink) {
  let canvas: HTMLCanvasElement | null = null
  let last: { x: number; y: number } | null = null
  let isInked = false

  function fit() {
    if (!canvas) return
    const snapshot = Object.assign(document.createElement('canvas'), {
      width: canvas.width,
      height: canvas.height,
    })
    if (isInked) snapshot.getContext('2d')?.drawImage(canvas, 0, 0)
    const density = densityOf(canvas)
    canvas.width = Math.max(1, canvas.clientWidth * density)
    canvas.height = Math.max(1, canvas.clientHeight * density)
    if (isInked) canvas.getContext('2d')?.drawImage(snapshot, 0, 0, canvas.width, canvas.height)
  }

  function pointOf({ currentTarget, clientX, clientY }: PointerEvent<HTMLCanvasElement>) {
    const { left, top, width, height } = currentTarget.getBoundingClientRect()
    return {
      x: ((clientX - left) * currentTarget.width) / width,
      y: ((clientY - top) * currentTarget.height) / height,
    }
  }

  return {
    canvasRef: (attached: HTMLCanvasElement) => {
      canvas = attached
      isInked = false
      if (fitsBox) {
        fit()
        window.addEventListener('resize', fit)
      }
      return () => {
        window.removeEventListener('resize', fit)
        canvas = null
      }
    },
    begin: (event: PointerEvent<HTMLCanvasElement>) => {
      if (!event.isPrimary) return
      event.currentTarget.setPointerCapture(event.pointerId)
      last = pointOf(event)
    },
    draw: (event: PointerEvent<HTMLCanvasElement>) => {
      const pen = last && event.isPrimary && canvas?.getContext('2d')
      if (!last || !pen) return
      const lineWidth = fitsBox ? widthPx * densityOf(pen.canvas) : widthPx
      Object.assign(pen, { strokeStyle: color, lineWidth, lineCap: 'round', lineJoin: 'round' })
      pen.beginPath()
      pen.moveTo(last.x, last.y)
      last = pointOf(event)
      pen.lineTo(last.x, last.y)
      pen.stroke()
      isInked = true
    },
    end: () => void (last = null),
    clear: () => {
      canvas?.getContext('2d')?.clearRect(0, 0, canvas.width, canvas.height)
      last = null
      isInked = false
    },
    toDataURL: () => canvas?.toDataURL('image/png') ?? '',
    isEmpty: () => !canvas || !isInked,
  }
}

export type Pad = ReturnType<typeof createPad>

/** A drawing that is read as a PNG data address. A press without a move leaves it empty. */
export const useSignaturePad = (ink: Ink): Pad => useState(() => createPad(ink))[0]
