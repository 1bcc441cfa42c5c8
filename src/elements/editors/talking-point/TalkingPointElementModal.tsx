/*
 * Edits a talking point in two steps, message and look, beside a preview of the banner.
 * useElementDraft holds the draft, the current step and the save; the modal picks the step body
 * and passes it the draft and patch. Each edit patches the draft, which redraws both the controls
 * and the preview. The preview gets an adjusted copy, so its placeholder text and switched-off
 * timer never reach the saved element.
 */
import { Heading, MessageSquareText, PanelBottom, RectangleEllipsis, Subtitles } from 'lucide-react'
import { TextAreaField } from '@/components/ui/TextAreaField'
import {
  applyTalkingPointBrandKit,
  createTalkingPointDefaults,
  readTalkingPoint,
  talkingPointName,
  type TalkingPointPayload,
} from '@/elements/records/talkingPoint'
import { TalkingPointBanner } from '@/elements/stage/talking-point/TalkingPointBanner'
import { text, useTranslation } from '@/lib/language/translate'
import type { ElementEditorProps } from '../router/ElementEditorProps'
import {
  ColorInputField,
  EditorSection,
  NumberField,
  OptionCardGroup,
  SettingToggleRow,
} from '../shared/controls'
import { translateLabels } from '../shared/translateLabels'
import { useElementDraft } from '../shared/useElementDraft'
import { ElementWizardShell } from '../wizard/ElementWizardShell'

/**
 * The order matters: the modal shows MessageStep at index 0 and LookStep at any other index, so a
 * third entry here would need its own case there.
 */
const STEPS = [
  { id: 'message', label: text('Message'), description: text('Write your message') },
  { id: 'look', label: text('Look'), description: text('Choose how it looks') },
]
const STYLES = [
  {
    value: 'lower-third',
    icon: Subtitles,
    label: text('Lower Third'),
    description: text('A card near the bottom'),
  },
  { value: 'ribbon', icon: PanelBottom, label: text('Ribbon'), description: text('A band along the bottom') },
  { value: 'pill', icon: RectangleEllipsis, label: text('Pill'), description: text('Small and quiet') },
  { value: 'headline', icon: Heading, label: text('Headline'), description: text('Large, in the middle') },
] as const
/**
 * MessageStep puts one more choice in front of these, labeled None, which stores an icon value
 * that tests as false.
 */
const ICONS = ['💡', '📌', '🔥', '⭐', '✅', '🎯', '📣', '❓', '🎉']
/**
 * Besides its label, a preset holds exactly the two draft fields it sets. They are also valid CSS
 * property names, so LookStep can use one object both as the button's style and as the patch.
 */
const COLOR_PRESETS = [
  { label: text('Purple'), background: '#6a1fbf', color: '#ffffff' },
  { label: text('Green'), background: '#00c853', color: '#001233' },
  { label: text('Navy'), background: '#001233', color: '#ffffff' },
  { label: text('Blue'), background: '#2563eb', color: '#ffffff' },
  { label: text('Red'), background: '#dc2626', color: '#ffffff' },
  { label: text('Amber'), background: '#fbbf24', color: '#111827' },
  { label: text('White'), background: '#ffffff', color: '#111827' },
]
/**
 * Used when auto-hide is switched on, and again when the number typed rounds down to zero.
 */
const USUAL_HIDE_SECONDS = 5
/**
 * Shared by the icon and color buttons. The ring that marks the choice hangs on aria-pressed, so a
 * button using this must set that attribute to look selected.
 */
const CHOICE =
  'focus-ring grid h-11 min-w-11 place-items-center rounded-xl border bg-field ring-highlight ring-offset-background hover:bg-accent/60 aria-pressed:ring-2 aria-pressed:ring-offset-2'

interface StepProps {
  draft: TalkingPointPayload
  patch: (fields: Partial<TalkingPointPayload>) => void
}

/**
 * The text typed here is also where the element's name comes from on saving, which is why neither
 * step asks for a name.
 */
function MessageStep({ draft, patch }: StepProps) {
  const t = useTranslation()
  // Counts the raw text, spaces included, whereas the modal trims before it lets the user go on.
  // Three spaces read as 3 characters but still block the next step.
  const count = draft.text.length
  return (
    <>
      <TextAreaField
        label={t('What do you want to say?')}
        placeholder={t('Type your talking point message...')}
        help={count === 1 ? t('{count} character', { count }) : t('{count} characters', { count })}
        // oxlint-disable-next-line jsx-a11y/no-autofocus -- the dialog opens on its first field
        autoFocus
        value={draft.text}
        onChange={(typed) => patch({ text: typed })}
      />
      <OptionCardGroup
        label={t('Pick a style')}
        value={draft.style}
        options={translateLabels(t, STYLES)}
        onChange={(style) => patch({ style })}
      />
      <EditorSection title={t('Add an icon (optional)')}>
        <div className="flex flex-wrap gap-2">
          {['', ...ICONS].map((icon) => (
            <button
              key={icon}
              type="button"
              aria-pressed={icon === draft.icon}
              className={CHOICE}
              onClick={() => patch({ icon })}
            >
              {icon ? (
                <span className="text-xl">{icon}</span>
              ) : (
                <span className="px-3 text-sm">{t('None')}</span>
              )}
            </button>
          ))}
        </div>
      </EditorSection>
    </>
  )
}

/**
 * Presets and the two color inputs edit the same fields. A preset shows as pressed when both of
 * its colors equal the draft's exactly, so changing either color by hand releases it.
 */
function LookStep({ draft, patch }: StepProps) {
  const t = useTranslation()
  // The draft stores milliseconds and the controls speak in seconds, so 5 becomes 5000. Zero means
  // that auto-hide is off; there is no separate flag.
  const hideAfter = (seconds: number) => patch({ auto_hide_ms: seconds * 1000 })
  // The seconds field exists only while auto_hide_ms is above zero. Its input is rounded down, so
  // 7.9 gives 7000, and a result of 0 or NaN falls back to 5 seconds. Without that fallback, a
  // zero typed on the way to another number would turn the toggle off and remove the field.
  return (
    <>
      <EditorSection title={t('Quick color presets')}>
        <div className="flex flex-wrap gap-2">
          {COLOR_PRESETS.map(({ label, ...colors }) => (
            <button
              key={label}
              type="button"
              aria-label={t(label)}
              aria-pressed={colors.background === draft.background && colors.color === draft.color}
              className={`${CHOICE} text-sm font-bold`}
              style={colors}
              onClick={() => patch(colors)}
            >
              Aa
            </button>
          ))}
        </div>
      </EditorSection>
      <div className="grid gap-4 sm:grid-cols-2">
        <ColorInputField
          label={t('Background Color')}
          value={draft.background}
          onChange={(background) => patch({ background })}
        />
        <ColorInputField label={t('Text Color')} value={draft.color} onChange={(color) => patch({ color })} />
      </div>
      <SettingToggleRow
        label={t('Auto-hide')}
        description={t('Automatically dismiss after a set time')}
        checked={draft.auto_hide_ms > 0}
        onCheckedChange={(isOn) => hideAfter(isOn ? USUAL_HIDE_SECONDS : 0)}
      />
      {draft.auto_hide_ms > 0 && (
        <NumberField
          label={t('Hide after')}
          unit={t('seconds')}
          min={0}
          max={60}
          value={draft.auto_hide_ms / 1000}
          onChange={(seconds) => hideAfter(Math.floor(seconds) || USUAL_HIDE_SECONDS)}
        />
      )}
    </>
  )
}

/** Creates or edits a classic talking point. */
export default function TalkingPointElementModal(props: ElementEditorProps) {
  const t = useTranslation()
  // A new element has no value to read and starts from the defaults; an existing one is parsed by
  // readTalkingPoint. The brand kit function is handed to the hook, as no control here applies a
  // kit.
  const editor = useElementDraft(props, {
    read: (value) => (value ? readTalkingPoint(value) : createTalkingPointDefaults()),
    applyBrandKit: applyTalkingPointBrandKit,
  })
  const { draft, step } = editor
  // Both bodies take the same props, so the modal can render whichever one is picked through a
  // single element.
  const Step = step === 0 ? MessageStep : LookStep
  // Made for the preview alone. An empty message shows sample words, and auto_hide_ms is set to 0,
  // the off value, whatever the user chose. onSave spreads draft, not this copy.
  const sample = { ...draft, text: draft.text || t('Your message here...'), auto_hide_ms: 0 }
  // Going on from the first step needs text that is more than spaces; on the second step
  // canProceed is true whatever the text. The name is computed from the text at each save, so
  // editing the message renames the element.
  return (
    <ElementWizardShell
      {...editor.shell}
      title={editor.isEditing ? t('Edit Talking Point') : t('Create Talking Point')}
      icon={MessageSquareText}
      accentColor="#a855f7"
      steps={translateLabels(t, STEPS)}
      canProceed={step > 0 || draft.text.trim() !== ''}
      preview={<TalkingPointBanner talkingPoint={sample} />}
      previewMode="studio"
      onSave={() => editor.save({ ...draft, name: talkingPointName(draft.text) })}
    >
      <Step draft={draft} patch={editor.patch} />
    </ElementWizardShell>
  )
}
