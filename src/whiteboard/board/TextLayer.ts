import { BOARD_LIMITS, type BoardChange, type Point, SHEET, type TextBox } from '@protocol/whiteboard'
import { cssColor, fontSizeOf, opacityOf, placeBelow, TEXT_FAMILY, TEXT_LINE_HEIGHT } from './marks'

/** A length on the sheet, as a share of its width on this screen. */
const onSheet = (length: number) => `${(length / SHEET.width) * 100}cqw`

function place<Element extends HTMLElement>(element: Element, box: TextBox): Element {
  Object.assign(element.style, {
    position: 'absolute',
    left: onSheet(box.at[0]),
    top: onSheet(box.at[1]),
    font: `500 ${onSheet(fontSizeOf(box))} / ${TEXT_LINE_HEIGHT} ${TEXT_FAMILY}`,
    color: cssColor(box.color),
    opacity: opacityOf(box),
    whiteSpace: 'pre',
  })
  return element
}

function createEditor(box: TextBox, label: string): HTMLTextAreaElement {
  const field = place(document.createElement('textarea'), box)
  Object.assign(field, { value: box.text, maxLength: BOARD_LIMITS.textLength, ariaLabel: label, wrap: 'off' })
  Object.assign(field.style, {
    outline: '1px dashed',
    outlineOffset: '4px',
    resize: 'none',
    overflow: 'hidden',
    userSelect: 'text',
  })
  const fitToText = () => {
    Object.assign(field.style, { width: '0', height: '0' })
    Object.assign(field.style, {
      width: `calc(${field.scrollWidth}px + 2ch)`,
      height: `${field.scrollHeight}px`,
    })
  }
  for (const name of ['input', 'focus']) field.addEventListener(name, fitToText)
  return field
}

/** Where a box must start for all that is typed in it to be on the sheet. */
function startWithinSheet({ at: [x, y] }: TextBox, field: HTMLElement): Point {
  const scale = SHEET.width / (field.offsetParent?.clientWidth || SHEET.width)
  const within = (start: number, room: number) => Math.max(0, Math.min(start, Math.floor(room)))
  return [
    within(x, SHEET.width - field.offsetWidth * scale),
    within(y, SHEET.height - field.offsetHeight * scale),
  ]
}

/** The text boxes, as text that screen readers reach, and the one that is being typed in. */
export class TextLayer {
  readonly element = document.createElement('div')
  readonly #texts = this.element.appendChild(document.createElement('div'))
  readonly #label: string
  readonly #onChange: (change: BoardChange) => void
  #shown = new Map<TextBox, HTMLElement>()
  #open: { box: TextBox; field: HTMLTextAreaElement } | null = null

  constructor(label: string, onChange: (change: BoardChange) => void) {
    this.#label = label
    this.#onChange = onChange
  }

  get isEditing(): boolean {
    return this.#open !== null
  }

  show(boxes: readonly TextBox[]): void {
    const isSame = boxes.length === this.#shown.size && boxes.every((box) => this.#shown.has(box))
    if (isSame) return
    const draw = (box: TextBox) =>
      place(Object.assign(document.createElement('p'), { textContent: box.text }), box)
    const before = this.#shown
    this.#shown = new Map(boxes.map((box) => [box, before.get(box) ?? draw(box)]))
    for (const [box, element] of before) if (!this.#shown.has(box)) element.remove()
    // What stays in its place isn't laid out again.
    let next = this.#texts.firstElementChild
    for (const element of this.#shown.values())
      if (element === next) next = next.nextElementSibling
      else this.#texts.insertBefore(element, next)
    this.#hideEdited()
  }

  /** The topmost text box under a place in the window. */
  boxAt({ clientX: x, clientY: y }: { clientX: number; clientY: number }): TextBox | undefined {
    return [...this.#shown].findLast(([, element]) => {
      const { left, right, top, bottom } = element.getBoundingClientRect()
      return x >= left && x <= right && y >= top && y <= bottom
    })?.[0]
  }

  /** Opens a box, old or new, for typing. */
  edit(box: TextBox): void {
    this.commit()
    const field = this.element.appendChild(createEditor(box, this.#label))
    const open = (this.#open = { box, field })
    this.#hideEdited()
    field.addEventListener('input', () => {
      open.box = { ...box, at: startWithinSheet(box, field) }
      place(field, open.box)
    })
    field.addEventListener('blur', () => this.commit())
    field.addEventListener('keydown', (event) => event.key === 'Escape' && this.commit())
    field.focus({ preventScroll: true })
  }

  /** Ends the typing. A box without words goes. If somebody else has changed it meanwhile, both texts stay. */
  commit(): void {
    if (!this.#open) return
    const { box, field } = this.#open
    this.#open = null
    field.remove()
    this.#hideEdited()
    const text = field.value.trimEnd()
    if (text === box.text) return
    const own = { ...box, text }
    const theirs = [...this.#shown.keys()].find(({ id }) => id === box.id)
    if (!theirs || theirs.text === box.text) this.#onChange(text ? { put: own } : { remove: [box.id] })
    else if (text && text !== theirs.text) this.#onChange({ put: placeBelow(theirs, own) })
  }

  #hideEdited(): void {
    for (const [{ id }, element] of this.#shown) element.hidden = id === this.#open?.box.id
  }
}
