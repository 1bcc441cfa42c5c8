/*
 * Edits the ordered segments of a wheel, as rewards or as viewers. The parent owns the list: a row
 * reports the fields that changed, the list puts them into a copy and hands the whole new array to
 * `onChange`. The one thing a row keeps for itself is the weight as it is being typed.
 */
import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { numberOf } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { Input } from '@/components/ui/Input'
import { useTranslation } from '@/lib/language/translate'
import { SPIN_WHEEL_PRIMARY_COLOR } from '../../records/spinWheelPresets'
import {
  MAX_WHEEL_SEGMENTS,
  type SpinWheelSegment,
  type WheelOutcomeMode,
} from '../../records/wheel/spinWheel'
import { createWheelSegment } from '../../records/wheel/wheelDraft'
import { ColorSwatchInput, EditorSection } from '../shared/controls'

interface SegmentRowProps {
  segment: SpinWheelSegment
  number: number
  isReward: boolean
  onChange: (fields: Partial<SpinWheelSegment>) => void
  /**
   * Left out when the segment has to stay, which disables the remove button.
   */
  onRemove?: () => void
}

function SegmentRow({ segment, number, isReward, onChange, onRemove }: SegmentRowProps) {
  const t = useTranslation()
  // The raw text of the weight box during typing, null otherwise. Without it, the stored number
  // would overwrite the text at each key. Typing 0 shows 0 while 1 is stored; on leaving the box,
  // the text is dropped and the stored 1 appears. An empty string counts as typed text, since `??`
  // gives way to null but not to it.
  const [typedWeight, setTypedWeight] = useState<string | null>(null)
  const weightLabel = segment.label.trim()
    ? t('{name} weight', { name: segment.label })
    : t('Segment {number} weight', { number })
  // Called as a plain function, not rendered as a component. A component defined in here would be
  // a new type on each render, so React would remount the input and the focus would be lost while
  // typing.
  const textInput = (field: 'label' | 'description' | 'code', placeholder: string) => (
    <Input
      aria-label={`${placeholder} ${number}`}
      placeholder={placeholder}
      value={segment[field] ?? ''}
      onChange={({ target }) => onChange({ [field]: target.value })}
    />
  )
  // A segment without a color shows the wheel's primary color, which is not stored until the host
  // picks one. The code box appears for rewards alone; switching it off does not clear a code
  // already in the segment.
  return (
    <li className="flex flex-col gap-2 rounded-xl border p-2.5">
      <div className="flex items-center gap-2">
        <ColorSwatchInput
          label={t('Segment {number} color', { number })}
          value={segment.color || SPIN_WHEEL_PRIMARY_COLOR}
          onChange={(color) => onChange({ color })}
        />
        {textInput('label', isReward ? t('Reward label') : t('Viewer name'))}
        <Input
          type="number"
          min={1}
          max={20}
          title={weightLabel}
          aria-label={weightLabel}
          className="w-16 shrink-0 tabular-nums"
          value={typedWeight ?? segment.weight}
          onChange={({ target }) => {
            setTypedWeight(target.value)
            // Keeps the stored weight at 1 or more while the box may briefly show less.
            onChange({ weight: Math.max(1, numberOf(target.value)) })
          }}
          onBlur={() => setTypedWeight(null)}
        />
        <Button
          variant="ghost"
          size="icon"
          aria-label={t('Remove segment {number}', { number })}
          disabled={!onRemove}
          onClick={onRemove}
        >
          <Trash2 aria-hidden />
        </Button>
      </div>
      <div className="flex gap-2 max-sm:flex-col">
        {textInput('description', t('Short description'))}
        {isReward && textInput('code', t('Coupon or reward code'))}
      </div>
    </li>
  )
}

interface SegmentListProps {
  label: string
  items: SpinWheelSegment[]
  mode: WheelOutcomeMode
  onChange: (items: SpinWheelSegment[]) => void
}

/** The segments of a wheel, each with its color and its weight. */
export function SpinWheelSegmentList({ label, items, mode, onChange }: SegmentListProps) {
  const t = useTranslation()
  // The list's length before adding serves as the index of the new segment: with three present, it
  // is made for index 3. Adding is not stopped at `MAX_WHEEL_SEGMENTS`; the note below then tells
  // the host how many are on the wheel.
  const add = (
    <Button
      variant="outline"
      size="sm"
      onClick={() => onChange([...items, createWheelSegment(mode, items.length, t)])}
    >
      <Plus aria-hidden />
      {t('Add segment')}
    </Button>
  )
  // Removal is offered from three segments up, so this list never takes a wheel below two. Rows
  // are keyed by the segment's id, not its position, so a half-typed weight stays with its own
  // segment when another one is removed.
  return (
    <EditorSection title={label} description={t('At least two labeled segments are required.')} action={add}>
      {mode === 'rewards' && (
        <p className="text-xs text-muted-foreground">
          {t('A checkout takes a code only once you add it to that checkout’s discount codes.')}
        </p>
      )}
      {items.length > MAX_WHEEL_SEGMENTS && (
        <p role="status" className="text-xs font-medium text-stage-warning">
          {t('Only the first {count} segments are on the wheel.', { count: MAX_WHEEL_SEGMENTS })}
        </p>
      )}
      <ol className="flex flex-col gap-2">
        {items.map((segment, index) => (
          <SegmentRow
            key={segment.id}
            segment={segment}
            number={index + 1}
            isReward={mode === 'rewards'}
            onChange={(fields) => onChange(items.with(index, { ...segment, ...fields }))}
            onRemove={items.length > 2 ? () => onChange(items.toSpliced(index, 1)) : undefined}
          />
        ))}
      </ol>
    </EditorSection>
  )
}
