import { useLayoutEffect, useRef, useState } from 'react'

/** The digits of a column, with one more at each end to roll over the edge. Digit d sits in cell d + 1. */
const CELLS = [9, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 0]
const ROLL_MS = 440

function showCell(column: HTMLElement, cell: number, how: 'roll' | 'jump') {
  column.style.transition = how === 'roll' ? '' : 'none'
  column.style.transform = `translateY(${(-100 * cell) / CELLS.length}%)`
}

function OdometerDigit({ digit, down, animate }: { digit: number; down: boolean; animate: boolean }) {
  const columnRef = useRef<HTMLSpanElement>(null)
  const shown = useRef<number | null>(null)
  useLayoutEffect(() => {
    const column = columnRef.current
    const before = shown.current ?? digit
    shown.current = digit
    if (!column) return undefined
    const isRolling = animate && before !== digit
    const isOverEdge = isRolling && down !== digit < before
    if (!isOverEdge) {
      showCell(column, digit + 1, isRolling ? 'roll' : 'jump')
      return undefined
    }
    const edge = down ? 0 : CELLS.length - 1
    column.children[edge]?.setAttribute('data-digit', String(digit))
    showCell(column, edge, 'roll')
    const jump = setTimeout(() => showCell(column, digit + 1, 'jump'), ROLL_MS)
    return () => clearTimeout(jump)
  }, [digit, down, animate])

  // The style sheet writes the digits, so that copying or searching the page finds the number once.
  return (
    <span className="hve-odo-d">
      <span ref={columnRef} className="hve-odo-col">
        {CELLS.map((cell, index) => (
          <span key={index} data-digit={cell} />
        ))}
      </span>
    </span>
  )
}

interface OdometerTextProps {
  text: string | number
  dir?: 'auto' | 'up' | 'down'
  animate?: boolean
}

/** A short text whose digits roll. A text of another shape ("9%" to "10%") is shown at once. */
export function OdometerText({ text: given, dir = 'auto', animate = true }: OdometerTextProps) {
  const text = String(given)
  const [last, setLast] = useState({ text, hasFallen: false })
  if (last.text !== text) setLast({ text, hasFallen: Number.parseFloat(text) < Number.parseFloat(last.text) })
  const down = dir === 'auto' ? last.hasFallen : dir === 'down'
  return (
    <span className="hve-odo">
      <span className="hve-sr">{text}</span>
      <span key={text.replaceAll(/\d/g, '0')} className="hve-odo-cells" aria-hidden>
        {Array.from(text, (sign, index) =>
          /\d/.test(sign) ? (
            <OdometerDigit key={index} digit={Number(sign)} down={down} animate={animate} />
          ) : (
            <span key={index} className="hve-odo-sep" data-digit={sign} />
          ),
        )}
      </span>
    </span>
  )
}
