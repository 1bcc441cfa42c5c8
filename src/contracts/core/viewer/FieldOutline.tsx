import { type CSSProperties, useEffect, useRef } from 'react'
import type { ContractFieldType, ContractPageSize } from '@protocol/contracts/records'
import { clampFieldGeometry, defaultFieldSize } from '../document/fields'
import { pointOn } from './viewPosition'

interface FieldOutlineProps {
  /** The page's picture. Where a field covers it, a click places nothing, and no outline shows. */
  canvas: HTMLCanvasElement
  geometry: ContractPageSize
  type: ContractFieldType
  color?: string
}

/** Follows a mouse or a pen, and shows exactly where a click would put the armed field. */
export function FieldOutline({ canvas, geometry, type, color }: FieldOutlineProps) {
  const outline = useRef<HTMLDivElement>(null)
  const { width, height } = defaultFieldSize(type, geometry)
  useEffect(() => {
    const style = outline.current?.style
    if (!style) return undefined
    const life = new AbortController()
    const follow = (event: MouseEvent) => {
      const { x, y } = clampFieldGeometry({ ...pointOn(canvas, event), width, height }, {})
      Object.assign(style, { display: 'block', left: `${x * 100}%`, top: `${y * 100}%` })
    }
    const options = { signal: life.signal }
    canvas.addEventListener('pointermove', (event) => event.pointerType === 'touch' || follow(event), options)
    canvas.addEventListener('dragover', follow, options)
    for (const leaving of ['pointerleave', 'dragleave', 'drop', 'click'])
      canvas.addEventListener(leaving, () => style.removeProperty('display'), options)
    return () => life.abort()
  }, [canvas, width, height])
  const box = { width: `${width * 100}%`, height: `${height * 100}%`, '--role': color }
  return <div ref={outline} className="hv-contract-outline" style={box as CSSProperties} />
}
