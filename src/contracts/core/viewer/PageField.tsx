import { type CSSProperties, type PointerEvent, useRef, useState } from 'react'
import type { ContractFieldType, ContractViewField } from '@protocol/contracts/records'
import { isRecord, textOf } from '@protocol/fields'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import { ENTRY_LEADING, ENTRY_SIZES } from '../document/entrySizes'
import { clampFieldGeometry, type FieldBox } from '../document/fields'
import { getSignatureFontFamily } from '../signature/signatureFonts'

const UNASSIGNED_COLOR = '#b91c1c'
/** A hand trembles: a press that moves less than this only selects. */
const DRAG_FROM_PX = 3

export interface PageFieldProps {
  field: ContractViewField
  recipients?: readonly { roleId: string; name: string; color?: string }[]
  /** Whose turn is shown: the fields of all other roles step back. */
  ownRoleId?: string
  /** With `isDraft`, the signer is still filling in the fields: an empty one wasn't left out. */
  signatures?: readonly {
    roleId: string
    legalName?: string
    values: Readonly<Record<string, unknown>>
    isDraft?: boolean
  }[]
  /** The addresses of drawn signatures, by their SHA-256. */
  signatureImages?: Readonly<Record<string, string>>
  editable?: boolean
  selectedId?: string | null
  onSelect?: (fieldId: string, fromClick?: boolean) => void
  /** Once for each drag, when it ends. */
  onEdit?: (fieldId: string, box: FieldBox) => void
}

const KINDS: Record<ContractFieldType, string> = {
  signature: text('Signature'),
  initials: text('Initials'),
  date: text('Date'),
  email: text('Email'),
  text: text('Text'),
  checkbox: text('Checkbox'),
}

/**
 * What a field is called on its page. Signers see the host's labels only on fields that they fill
 * in themselves. Another label could read like a term, and the signed PDF wouldn't have it.
 */
function nameOf(t: Translate, { field, ownRoleId }: PageFieldProps): string {
  const { type, label, roleId } = field
  const isAskedFor = roleId === ownRoleId && ['text', 'email', 'checkbox'].includes(type)
  return ((!ownRoleId || isAskedFor) && label) || t(KINDS[type])
}

/** Shrinks a typed signature until it fits on one line. */
function fitOnLine(mark: HTMLElement | null) {
  const field = mark?.parentElement
  if (!mark || !field) return undefined
  const observer = new ResizeObserver(() => {
    const room = field.clientWidth - 2 * mark.offsetLeft
    mark.style.scale = String(Math.min(1, room / mark.offsetWidth))
  })
  observer.observe(mark)
  return () => observer.disconnect()
}

/** Sizes an entry by the same rule as the signed PDF, so that both show the same words of it. */
function fitInField(entry: HTMLElement | null) {
  const field = entry?.parentElement
  if (!entry || !field) return undefined
  const observer = new ResizeObserver(() => {
    const { style } = entry
    style.webkitLineClamp = ''
    const isWhole = ENTRY_SIZES.some((size) => {
      style.fontSize = `calc(${size} * var(--point))`
      return entry.offsetHeight <= field.clientHeight
    })
    if (isWhole) return
    const lineHeight = ENTRY_LEADING * Number.parseFloat(getComputedStyle(entry).fontSize)
    style.webkitLineClamp = String(Math.max(1, Math.floor(field.clientHeight / lineHeight)))
  })
  observer.observe(field)
  return () => observer.disconnect()
}

function FieldContent(props: PageFieldProps & { value: unknown }) {
  const { field, value, signatureImages } = props
  const t = useTranslation()
  if (isRecord(value) && value.method === 'typed')
    return (
      <span
        ref={fitOnLine}
        className="hv-contract-typed"
        style={{ fontFamily: getSignatureFontFamily(value.font) }}
      >
        {textOf(value.text)}
      </span>
    )
  if (isRecord(value)) {
    const image = signatureImages?.[textOf(value.sha256)]
    if (image) return <img src={image} alt={t('Signature')} draggable={false} />
    return <span>{t('Signature image unavailable')}</span>
  }
  if (typeof value === 'boolean') return <span>{value ? '☑' : '☐'}</span>
  if (typeof value === 'string' || typeof value === 'number')
    return (
      <span key={value} ref={fitInField} className="hv-contract-entry" style={{ lineHeight: ENTRY_LEADING }}>
        {value}
      </span>
    )
  const name = field.type === 'checkbox' ? '☐' : nameOf(t, props)
  return <span>{field.required ? `${name} *` : name}</span>
}

type DragMode = 'move' | 'resize'

/** A pointer that holds a field, and where it took hold. */
interface Drag {
  mode: DragMode
  pointerId: number
  x: number
  y: number
  sheet: DOMRect
  hasMoved: boolean
}

function dragged({ x, y, width, height }: FieldBox, mode: DragMode, dx: number, dy: number): FieldBox {
  const moved = { x: x + dx, y: y + dy }
  const resized = { width: Math.min(1 - x, width + dx), height: Math.min(1 - y, height + dy) }
  return clampFieldGeometry({ x, y, width, height }, mode === 'move' ? moved : resized)
}

/** Shows a drag as it goes, and commits it once, so that it is one step to undo. */
function useFieldDrag({ field, onSelect, onEdit }: PageFieldProps) {
  const drag = useRef<Drag>(null)
  const [preview, setPreview] = useState<FieldBox | null>(null)
  /** Where the pointer has taken the field; null until it has really moved. */
  const follow = (held: Drag, { clientX, clientY }: PointerEvent) => {
    const [dx, dy] = [clientX - held.x, clientY - held.y]
    held.hasMoved ||= Math.hypot(dx, dy) >= DRAG_FROM_PX
    return held.hasMoved ? dragged(field, held.mode, dx / held.sheet.width, dy / held.sheet.height) : null
  }
  const end = (event: PointerEvent) => {
    if (drag.current?.pointerId !== event.pointerId) return
    // From the release itself: after a quick drag, the last move has not been drawn yet.
    const box = event.type === 'pointerup' && follow(drag.current, event)
    drag.current = null
    setPreview(null)
    if (box) onEdit?.(field.id, box)
  }
  const handlersFor = (mode: DragMode) => ({
    onPointerDown({ button, pointerId, clientX, clientY, currentTarget }: PointerEvent) {
      const sheet = currentTarget.closest('.hv-contract-sheet')?.getBoundingClientRect()
      if (button !== 0 || !sheet || drag.current) return
      onSelect?.(field.id)
      currentTarget.setPointerCapture(pointerId)
      drag.current = { mode, pointerId, x: clientX, y: clientY, sheet, hasMoved: false }
    },
    onPointerMove(event: PointerEvent) {
      if (drag.current?.pointerId === event.pointerId) setPreview(follow(drag.current, event))
    },
    onPointerUp: end,
    onPointerCancel: end,
    onLostPointerCapture: end,
  })
  return { box: preview ?? field, handlersFor }
}

/** A field on its page, in its role's color, with what its signer filled in. */
export function PageField(props: PageFieldProps) {
  const { field, editable, onSelect } = props
  const t = useTranslation()
  const { box, handlersFor } = useFieldDrag(props)
  const role = props.recipients?.find(({ roleId }) => roleId === field.roleId)
  const { values, isDraft } = props.signatures?.find(({ roleId }) => roleId === field.roleId) ?? {}
  const value = values && Object.hasOwn(values, field.id) ? values[field.id] : null
  const isEmpty = value === null || value === undefined
  const isSelected = props.selectedId === field.id
  const name = [nameOf(t, props), role?.name ?? t('Unassigned'), `${t('page')} ${field.page + 1}`].join(', ')
  const content = <FieldContent {...props} value={value} />
  const style = {
    left: `${box.x * 100}%`,
    top: `${box.y * 100}%`,
    width: `${box.width * 100}%`,
    height: `${box.height * 100}%`,
    '--role': role?.color ?? UNASSIGNED_COLOR,
  } as CSSProperties

  return (
    <div
      className="hv-contract-field"
      style={style}
      data-type={field.type}
      data-signed={(!editable && !isEmpty) || undefined}
      data-left-empty={(!editable && !isDraft && values && isEmpty) || undefined}
      data-others={(props.ownRoleId && props.ownRoleId !== field.roleId) || undefined}
      data-selected={isSelected || undefined}
      data-editable={editable || undefined}
    >
      {editable || onSelect ? (
        <button
          type="button"
          className="hv-contract-value focus-ring"
          aria-label={name}
          aria-pressed={isSelected}
          tabIndex={editable ? 0 : -1}
          onClick={(event) => onSelect?.(field.id, event.detail > 0)}
          {...(editable && handlersFor('move'))}
        >
          {content}
        </button>
      ) : (
        <figure className="hv-contract-value" aria-label={name}>
          {content}
        </figure>
      )}
      {editable && isSelected && (
        <button
          type="button"
          tabIndex={-1}
          className="hv-contract-handle"
          aria-label={t('Resize selected field')}
          {...handlersFor('resize')}
        />
      )}
    </div>
  )
}
