/*
 * Builds the form steps of the timer editor: what to count, how it looks, and what it does while
 * running and at zero. Each step reads the current draft from the editor it is given and writes
 * changes straight back through patch or patchGroup, keeping no state of its own. The timer type
 * chosen in the first step decides which fields appear there and in the behavior step. Most
 * settings live in the draft's config group and are written through one shared setter, while the
 * name and the type sit at the top of the draft.
 */
import { CalendarClock, Hourglass, Timer } from 'lucide-react'
import { TextField } from '@/components/ui/TextField'
import { TIMER_POSITIONS, type TimerDraft } from '@/elements/records/timer/timer'
import { text, useTranslation } from '@/lib/language/translate'
import { getBrowserTimeZone } from '@/lib/time/timeZones'
import {
  ColorInputField,
  EditorSection,
  NumberField,
  OptionCardGroup,
  SelectField,
  SettingSliderRow,
  SettingToggleRow,
} from '../shared/controls'
import { translateLabels } from '../shared/translateLabels'
import type { ElementDraft } from '../shared/useElementDraft'

/**
 * The values become the draft's timer_type, and the steps below compare against these exact
 * strings to decide which fields to show. The const assertion keeps them as literal types instead
 * of plain strings.
 */
const TYPES = [
  {
    value: 'countdown_duration',
    icon: Hourglass,
    label: text('Countdown Timer'),
    description: text('Counts down from a length of time'),
  },
  {
    value: 'countdown_datetime',
    icon: CalendarClock,
    label: text('Countdown to Date'),
    description: text('Counts down to a day and time'),
  },
  { value: 'countup', icon: Timer, label: text('Count-Up Timer'), description: text('Counts up from zero') },
] as const
/**
 * The labels are sample readouts and so are not wrapped in text(), unlike the descriptions. The
 * first two show the same five minutes, and the third adds two days to show where the day count
 * stands.
 */
const FORMATS = [
  { value: 'MM_SS', label: '05:00', description: text('Minutes') },
  { value: 'HH_MM_SS', label: '00:05:00', description: text('Hours') },
  { value: 'D_HH_MM_SS', label: '2d 00:05:00', description: text('Days') },
]
const SIZES = [
  { value: 'small', label: text('Small') },
  { value: 'medium', label: text('Medium') },
  { value: 'large', label: text('Large') },
]
const TIMER_ENTRY_ANIMATIONS = [
  { value: 'fade', label: text('Fade') },
  { value: 'slide', label: text('Slide') },
  { value: 'zoom', label: text('Zoom') },
  { value: 'bounce', label: text('Bounce') },
]
/**
 * Offered only when a timer can come to rest at zero: BehaviorStep hides this choice for a
 * count-up and for a countdown that loops.
 */
const ZERO_ACTIONS = [
  { value: 'hide', label: text('Hide'), description: text('The timer leaves the stage') },
  { value: 'stay', label: text('Stay'), description: text('The timer stays at zero') },
]

interface StepProps {
  editor: ElementDraft<TimerDraft>
}

/**
 * Takes the editor, then a field, then a value, so that set('size') can be passed directly as an
 * onChange handler. The Field type parameter ties the value to the chosen field, so a boolean
 * cannot be written to a text setting. Only the named field is sent to patchGroup.
 */
const setterOf =
  ({ patchGroup }: StepProps['editor']) =>
  <Field extends keyof TimerDraft['config']>(field: Field) =>
  (value: TimerDraft['config'][Field]) =>
    patchGroup('config', { [field]: value })

/**
 * Shows inputs to match the type: minutes and seconds for a duration, date and time for a moment,
 * and neither for a count-up. Minutes and seconds are rounded down before they are stored, so
 * typing 2.7 minutes stores 2. Seconds stop at 59 because whole minutes have their own field,
 * which goes up to 99,999. Fields that are hidden by a change of type are not cleared here.
 */
export function TimeStep({ editor }: StepProps) {
  const t = useTranslation()
  const { name, timer_type: type, config } = editor.draft
  const set = setterOf(editor)
  // Shown as help under the time field, so that the host knows which zone the typed time is shown
  // against.
  const zone = getBrowserTimeZone()
  return (
    <>
      <TextField
        label={t('Element name')}
        placeholder={t('e.g., Coffee Break')}
        // oxlint-disable-next-line jsx-a11y/no-autofocus -- the dialog opens on its first field
        autoFocus
        maxLength={100}
        value={name}
        onChange={(typed) => editor.patch({ name: typed })}
      />
      <OptionCardGroup
        label={t('Timer type')}
        columns={1}
        value={type}
        options={translateLabels(t, TYPES)}
        onChange={(timer_type) => editor.patch({ timer_type })}
      />
      {type === 'countdown_duration' && (
        <div className="grid grid-cols-2 gap-4">
          <NumberField
            label={t('Minutes')}
            min={0}
            max={99_999}
            value={config.durationMinutes}
            onChange={(minutes) => set('durationMinutes')(Math.floor(minutes))}
          />
          <NumberField
            label={t('Seconds')}
            min={0}
            max={59}
            value={config.durationSecondsInput}
            onChange={(seconds) => set('durationSecondsInput')(Math.floor(seconds))}
          />
        </div>
      )}
      {type === 'countdown_datetime' && (
        <div className="grid grid-cols-2 items-start gap-4">
          <TextField label={t('Date')} type="date" value={config.targetDate} onChange={set('targetDate')} />
          <TextField
            label={t('Time')}
            type="time"
            help={zone}
            value={config.targetTime}
            onChange={set('targetTime')}
          />
        </div>
      )}
    </>
  )
}

/**
 * Choosing a format writes two settings in one patch, so that they cannot drift apart: showHours
 * is true for HH_MM_SS and false for the other two, including D_HH_MM_SS. The label's text field
 * appears only while the label is switched on, and switching it off leaves the typed text in the
 * draft.
 */
export function LookStep({ editor }: StepProps) {
  const t = useTranslation()
  const { config } = editor.draft
  const set = setterOf(editor)
  // Makes the value and onChange props for one theme color, ready to spread into a
  // ColorInputField.
  const color = (field: keyof typeof config.theme) => ({
    value: config.theme[field],
    // The theme is an object inside config and is written as one value, so the other colors must
    // be copied along. Sending only the changed color would drop the rest from the new theme
    // object.
    onChange: (value: string) => set('theme')({ ...config.theme, [field]: value }),
  })
  // The positions come from the timer record, so the choices here follow that list. The id is
  // widened to string to give the select plain string values.
  const positions = TIMER_POSITIONS.map(({ id, label }) => ({ value: id as string, label: t(label) }))
  return (
    <>
      <OptionCardGroup
        label={t('Format')}
        columns={3}
        value={config.format}
        options={translateLabels(t, FORMATS)}
        onChange={(format) => editor.patchGroup('config', { format, showHours: format === 'HH_MM_SS' })}
      />
      <div className="grid gap-4 sm:grid-cols-3">
        <SelectField
          label={t('Size')}
          value={config.size}
          options={translateLabels(t, SIZES)}
          onChange={set('size')}
        />
        <SelectField
          label={t('Position')}
          value={config.position}
          options={positions}
          onChange={set('position')}
        />
        <SelectField
          label={t('Entrance')}
          value={config.animation}
          options={translateLabels(t, TIMER_ENTRY_ANIMATIONS)}
          onChange={set('animation')}
        />
        <ColorInputField label={t('Background')} {...color('backgroundColor')} />
        <ColorInputField label={t('Text')} {...color('textColor')} />
        <ColorInputField label={t('Border')} {...color('borderColor')} />
      </div>
      <SettingToggleRow
        label={t('Show label')}
        description={t('A short line beside the digits')}
        checked={config.showLabel}
        onCheckedChange={set('showLabel')}
      />
      {config.showLabel && (
        <TextField
          label={t('Label')}
          placeholder={t('e.g., Back in')}
          maxLength={60}
          value={config.labelText}
          onChange={set('labelText')}
        />
      )}
    </>
  )
}

/**
 * Keeps red at or below amber, since time left falls through the amber mark first. Whichever
 * slider moves pushes the other along when they would cross. With amber at 50 and red at 20,
 * moving amber to 10 stores 10 for both, and moving red to 60 stores 60 for both. Moving amber to
 * 30 leaves red at 20.
 */
function Urgency({ editor }: StepProps) {
  const t = useTranslation()
  const { urgencyColors, warningThresholds } = editor.draft.config
  const { yellow, red } = warningThresholds
  const set = setterOf(editor)
  // The thresholds are written as one object, so both sliders must supply yellow and red each
  // time.
  const setThresholds = set('warningThresholds')
  return (
    <>
      <SettingToggleRow
        label={t('Urgency colors')}
        description={t('Turns amber, then red, as time runs out')}
        checked={urgencyColors}
        onCheckedChange={set('urgencyColors')}
      />
      {urgencyColors && (
        <div className="grid gap-4 sm:grid-cols-2">
          <SettingSliderRow
            label={t('Amber at')}
            unit="%"
            min={1}
            max={90}
            value={yellow}
            onChange={(value) => setThresholds({ yellow: value, red: Math.min(red, value) })}
          />
          <SettingSliderRow
            label={t('Red at')}
            unit="%"
            min={1}
            max={90}
            value={red}
            onChange={(value) => setThresholds({ red: value, yellow: Math.max(yellow, value) })}
          />
        </div>
      )}
    </>
  )
}

/**
 * Settings that make no sense for the chosen type are hidden, not reset. A count-up keeps only the
 * automatic start, a countdown to a date adds the action at zero and the urgency colors, and a
 * countdown from a duration can also loop.
 */
export function BehaviorStep({ editor }: StepProps) {
  const t = useTranslation()
  const { timer_type: type, config } = editor.draft
  const set = setterOf(editor)
  const canLoop = type === 'countdown_duration'
  // The type is checked as well as the flag, because loopOnZero can remain true in the draft after
  // the type has changed. Without that check, a countdown to a date could lose its choice of what
  // happens at zero.
  const loops = canLoop && config.loopOnZero
  return (
    <EditorSection title={t('Behavior')}>
      <SettingToggleRow
        label={t('Start automatically')}
        description={t('Runs as soon as it goes on stage')}
        checked={config.autoStartOnShow}
        onCheckedChange={set('autoStartOnShow')}
      />
      {canLoop && (
        <SettingToggleRow
          label={t('Loop')}
          description={t('Starts again when it reaches zero')}
          checked={config.loopOnZero}
          onCheckedChange={set('loopOnZero')}
        />
      )}
      {type !== 'countup' && !loops && (
        <OptionCardGroup
          label={t('At zero')}
          value={config.actionOnZero}
          options={translateLabels(t, ZERO_ACTIONS)}
          onChange={set('actionOnZero')}
        />
      )}
      {type !== 'countup' && <Urgency editor={editor} />}
    </EditorSection>
  )
}
