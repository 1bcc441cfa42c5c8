/*
 * Draws strokes on a canvas and exports the result as a trimmed PNG. At most one stroke runs at a
 * time, by pointer or by keyboard. Beginning one reports null, and an export follows on release or
 * on each keyboard step. Exports and restores are asynchronous and share one `#pictures` signal,
 * so a newer one, a new stroke or a clearing makes an older result void.
 */
import { CONTRACT_SIGNATURE_PNG_MAX_BYTES } from '@protocol/contracts/formats'
import { createStillWanted } from '@/lib/async/stillWanted'
import { createLive } from '@/lib/live/Live'
import { canReadDrawings } from './canReadDrawings'
import { fitOnPad, PAD, trimDrawing } from './trimDrawing'

export const INK_COLOR = '#172033'
const STROKE_PX = 3
const KEYBOARD = { stepPx: 4, largeStepPx: 15, marginPx: 2 }

interface Point {
  x: number
  y: number
}

/**
 * A pointer stroke keeps its last point for the next line; a keyboard stroke needs none, as
 * `keyboardPoint` is its position.
 */
type Stroke = { by: 'pointer'; pointerId: number; last: Point } | { by: 'keyboard' }

/**
 * Keeps the keyboard point 2 pixels inside the edge: from 230 on a length of 240, a step of 15
 * stops at 238.
 */
const within = (value: number, length: number) =>
  Math.min(length - KEYBOARD.marginPx, Math.max(KEYBOARD.marginPx, value))

/** The strokes on a signature's canvas, in pad pixels. It reports null while one is drawn, and then the whole as a PNG. */
export class SignatureCanvas {
  /** The browser doesn't let the page read the last drawing, so there is nothing to report. */
  readonly isHidden = createLive(false)
  readonly keyboardPoint = createLive<Point>({ x: PAD.width / 2, y: PAD.height / 2 })
  readonly #pen: CanvasRenderingContext2D | null
  readonly #report: (png: Blob | null) => void
  /** An export or a restore; each supersedes the one before. */
  readonly #pictures = createStillWanted()
  #stroke: Stroke | null = null
  /**
   * Compared by identity in `restore`, to tell this pad's own PNG from one made elsewhere.
   */
  #lastExport: Blob | null = null
  #showsRestored = false

  constructor(canvas: HTMLCanvasElement, report: (png: Blob | null) => void) {
    this.#pen = canvas.getContext('2d', { willReadFrequently: true })
    this.#report = report
    const ink = { strokeStyle: INK_COLOR, fillStyle: INK_COLOR, lineWidth: STROKE_PX }
    if (this.#pen) Object.assign(this.#pen, ink, { lineCap: 'round', lineJoin: 'round' })
  }

  /** Returns whether a stroke began: a second finger begins none. */
  press(pointerId: number, at: Point): boolean {
    // A running keyboard stroke doesn't block the pointer; `#begin` puts the pointer's stroke in
    // its place.
    if (this.#stroke?.by === 'pointer') return false
    this.#begin({ by: 'pointer', pointerId, last: at }, at)
    return true
  }

  drag(pointerId: number, to: Point): void {
    const stroke = this.#strokeOf(pointerId)
    if (!stroke) return
    this.#line(stroke.last, to)
    stroke.last = to
  }

  release(pointerId: number): void {
    if (!this.#strokeOf(pointerId)) return
    this.#stroke = null
    this.#export()
  }

  toggleKeyboardStroke(): void {
    if (this.#stroke?.by === 'pointer') return
    // Ending needs no report of null, because the drawing stays whole.
    if (this.#stroke) this.#stroke = null
    else this.#begin({ by: 'keyboard' }, this.keyboardPoint.get())
    // Exports at the start too, so that a single dot already counts as a drawing.
    this.#export()
  }

  moveKeyboardPoint(direction: Point, isLargeStep: boolean): void {
    const from = this.keyboardPoint.get()
    const step = isLargeStep ? KEYBOARD.largeStepPx : KEYBOARD.stepPx
    const to = {
      x: within(from.x + direction.x * step, PAD.width),
      y: within(from.y + direction.y * step, PAD.height),
    }
    this.keyboardPoint.set(to)
    if (this.#stroke?.by !== 'keyboard') return
    this.#line(from, to)
    // Each step exports the whole again, so the parent has the drawing before the stroke is ended.
    this.#export()
  }

  endKeyboardStroke(): void {
    // Needs no export, since the last step or the start has already begun one.
    if (this.#stroke?.by === 'keyboard') this.#stroke = null
  }

  /** Shows a drawing that was made elsewhere. The next stroke replaces it. */
  async restore(png: Blob): Promise<void> {
    if (png === this.#lastExport) return
    const wanted = this.#pictures.begin()
    const picture = await createImageBitmap(png).catch(() => null)
    // Decoding takes time, and a stroke begun meanwhile must not be painted over. A picture that
    // can't be decoded leaves the canvas as it was.
    if (picture && !wanted.aborted) {
      this.clear()
      const { x, y, width, height } = fitOnPad(picture, 0, Infinity)
      this.#pen?.drawImage(picture, x, y, width, height)
      // Set after `clear`, which resets it.
      this.#showsRestored = true
    }
    // Frees the bitmap even when it came too late to be drawn.
    picture?.close()
  }

  /** Cancels a running export. An unfinished stroke clears the whole drawing. */
  interrupt(): void {
    this.#pictures.end()
    if (this.#stroke) this.clear()
  }

  clear(): void {
    this.#pictures.end()
    this.#stroke = null
    this.#lastExport = null
    this.#showsRestored = false
    this.#pen?.clearRect(0, 0, PAD.width, PAD.height)
  }

  #strokeOf(pointerId: number) {
    return this.#stroke?.by === 'pointer' && this.#stroke.pointerId === pointerId ? this.#stroke : null
  }

  #begin(stroke: Stroke, at: Point): void {
    // Must come before the stroke is set, because `clear` drops the current stroke.
    if (this.#showsRestored) this.clear()
    this.#pictures.end()
    this.#stroke = stroke
    this.#report(null)
    this.#pen?.beginPath()
    // A dot as wide as the line, so that a tap without movement leaves a mark.
    this.#pen?.arc(at.x, at.y, STROKE_PX / 2, 0, 2 * Math.PI)
    this.#pen?.fill()
  }

  #line(from: Point, to: Point): void {
    this.#pen?.beginPath()
    this.#pen?.moveTo(from.x, from.y)
    this.#pen?.lineTo(to.x, to.y)
    this.#pen?.stroke()
  }

  #export(): void {
    if (!this.#pen) return
    this.isHidden.set(!canReadDrawings())
    if (this.isHidden.get()) return
    const wanted = this.#pictures.begin()
    trimDrawing(this.#pen).toBlob((png) => {
      if (wanted.aborted || !png || png.size > CONTRACT_SIGNATURE_PNG_MAX_BYTES) return
      // Set before the report, since the parent hands this same PNG back to `restore`, which must
      // not redraw it.
      this.#lastExport = png
      this.#report(png)
    }, 'image/png')
  }
}
