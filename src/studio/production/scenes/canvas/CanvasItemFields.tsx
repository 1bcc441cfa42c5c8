/*
 * Edits the selected box of a canvas by form instead of by pointer. The box is controlled from
 * outside: a field shows a value of `item` and reports a change with just the properties
 * concerned, which the parent merges. Stacking and removing concern the whole list, so they are
 * passed up as requests. A locked box keeps its words, order and removal open, while its place and
 * size are disabled.
 */
import { BringToFront, SendToBack, Trash2 } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { TextField } from '@/components/ui/TextField'
import { NumberField, SettingToggleRow } from '@/elements/editors/shared/controls'
import { useTranslation } from '@/lib/language/translate'
import type { SceneCanvasItem } from '@/stage/rules/scenes/sceneCanvas'
import { CANVAS_MIN_ITEM_SIZE, CANVAS_PLACEMENTS } from './canvasGeometry'

/**
 * Other kinds get no text field; of these four, only `lower_third` also has a subtitle, which is
 * stored in `title`.
 */
const KINDS_WITH_WORDS = ['text', 'lower_third', 'cta', 'qa']

interface CanvasItemFieldsProps {
  item: SceneCanvasItem
  onChange: (changes: Partial<SceneCanvasItem>) => void
  onStack: (to: 'front' | 'back') => void
  onRemove: () => void
}

/** The words, place and size of the selected box. */
export function CanvasItemFields({ item, onChange, onStack, onRemove }: CanvasItemFieldsProps) {
  const t = useTranslation()
  // The limits keep the box inside the stage, in percent, and depend on one another: with x 20 and
  // w 30, x may go up to 70 and w up to 80. `as const` keeps the names literal, so that
  // `item[name]` is typed as one of the four measures.
  const measures = [
    { name: 'x', label: 'X', min: 0, max: 100 - item.w },
    { name: 'y', label: 'Y', min: 0, max: 100 - item.h },
    { name: 'w', label: t('Width'), min: CANVAS_MIN_ITEM_SIZE, max: 100 - item.x },
    { name: 'h', label: t('Height'), min: CANVAS_MIN_ITEM_SIZE, max: 100 - item.y },
  ] as const
  // The lock toggle stands outside the disabled fieldset; inside it, a locked box could not be
  // unlocked again.
  return (
    <div className="flex flex-col gap-3">
      <TextField label={t('Label')} value={item.label} onChange={(label) => onChange({ label })} />
      {KINDS_WITH_WORDS.includes(item.type) && (
        <TextField label={t('Text')} value={item.text} onChange={(text) => onChange({ text })} />
      )}
      {item.type === 'lower_third' && (
        <TextField label={t('Subtitle')} value={item.title} onChange={(title) => onChange({ title })} />
      )}
      <fieldset disabled={item.locked} className="grid grid-cols-6 gap-2">
        {measures.map(({ name, ...field }) => (
          <NumberField
            key={name}
            {...field}
            unit="%"
            className="col-span-3"
            value={item[name]}
            onChange={(value) => onChange({ [name]: value })}
          />
        ))}
        {CANVAS_PLACEMENTS.map(({ id, label, box }) => (
          <Button
            key={id}
            variant="outline"
            size="sm"
            className="col-span-2"
            onClick={() => onChange(box(item))}
          >
            {t(label)}
          </Button>
        ))}
      </fieldset>
      <SettingToggleRow
        label={t('Lock in place')}
        checked={item.locked}
        onCheckedChange={(locked) => onChange({ locked })}
      />
      <div className="flex gap-2">
        <Button
          variant="outline"
          size="icon"
          aria-label={t('Bring to front')}
          title={t('Bring to front')}
          onClick={() => onStack('front')}
        >
          <BringToFront aria-hidden />
        </Button>
        <Button
          variant="outline"
          size="icon"
          aria-label={t('Send to back')}
          title={t('Send to back')}
          onClick={() => onStack('back')}
        >
          <SendToBack aria-hidden />
        </Button>
        <Button variant="ghost" className="ml-auto text-destructive" onClick={onRemove}>
          <Trash2 aria-hidden />
          {t('Remove')}
        </Button>
      </div>
    </div>
  )
}
