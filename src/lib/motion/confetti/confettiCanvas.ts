import { isIosDevice } from '@/lib/platform/device'
import { hasVirtualClock } from '@/lib/time/realTime'
import { createConfettiPainter, type ConfettiPainter } from './confettiPainter'
import type { WorkerMessage } from './confettiWorker'

export type ConfettiKind = 'reaction' | 'celebration'

/** One below the highest layer there is, over whatever the page shows. */
const TOP_LAYER = '2147483646'
const MAX_DENSITY = 2

const canvases = new Map<ConfettiKind, { canvas: HTMLCanvasElement; painter: ConfettiPainter | null }>()

function createCanvas(kind: ConfettiKind): HTMLCanvasElement {
  const canvas = document.createElement('canvas')
  canvas.dataset['halvoConfetti'] = kind
  canvas.ariaHidden = 'true'
  Object.assign(canvas.style, {
    position: 'fixed',
    inset: '0',
    width: '100%',
    height: '100%',
    pointerEvents: 'none',
    zIndex: TOP_LAYER,
  })
  document.body.append(canvas)
  return canvas
}

/** The painter of a canvas that was handed to a worker, so that confetti never slows the page. */
function createWorkerPainter(canvas: HTMLCanvasElement): ConfettiPainter {
  const worker = new Worker(new URL('./confettiWorker.ts', import.meta.url), { type: 'module' })
  const send = (message: WorkerMessage, transfer: Transferable[] = []) =>
    worker.postMessage(message, transfer)
  const offscreen = canvas.transferControlToOffscreen()
  send({ canvas: offscreen }, [offscreen])
  return {
    resize: (...values) => send({ name: 'resize', values }),
    burst: (...values) => send({ name: 'burst', values }),
    reset: () => send({ name: 'reset', values: [] }),
  }
}

function tryToPaint(kind: ConfettiKind, create: (canvas: HTMLCanvasElement) => ConfettiPainter) {
  const canvas = createCanvas(kind)
  try {
    const painter = create(canvas)
    const fit = () =>
      painter.resize(window.innerWidth, window.innerHeight, Math.min(MAX_DENSITY, window.devicePixelRatio))
    fit()
    window.addEventListener('resize', fit)
    return { canvas, painter }
  } catch {
    return { canvas, painter: null }
  }
}

function createConfettiCanvas(kind: ConfettiKind) {
  // A worker has a clock of its own, which the renderer of a recording cannot step.
  if (!isIosDevice() && !hasVirtualClock()) {
    const inWorker = tryToPaint(kind, createWorkerPainter)
    if (inWorker.painter) return inWorker
    // A canvas that was given away can't be taken back.
    inWorker.canvas.remove()
  }
  return tryToPaint(kind, createConfettiPainter)
}

/** The painter of a kind if its canvas was made already. */
export const findConfettiPainter = (kind: ConfettiKind): ConfettiPainter | null =>
  canvases.get(kind)?.painter ?? null

/** The painter of a kind, made at first use; null where the browser can't draw, and then for good. */
export function ensureConfettiPainter(kind: ConfettiKind): ConfettiPainter | null {
  if (typeof document === 'undefined') return null
  const known = canvases.get(kind)
  if (known?.painter || known?.canvas.isConnected) return known.painter
  const made = createConfettiCanvas(kind)
  canvases.set(kind, made)
  return made.painter
}
