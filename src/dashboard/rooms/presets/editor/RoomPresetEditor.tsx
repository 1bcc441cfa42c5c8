/*
 * Runs the dialog that makes a new preset or changes an existing one. `usePresetEditor` owns the
 * state, namely the draft, the untouched object it is compared with, the step and the form, while
 * the components show it and call back. Control goes from the category step, which writes defaults
 * into the draft, to the settings form, whose submit checks the draft, saves it and then closes.
 * Closing by hand passes through the guard for unsaved work, whereas a successful save closes
 * directly.
 */
import { useState } from 'react'
import { changePreset, type PresetChanges } from '@protocol/presets/presetDefaults'
import {
  createBlankRoomPreset,
  PRESET_CATEGORIES,
  type PresetCategory,
  type RoomPreset,
} from '@protocol/presets/roomPreset'
import { Form } from '@/components/forms/Form'
import { useForm } from '@/components/forms/useForm'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'
import { Button } from '@/components/ui/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/components/ui/Dialog'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { TextAreaField } from '@/components/ui/TextAreaField'
import { TextField } from '@/components/ui/TextField'
import { text, useTranslation } from '@/lib/language/translate'
import { RecordSelect } from '../../editor/RecordSelect'
import type { Room } from '../../room'
import { CATEGORY_LOOKS } from '../presetLabels'
import { applyCategoryDefaults, LONGEST_PRESET_NAME } from '../presetRules'
import { PresetCategoryCard } from './editorPieces'
import { PresetSettings } from './PresetSettings'

/**
 * With neither preset given, the editor starts from a blank one at the category step. If both are
 * given, `template` is the one that is edited.
 */
export interface RoomPresetEditorProps {
  /** The preset that is changed. */
  template?: RoomPreset
  /** What a new preset starts from. */
  initialData?: RoomPreset
  /**
   * Offered in the brand kit select. The preset keeps the chosen id, or null when nothing is
   * chosen.
   */
  brandKits: readonly Room[]
  /**
   * Has to reject when saving fails, because the dialog closes as soon as this promise resolves.
   */
  onSave: (preset: RoomPreset) => Promise<unknown>
  /**
   * The owner must unmount the editor in response, since the dialog inside is permanently `open`.
   */
  onClose: () => void
}

/** "defaults" is the settings step, just after a category's defaults were written. */
type Step = 'category' | 'defaults' | 'settings'

function usePresetEditor({ template, initialData, onSave, onClose }: RoomPresetEditorProps) {
  const form = useForm()
  // The initializer runs on the first render alone, so presets passed in later do not reach an
  // editor that is already open.
  const [untouched, setUntouched] = useState(() => template ?? initialData ?? createBlankRoomPreset())
  // Starts as the very same object as `untouched`; the check for unsaved work compares identity,
  // not content.
  const [draft, setDraft] = useState(untouched)
  // A preset that was handed in already has its category, so the first step is skipped.
  const [step, setStep] = useState<Step>(template || initialData ? 'settings' : 'category')
  // A preset from `initialData` counts as unsaved from the start, even if nobody touches it.
  return {
    form,
    draft,
    step,
    setStep,
    hasUnsavedWork: draft !== untouched || initialData !== undefined,
    // The updater form lets several changes in a row build on each other instead of on the draft
    // of the last render.
    change: (changes: PresetChanges) => setDraft((now) => changePreset(now, changes)),
    chooseCategory(category: PresetCategory) {
      // The note about applied defaults is left out when the category stays the same or is
      // `custom`. From `webinar` to `podcast` the step is "defaults"; from `webinar` to `webinar`
      // it is "settings".
      setStep(category === draft.category || category === 'custom' ? 'settings' : 'defaults')
      // Computed once, outside an updater, because the same object may go into both states. Two
      // separate results would not be identical, and the draft would count as unsaved.
      const next = applyCategoryDefaults(draft, category)
      setDraft(next)
      // A category's defaults alone are not unsaved work.
      if (draft === untouched) setUntouched(next)
    },
    // The checks stop at the first failure, so one message is reported at a time and `onSave` is
    // not reached.
    save() {
      // A name of spaces alone becomes empty and is refused. The trimmed name is what gets saved,
      // while the draft keeps what was typed.
      const name = draft.name.trim()
      if (!name) return form.report({ field: 'name', message: text('Give the preset a name.') })
      // An emptied seats field is stored as 0, so this catches a blank field too.
      if (draft.advanced_settings.max_participants < 1)
        return form.report({ field: 'seats', message: text('Allow at least one person.') })
      // `onClose` follows only a successful save, so a failed one leaves the dialog open with its
      // draft. It is called without the guard, because the draft may still differ from `untouched`
      // here.
      void form.run(() => onSave({ ...draft, name }).then(onClose))
    },
  }
}

/**
 * Gets the editor as a prop instead of calling the hook, because the draft has to outlive this
 * form, which is unmounted when the user goes back to the category step.
 */
function PresetForm({
  editor,
  brandKits,
  onClose,
}: Pick<RoomPresetEditorProps, 'brandKits' | 'onClose'> & { editor: ReturnType<typeof usePresetEditor> }) {
  const t = useTranslation()
  const { form, draft, change } = editor
  // Keeps digits only: "1,200" becomes 1200. An empty text becomes 0, which is shown as blank
  // rather than as "0", so that the field can be cleared while typing.
  const capacityField = (
    <Field label={t('Maximum participants')} error={form.errorOf('seats')}>
      {(field) => (
        <Input
          {...field}
          name="seats"
          inputMode="numeric"
          maxLength={6}
          className="h-11"
          value={draft.advanced_settings.max_participants || ''}
          onChange={({ target }) =>
            change({ advanced_settings: { max_participants: Number(target.value.replaceAll(/\D/g, '')) } })
          }
        />
      )}
    </Field>
  )
  // The footer sits inside the form so that its submit button triggers `editor.save`. Cancel calls
  // the dialog's guarded `close`, not the owner's `onClose`.
  return (
    <Form form={form} onSubmit={editor.save}>
      <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
        <TextField
          label={t('Preset name')}
          error={form.errorOf('name')}
          name="name"
          autoComplete="off"
          maxLength={LONGEST_PRESET_NAME}
          value={draft.name}
          onChange={(typed) => change({ name: typed })}
        />
        <Field label={t('Brand kit')}>
          {(field) => (
            <RecordSelect
              {...field}
              records={brandKits}
              placeholder={t('Select brand kit')}
              value={draft.brand_kit_id ?? ''}
              onChange={(id) => change({ brand_kit_id: id || null })}
            />
          )}
        </Field>
        <TextAreaField
          label={t('Description')}
          className="sm:col-span-2"
          rows={2}
          maxLength={1000}
          value={draft.description}
          onChange={(value) => change({ description: value })}
        />
      </div>
      <PresetSettings draft={draft} change={change} capacityField={capacityField} />
      <DialogFooter className="sticky bottom-0 -mx-6 flex-row justify-end border-t bg-popover px-6 py-4">
        <Button type="button" variant="outline" disabled={form.isBusy} onClick={onClose}>
          {t('Cancel')}
        </Button>
        <Button type="submit" disabled={form.isBusy}>
          {form.isBusy ? t('Saving...') : t('Save preset')}
        </Button>
      </DialogFooter>
    </Form>
  )
}

/** The dialog in which a preset is made or changed: first its category, then its settings. Open while it is mounted. */
export function RoomPresetEditor(props: RoomPresetEditorProps) {
  const { template, brandKits, onClose } = props
  const t = useTranslation()
  const editor = usePresetEditor(props)
  const { form, draft, step } = editor
  const leave = useUnsavedWork(editor.hasUnsavedWork)
  // Nothing closes the dialog while the form is busy; otherwise `leave` gets `onClose` to run. As
  // the dialog is held open, a change of its open state can only be a wish to close.
  const close = () => form.isBusy || void leave(onClose)
  const category = t(CATEGORY_LOOKS[draft.category].label)
  const line = {
    category: t('What kind of room is it for?'),
    defaults: t('{category} defaults applied. Change whatever you like.', { category }),
    settings: category,
  }[step]
  // An interaction outside is cancelled while there is unsaved work, so a stray click does not
  // start closing. The draft survives the new `key` of each step because its state lives in the
  // hook above the content.
  return (
    <Dialog open onOpenChange={close}>
      <DialogContent
        // Each step starts at its top, with the focus inside.
        key={step}
        className="max-w-3xl pb-0"
        onInteractOutside={(event) => editor.hasUnsavedWork && event.preventDefault()}
      >
        <DialogHeader>
          <DialogTitle>{template ? t('Edit preset') : t('New preset')}</DialogTitle>
          <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
            <DialogDescription>{line}</DialogDescription>
            {step !== 'category' && (
              <Button variant="outline" size="sm" onClick={() => editor.setStep('category')}>
                {t('Change type')}
              </Button>
            )}
          </div>
        </DialogHeader>
        {step === 'category' ? (
          <div className="grid grid-cols-1 gap-2 pb-6 sm:grid-cols-2 md:grid-cols-3">
            {PRESET_CATEGORIES.map((key, index) => (
              <PresetCategoryCard
                key={key}
                category={key}
                index={index}
                selected={key === draft.category}
                onChoose={() => editor.chooseCategory(key)}
              />
            ))}
          </div>
        ) : (
          <PresetForm editor={editor} brandKits={brandKits} onClose={close} />
        )}
      </DialogContent>
    </Dialog>
  )
}
