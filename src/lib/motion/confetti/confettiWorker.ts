/*
 * Runs a confetti painter inside a worker: one message hands over the canvas, the others carry
 * painter calls, which are dropped until a painter exists.
 */
import { createConfettiPainter, type ConfettiPainter } from './confettiPainter'

/** A call of the painter that lives in the worker. */
export type PainterCall = {
  /**
   * Pairs each name with its own parameters, so checking `name` narrows `values` too.
   */
  [Name in keyof ConfettiPainter]: { name: Name; values: Parameters<ConfettiPainter[Name]> }
}[keyof ConfettiPainter]

export type WorkerMessage = { canvas: OffscreenCanvas } | PainterCall

let painter: ConfettiPainter | undefined

self.addEventListener('message', ({ data }: MessageEvent<WorkerMessage>) => {
  if ('canvas' in data) painter = createConfettiPainter(data.canvas)
  else if (data.name === 'resize') painter?.resize(...data.values)
  else if (data.name === 'burst') painter?.burst(...data.values)
  else painter?.reset()
})
