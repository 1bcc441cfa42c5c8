/*
 * Lets a host edit a draft of one scene's transition rule and hands the whole rule to the caller
 * on saving. The draft lives in the dialog's state; the chosen trigger decides whether the form
 * asks for an element or for a number of seconds. Stored ids are looked up anew in the current
 * lists on each render, so a choice whose target has gone counts as not made. Saving checks those
 * looked-up records rather than the ids, and only a rule that is switched on can be held back.
 */
import { ArrowRight } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { useAction } from '@/components/actions/useAction'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogFooter, DialogTitle } from '@/components/ui/Dialog'
import { Field } from '@/components/ui/Field'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '@/components/ui/Select'
import {
  NumberField,
  OptionCardGroup,
  SelectField,
  SettingToggleRow,
} from '@/elements/editors/shared/controls'
import { useTranslation } from '@/lib/language/translate'
import {
  readTransitionRule,
  transitionSeconds,
  type Scene,
  type SceneTransitionRule,
} from '@/stage/rules/scenes/scene'
import { TRANSITION_STYLES, TRANSITION_TRIGGERS } from './transitionChoices'

/**
 * Describes a picker that reports ids only. The caller filters the records and decides when a
 * missing choice is an error.
 */
interface RecordChoiceProps {
  label: string
  hint: string
  /** Shown if the list has no entries. */
  none: string
  /**
   * A falsy value means no error, so callers can pass a condition chained with && directly.
   */
  error: ReactNode
  records: readonly { id: string; name: string; is_draft?: boolean }[]
  /**
   * Expected to be the id of one of the records, or undefined while nothing is chosen; callers
   * pass the id of the record they found, not the stored one.
   */
  value: string | undefined
  onChange: (id: string) => void
}

/**
 * Shows a select over the records. The default for value keeps the select controlled while there
 * is no choice, so that the hint can appear.
 */
function RecordChoice({ label, hint, none, error, records, value = '', onChange }: RecordChoiceProps) {
  const t = useTranslation()
  // With no records the select is disabled, and an error is replaced by the none text: asking
  // people to choose would be no use when there is nothing to choose from.
  const isEmpty = records.length === 0
  return (
    <Field label={label} help={isEmpty && none} error={error && (isEmpty ? none : error)}>
      {(field) => (
        <Select value={value} disabled={isEmpty} onValueChange={onChange}>
          <SelectTrigger {...field}>
            <SelectValue placeholder={hint} />
          </SelectTrigger>
          <SelectContent>
            {records.map(({ id, name, is_draft }) => (
              <SelectItem key={id} value={id}>
                {name}
                {is_draft && (
                  <Badge variant="warning" className="ml-2">
                    {t('Draft')}
                  </Badge>
                )}
              </SelectItem>
            ))}
          </SelectContent>
        </Select>
      )}
    </Field>
  )
}

interface SceneTransitionDialogProps {
  scene: Scene
  scenes: readonly Scene[]
  /**
   * Elements of any type may be passed; the dialog narrows them to the kind that the trigger waits
   * for.
   */
  elements: readonly { id: string; name: string; type: string }[]
  /** The caller closes the dialog after saving. After a failure it stays open. */
  onSave: (changes: Pick<Scene, 'scheduled_transition'>) => Promise<void>
  onClose: () => void
}

/** Edits when a scene moves on by itself. A rule that is switched on must name its next scene and its element. */
export function SceneTransitionDialog({
  scene,
  scenes,
  elements,
  onSave,
  onClose,
}: SceneTransitionDialogProps) {
  const t = useTranslation()
  // Read once, when the dialog mounts. Later changes to the scene prop do not reach the draft, and
  // unmounting without saving drops it.
  const [rule, setRule] = useState(() => readTransitionRule(scene.scheduled_transition))
  // Set by an attempt to save, so the form shows no errors before the first one. Each error also
  // requires its own choice to be missing, and so disappears as soon as that choice is made.
  const [wasIncomplete, setWasIncomplete] = useState(false)
  // Merges at the top level only, so trigger_data is replaced as a whole. Changing the trigger
  // relies on this: it passes an empty trigger_data, and no element id or duration of the former
  // trigger lingers. It builds on the rule of this render, so put changes that belong together
  // into one call.
  const patch = (changes: Partial<SceneTransitionRule>) => setRule({ ...rule, ...changes })
  // Undefined for a trigger that waits for no element; the form then asks for seconds instead.
  const awaits = TRANSITION_TRIGGERS.find(({ value }) => value === rule.trigger_type)?.awaits
  const candidates = elements.filter(({ type }) => type === awaits?.kind)
  // Searches the candidates, not all elements, so an id whose element was deleted or is of another
  // kind gives undefined and must be chosen again.
  const element = candidates.find(({ id }) => id === rule.trigger_data.element_id)
  const next = scenes.find(({ id }) => id === rule.next_scene_id)
  const seconds = transitionSeconds(rule)
  // Summary for the time trigger, with a separate text for the singular: 1 gives "After 1 second",
  // 90 gives "After 90 seconds".
  const afterSeconds = seconds === 1 ? t('After 1 second') : t('After {count} seconds', { count: seconds })

  const save = useAction(async () => {
    // The element counts only if the trigger awaits one; a time rule needs just its next scene.
    const isComplete = next !== undefined && (element !== undefined || !awaits)
    setWasIncomplete(!isComplete)
    // A rule that is switched off is saved even when incomplete, so a host can always turn a
    // transition off, and the choices made so far are kept.
    if (isComplete || !rule.enabled) await onSave({ scheduled_transition: rule })
  })

  // Open for as long as it is mounted: closing only calls onClose, and the parent has to remove
  // the dialog.
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent aria-describedby={undefined} className="max-w-xl gap-4">
        <DialogTitle className="pr-8">{t('Schedule Scene Transition')}</DialogTitle>
        <div className="rounded-xl bg-muted px-3.5 py-2.5">
          <p className="text-xs text-muted-foreground">{t('Current Scene')}</p>
          <p className="truncate font-semibold">{scene.name}</p>
        </div>
        <SettingToggleRow
          label={t('Enable Auto-Transition')}
          description={t('Automatically switch to next scene')}
          checked={rule.enabled}
          onCheckedChange={(enabled) => patch({ enabled })}
        />
        {rule.enabled && (
          <>
            <OptionCardGroup
              label={t('Transition Trigger')}
              value={rule.trigger_type}
              options={TRANSITION_TRIGGERS.map(({ value, label, description, icon }) => ({
                value,
                icon,
                label: t(label),
                description: t(description),
              }))}
              onChange={(trigger_type) =>
                trigger_type !== rule.trigger_type && patch({ trigger_type, trigger_data: {} })
              }
            />
            {awaits ? (
              <RecordChoice
                label={t(awaits.label)}
                hint={t(awaits.hint)}
                none={t('No elements available')}
                error={wasIncomplete && !element && t('Choose the element to wait for.')}
                records={candidates}
                value={element?.id}
                onChange={(element_id) => patch({ trigger_data: { element_id } })}
              />
            ) : (
              <NumberField
                label={t('Duration (seconds)')}
                min={1}
                value={seconds}
                onChange={(typed) => patch({ trigger_data: { duration_seconds: Math.trunc(typed) } })}
              />
            )}
            <div className="grid gap-4 sm:grid-cols-2">
              <RecordChoice
                label={t('Transition To')}
                hint={t('Select next scene...')}
                none={t('Add another scene first.')}
                error={wasIncomplete && !next && t('Choose the next scene.')}
                records={scenes.filter(({ id }) => id !== scene.id)}
                value={next?.id}
                onChange={(next_scene_id) => patch({ next_scene_id })}
              />
              <SelectField
                label={t('Transition Style')}
                value={rule.transition_style}
                options={TRANSITION_STYLES.map(({ value, label }) => ({ value, label: t(label) }))}
                onChange={(transition_style) => patch({ transition_style })}
              />
            </div>
            {next && (
              <div className="rounded-xl border border-highlight/40 bg-primary/10 px-3.5 py-2.5 text-sm">
                <p className="flex items-center gap-2 font-medium">
                  <span className="truncate">{scene.name}</span>
                  <ArrowRight aria-hidden className="size-4 shrink-0 text-highlight" />
                  <span className="truncate">{next.name}</span>
                </p>
                <p className="text-xs text-muted-foreground">{awaits ? t(awaits.summary) : afterSeconds}</p>
              </div>
            )}
          </>
        )}
        <DialogFooter>
          <Button variant="outline" onClick={onClose}>
            {t('Cancel')}
          </Button>
          <Button disabled={save.isBusy} onClick={() => void save.run()}>
            {t('Save Schedule')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
