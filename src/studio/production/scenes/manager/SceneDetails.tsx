/*
 * Draws the fields of an unfolded scene card and hands each change to the card's form. Type,
 * layout, color, background, elements and draft state are saved as soon as they are chosen, while
 * duration, group and notes go through typedField and wait until the field is left. The schedule
 * is not edited here: its button asks the card to open the dialog. Elements, draft state and
 * schedule appear only for a scene whose sessionKind is 'studio'.
 */
import { CalendarClock, Check } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { Textarea } from '@/components/ui/Textarea'
import { SelectField, SettingToggleRow } from '@/elements/editors/shared/controls'
import { useTranslation } from '@/lib/language/translate'
import type { Scene } from '@/stage/rules/scenes/scene'
import { UploadButton } from '../../panel/panelButtons'
import { SCENE_COLORS, SCENE_LAYOUT_CHOICES, SCENE_TYPES } from '../sceneChoices'
import { SceneElementsButton } from './sceneLinks'
import type { SceneDetailsForm } from './useSceneDetails'

/**
 * For controls that are not a single input to which a label could point. The visible text is a
 * plain span, so the group gets its accessible name from aria-label.
 */
const Labeled = ({ label, children }: { label: string; children: ReactNode }) => (
  <div role="group" aria-label={label} className="flex flex-col gap-2">
    <span className="text-sm leading-none font-medium">{label}</span>
    {children}
  </div>
)

/**
 * Offers the fixed colors and ticks the stored one. The tick follows the scene, so it moves when
 * the changed scene comes back from the library and not at the press itself. Pressing the ticked
 * color sends nothing, and a stored color outside SCENE_COLORS leaves every swatch unticked.
 */
function Swatches({ value, onChange }: { value: string; onChange: (color: string) => void }) {
  const t = useTranslation()
  return (
    <div className="grid grid-cols-8 gap-1.5 pointer-coarse:grid-cols-4">
      {SCENE_COLORS.map((hex) => (
        <button
          key={hex}
          type="button"
          aria-label={t('Use scene color {hex}', { hex })}
          aria-pressed={hex === value}
          className="focus-ring grid h-7 place-items-center rounded-md text-white pointer-coarse:h-11"
          style={{ backgroundColor: hex }}
          onClick={() => hex !== value && onChange(hex)}
        >
          {hex === value && <Check aria-hidden className="size-4" />}
        </button>
      ))}
    </div>
  )
}

/** Scrolls to the details of a card that is low in the list. */
const bringCardIntoSight = (details: HTMLElement | null) =>
  details?.closest('article')?.scrollIntoView({ block: 'nearest' })

interface SceneDetailsProps {
  /**
   * The typed fields take their defaultValue from it, so a newer scene coming in does not
   * overwrite what the host has typed.
   */
  scene: Scene
  /**
   * The same form that the card gives to its name field.
   */
  form: SceneDetailsForm
  onSchedule: () => void
}

/** All that can be set of a scene, apart from its name and canvas. */
export function SceneDetails({ scene, form: { save, typedField }, onSchedule }: SceneDetailsProps) {
  // Offered labels are translated at each render, but a stored value outside the list serves as
  // its own label, untranslated. A stored layout 'grid', for instance, would come seventh, after
  // the six of SCENE_LAYOUT_CHOICES.
  const t = useTranslation()
  /** A stored value that is not offered stays among the choices. */
  const choices = (offered: readonly { value: string; label: string }[], stored: string) => ({
    value: stored,
    options: [
      ...offered.map(({ value, label }) => ({ value, label: t(label) })),
      ...(offered.some(({ value }) => value === stored) ? [] : [{ value: stored, label: stored }]),
    ],
  })
  // bringCardIntoSight is a constant of the module, so React calls it when the details appear and
  // not at each render; an inline function would scroll again after every change. The duration is
  // cleaned when read, as min does not stop typed values: '-5' and 'abc' give 0, '90' gives 90. An
  // upload sets background and thumbnail in one save, so the two stay the same picture. The status
  // switch shows the opposite of is_draft: on means live.
  return (
    <div ref={bringCardIntoSight} className="flex flex-col gap-3.5 border-t p-3 motion-safe:animate-fade-in">
      <SelectField
        label={t('Type')}
        {...choices(SCENE_TYPES, scene.type || 'teaching')}
        onChange={(type) => void save({ type })}
      />
      <SelectField
        label={t('Layout')}
        {...choices(SCENE_LAYOUT_CHOICES, scene.layout_preset)}
        onChange={(layout_preset) => void save({ layout_preset })}
      />
      <div className="grid grid-cols-[6.25rem_1fr] gap-2">
        <Field label={t('Duration (sec)')}>
          {(field) => (
            <Input
              {...field}
              type="number"
              min={0}
              {...typedField('duration_sec', (typed) => Math.max(0, Number(typed) || 0))}
            />
          )}
        </Field>
        <Field label={t('Group')}>
          {(field) => (
            <Input {...field} placeholder={t('e.g. Intro, Content')} {...typedField('group', String)} />
          )}
        </Field>
      </div>
      <Labeled label={t('Color')}>
        <Swatches value={scene.color} onChange={(color) => void save({ color })} />
      </Labeled>
      <Labeled label={t('Background')}>
        <UploadButton
          label={scene.background_url ? t('Change background') : t('Upload')}
          accept="image/*,video/*"
          onUploaded={(url) => save({ background_url: url, thumbnail_url: url })}
        />
      </Labeled>
      {scene.sessionKind === 'studio' && (
        <>
          <Labeled label={t('Active Elements')}>
            <SceneElementsButton
              scene={scene}
              onSave={(active_element_ids) => save({ active_element_ids })}
            />
          </Labeled>
          <SettingToggleRow
            label={t('Scene Status')}
            description={scene.is_draft ? t('Draft Mode') : t('Live Mode')}
            checked={!scene.is_draft}
            onCheckedChange={(isLive) => void save({ is_draft: !isLive })}
          />
          <Labeled label={t('Auto Transition')}>
            <Button variant="outline" onClick={onSchedule}>
              <CalendarClock aria-hidden />
              {scene.scheduled_transition?.enabled ? t('Edit Schedule') : t('Add Schedule')}
            </Button>
          </Labeled>
        </>
      )}
      <Field label={t('Notes')}>
        {(field) => (
          <Textarea
            {...field}
            rows={2}
            placeholder={t('Optional...')}
            {...typedField('description', String)}
          />
        )}
      </Field>
    </div>
  )
}
