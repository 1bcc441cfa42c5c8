/*
 * Turns pointer input on the sheet element into board changes, and redraws the sheet when the
 * connection's marks or drawings change. A press starts a gesture, moves extend its line or remove
 * what they pass, and the loss of the pointer capture ends it. While a line grows, its new points
 * go out through tellDrawing; the whole line goes to change once it ends or is full. Typing is
 * left to the text layer, which reports through the callback from the constructor. A new tool or
 * element calls finish first, so that open work is saved.
 */
import { BOARD_LIMITS, type Line, type Point, type Rgb, SHEET } from '@protocol/whiteboard'
import type { ToolSettings } from '../service/WhiteboardSdk'
import type { BoardConnection } from './BoardConnection'
import { InkLayer } from './InkLayer'
import { fontSizeOf, isLine, isTextBox, linesAt, newMarkId, TEXT_LINE_HEIGHT } from './marks'
import { TextLayer } from './TextLayer'

const ERASER_WIDTHS = { 1: 12, 2: 24, 3: 48 }
/**
 * Erasers are painted with destination-out, where only the opacity counts, so this colour never
 * shows.
 */
const RUB_COLOR: Rgb = [0, 0, 0]
/** Points closer than this add nothing to a line. */
const LEAST_STEP = 1.5
/**
 * How close the remover must come to a line. A fast stroke is checked in steps of twice this
 * length.
 */
const REMOVER_REACH = 5
const CURSORS = { pencil: 'crosshair', text: 'text', eraser: 'cell', remover: 'pointer', selector: 'default' }

const distance = (one: Point, other: Point) => Math.hypot(one[0] - other[0], one[1] - other[1])

/** One pointer between its press and its release. */
interface Gesture {
  pointerId: number
  /**
   * For a line, this is the last point that was kept, not the last pointer position: slow moves
   * add up until they reach LEAST_STEP.
   */
  last: Point
  /**
   * Absent while the remover is in use, which is how #move tells the two kinds of gesture apart.
   */
  line?: Line
  /** How many points of the line the others have been told. */
  toldCount: number
}

/** The sheet on the page: it shows the board, and turns mouse, pen and finger into changes. */
export class BoardView {
  readonly sheet = document.createElement('div')
  readonly #ink = new InkLayer()
  readonly #texts: TextLayer
  readonly #connection: BoardConnection
  readonly #size = new ResizeObserver(() =>
    this.#ink.resize(Math.round(this.sheet.clientWidth * devicePixelRatio)),
  )
  #tool: ToolSettings = { tool: 'selector' }
  #gesture: Gesture | null = null

  constructor(connection: BoardConnection, textBoxLabel: string) {
    this.#connection = connection
    this.#texts = new TextLayer(textBoxLabel, (change) => connection.change(change))
    const { sheet } = this
    sheet.dataset.whiteboardSheet = ''
    // The width is the largest at which the whole sheet fits into the bound element. As a size
    // container itself, the sheet is what the text layer's cqw lengths refer to.
    Object.assign(sheet.style, {
      position: 'absolute',
      inset: '0',
      margin: 'auto',
      width: `min(100cqw, ${(100 * SHEET.width) / SHEET.height}cqh)`,
      aspectRatio: `${SHEET.width} / ${SHEET.height}`,
      containerType: 'size',
      overflow: 'clip',
    })
    Object.assign(this.#ink.canvas.style, { position: 'absolute', width: '100%', height: '100%' })
    sheet.append(this.#ink.canvas, this.#texts.element)
    sheet.addEventListener('pointerdown', (event) => this.#press(event))
    sheet.addEventListener('pointermove', (event) => this.#move(event))
    // A release, a cancelled touch and a removed capture all end here, so one listener is enough.
    // After finish, the late event finds no gesture and does nothing.
    sheet.addEventListener('lostpointercapture', ({ pointerId }) => this.#release(pointerId))
    sheet.addEventListener('click', (event) => this.#placeText(event))
    // A press beside an open text box must not take the focus: its click ends the typing.
    sheet.addEventListener('mousedown', (event) => {
      if (this.#texts.isEditing && !(event.target instanceof HTMLTextAreaElement)) event.preventDefault()
    })
    connection.marks.subscribe(() => this.#show())
    connection.drawings.subscribe(() => this.#show())
  }

  get tool(): ToolSettings {
    return this.#tool
  }

  /**
   * Finishes first, because #lineFrom reads the current tool: a gesture that outlived the change
   * could continue a full line with another tool.
   */
  setTool(tool: ToolSettings): void {
    this.finish()
    this.#tool = tool
    this.sheet.style.cursor = CURSORS[tool.tool]
  }

  /** The element must be a positioned container of its own size. */
  bind(element: HTMLElement | null): void {
    this.finish()
    this.#size.disconnect()
    this.sheet.remove()
    element?.append(this.sheet)
    if (element) this.#size.observe(this.sheet)
  }

  /** Saves what is unfinished: an open text box, or a line that is being drawn. */
  finish(): void {
    this.#texts.commit()
    if (this.#gesture) this.#release(this.#gesture.pointerId)
  }

  #show(): void {
    const marks = this.#connection.marks.get()
    const own = this.#gesture?.line
    // The own unfinished line goes last among the drawings, so it is painted over the others, and
    // an eraser shows its effect while it moves.
    this.#ink.show(marks.filter(isLine), [...this.#connection.drawings.get().values(), ...(own ? [own] : [])])
    this.#texts.show(marks.filter(isTextBox))
  }

  /**
   * Gives sheet units, rounded to tenths and clamped to the edges. The width serves as scale for
   * both axes, which relies on the fixed aspect ratio.
   */
  #spotOf({ clientX, clientY }: MouseEvent): Point {
    const { left, top, width } = this.sheet.getBoundingClientRect()
    const within = (pixels: number, most: number) =>
      Math.max(0, Math.min(most, Math.round((pixels * SHEET.width * 10) / width) / 10))
    return [within(clientX - left, SHEET.width), within(clientY - top, SHEET.height)]
  }

  #lineFrom(start: Point): Line | undefined {
    const [settings, id, points] = [this.#tool, newMarkId(), [start]]
    if (settings.tool === 'pencil')
      return { id, points, kind: 'ink', color: settings.color, size: settings.strokeWidth }
    if (settings.tool !== 'eraser') return undefined
    return { id, points, kind: 'rub', color: RUB_COLOR, size: ERASER_WIDTHS[settings.eraserSize] }
  }

  #press(event: PointerEvent): void {
    const { tool } = this.#tool
    // A second finger is ignored while a gesture runs.
    if (this.#gesture || event.button !== 0 || tool === 'text' || tool === 'selector') return
    const spot = this.#spotOf(event)
    this.sheet.setPointerCapture(event.pointerId)
    this.#gesture = { pointerId: event.pointerId, last: spot, line: this.#lineFrom(spot), toldCount: 0 }
    if (tool === 'remover') this.#removeAlong(spot, event)
  }

  #move(event: PointerEvent): void {
    const gesture = this.#gesture
    if (gesture?.pointerId !== event.pointerId) return
    if (!gesture.line) {
      this.#removeAlong(gesture.last, event)
      gesture.last = this.#spotOf(event)
      return
    }
    // Browsers may merge several pointer positions into one event; the merged ones keep fast
    // curves round. Without them, the event itself counts.
    const moves = event.getCoalescedEvents?.() ?? []
    for (const move of moves.length > 0 ? moves : [event]) this.#extend(gesture, this.#spotOf(move))
    // Read only after the loop, since #extend may have replaced both the line and the count.
    const { line, toldCount } = gesture
    if (line.points.length < 2 || line.points.length === toldCount) return
    // Sends only what is new: with 3 points told and 5 in the line, the last 2 go out under the
    // same id.
    this.#connection.tellDrawing({ ...line, points: line.points.slice(toldCount) })
    gesture.toldCount = line.points.length
    this.#show()
  }

  /**
   * Copies the line instead of pushing to it, because paintLine caches outlines by line object and
   * would go on painting the old shape.
   */
  #extend(gesture: Gesture, spot: Point): void {
    if (!gesture.line || distance(gesture.last, spot) < LEAST_STEP) return
    gesture.line = { ...gesture.line, points: [...gesture.line.points, spot] }
    gesture.last = spot
    if (gesture.line.points.length < BOARD_LIMITS.pointsOfLine) return
    const full = gesture.line
    // The next line starts at the spot where the full one ended, so no gap shows. It takes the
    // gesture's place before the change is made, so that a redraw during it doesn't paint the full
    // line twice.
    Object.assign(gesture, { line: this.#lineFrom(spot), toldCount: 0 })
    this.#connection.change({ put: full })
  }

  #release(pointerId: number): void {
    if (this.#gesture?.pointerId !== pointerId) return
    const { line } = this.#gesture
    this.#gesture = null
    // A single tap leaves no dot, but it does rub out.
    if (line && (line.points.length > 1 || line.kind === 'rub')) this.#connection.change({ put: line })
  }

  /**
   * Checks the way from the last spot, not just its end. For 25 units, ceil(25 / 10) gives 3 steps
   * of about 8.3, less than the 10 that one check spans. A press has no length, so it falls back
   * to one step, at the spot itself.
   */
  #removeAlong(from: Point, event: PointerEvent): void {
    const to = this.#spotOf(event)
    const steps = Math.ceil(distance(from, to) / (2 * REMOVER_REACH)) || 1
    const touched = Array.from({ length: steps }, (_, step) => {
      const share = (step + 1) / steps
      const spot: Point = [from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share]
      return linesAt(this.#connection.marks.get(), spot, REMOVER_REACH)
    })
    // Text boxes are looked up only where the pointer is now, not along the way.
    const box = this.#texts.boxAt(event)
    const ids = new Set([...touched.flat(), ...(box && !box.isPast ? [box] : [])].map(({ id }) => id))
    if (ids.size > 0) this.#connection.change({ remove: [...ids].slice(0, BOARD_LIMITS.removalsAtOnce) })
  }

  #placeText(event: MouseEvent): void {
    const settings = this.#tool
    if (settings.tool !== 'text' || event.target instanceof HTMLTextAreaElement) return
    const known = this.#texts.boxAt(event)
    if (known) return this.#texts.edit(known)
    // This click only ends the typing; it takes another one to start a new box.
    if (this.#texts.isEditing) return this.#texts.commit()
    const { color, textSize: size } = settings
    const [x, y] = this.#spotOf(event)
    // Centres the first row on the click: size 8 gives 36 * 1.25 = 45 units of height, so a click
    // at y 100 starts the box at 77.5. Near the top edge it starts at 0.
    const at: Point = [x, Math.max(0, y - (fontSizeOf({ size }) * TEXT_LINE_HEIGHT) / 2)]
    this.#texts.edit({ id: newMarkId(), kind: 'text', color, size, at, text: '' })
  }
}
