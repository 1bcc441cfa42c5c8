/*
 * Renders the inputs for one RTMP destination, each text field with a chip that tells its state.
 * The values belong to the caller: an edit is passed up as a partial form, and the states are
 * worked out again by `checkRtmpForm` at the next render. Only whether the key is readable is kept
 * here. The ids of the inputs are derived from the field names, which lets `focusRtmpField` reach
 * them from outside the component.
 */
import { Check } from 'lucide-react'
import { type ChangeEvent, type ReactNode, useState } from 'react'
import { STREAM_KEY_FIELD_ATTRIBUTES } from '@/components/fields/streamKeyFieldAttributes'
import { StreamKeyInput } from '@/components/fields/StreamKeyInput'
import { RevealKeyButton } from '@/components/streaming/RevealKeyButton'
import { Badge } from '@/components/ui/Badge'
import { FieldErrorText } from '@/components/ui/FieldErrorText'
import { Input } from '@/components/ui/Input'
import { Label } from '@/components/ui/Label'
import { SwitchRow } from '@/components/ui/SwitchRow'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { checkRtmpForm, type FieldState, type RtmpDestinationForm, type RtmpField } from './rtmpForm'

/**
 * Holds an entry for each `FieldState`; a new state needs one too. The table stands outside a
 * component, where the translation hook cannot be called, so the chip translates the label when it
 * renders.
 */
const CHIPS = {
  needed: { label: text('Needed'), variant: 'warning' },
  check: { label: text('Check this'), variant: 'destructive' },
  filled: { label: text('Filled'), variant: 'success' },
  saved: { label: text('Saved'), variant: 'success' },
  optional: { label: text('Optional'), variant: 'outline' },
} as const

/**
 * Gives "rtmp-destination-rtmpUrl" for `rtmpUrl`. Label, input and `focusRtmpField` must agree on
 * it, and it is unique only while a single editor is on the page.
 */
const idOf = (field: RtmpField) => `rtmp-destination-${field}`

/** Leads the host to a field of the editor. */
export function focusRtmpField(field: RtmpField): void {
  // Null while the fields are not mounted; the calls below then do nothing.
  const input = document.getElementById(idOf(field)) as HTMLInputElement | null
  // Focusing would make the browser jump to the input at once, which would spoil the smooth
  // scrolling below.
  input?.focus({ preventScroll: true })
  // The name of a draft is a suggestion, so it is selected and the first key typed replaces it.
  if (field === 'label') input?.select()
  input?.scrollIntoView({ behavior: 'smooth', block: 'center' })
}

/**
 * The tick follows the variant and not the state, so "Filled" and "Saved" both get it.
 */
function FieldStateChip({ state }: { state: FieldState }) {
  const t = useTranslation()
  const { label, variant } = CHIPS[state]
  return (
    <Badge variant={variant}>
      {variant === 'success' && <Check aria-hidden />}
      {t(label)}
    </Badge>
  )
}

interface RowProps {
  field: RtmpField
  label: string
  state: FieldState
  hint?: string
  /**
   * Sits at the right end of the label's line.
   */
  action?: ReactNode
  /**
   * Has to contain the input with the id `idOf(field)`, since the label points to it.
   */
  children: ReactNode
}

function Row({ field, label, state, hint, action, children }: RowProps) {
  // The line of the label has a fixed height, so the input below does not move when the action
  // appears.
  return (
    <div className="flex flex-col gap-1.5">
      <div className="flex h-6 items-center gap-2">
        <Label htmlFor={idOf(field)}>{label}</Label>
        <FieldStateChip state={state} />
        <span className="ml-auto">{action}</span>
      </div>
      {hint && <p className="text-xs text-muted-foreground">{hint}</p>}
      {children}
    </div>
  )
}

interface RtmpFieldsProps {
  form: RtmpDestinationForm
  /** Where the host finds the two values. */
  source: string
  /**
   * Receives only what changed; the caller merges it into the form.
   */
  onChange: (changes: Partial<RtmpDestinationForm>) => void
}

/** The fields of one destination. Key it by the destination, so that another one's key starts hidden. */
export function RtmpFields({ form, source, onChange }: RtmpFieldsProps) {
  const t = useTranslation()
  const [isRevealed, setIsRevealed] = useState(false)
  const { states } = checkRtmpForm(form)
  // True only for an address that was typed and is malformed. An empty one is "needed" and shows
  // no error.
  const isAddressWrong = states.rtmpUrl === 'check'
  const pasteHint = t('Paste from {source}', { source })
  // Builds the props that tie an input to its field. For the address they are spread after the
  // shared attributes, so these win where both set the same prop. Only "needed" tints the input; a
  // malformed address is marked by `aria-invalid` instead.
  const bind = (field: RtmpField) => ({
    id: idOf(field),
    value: form[field],
    className: cn(
      field !== 'label' && 'font-mono placeholder:font-sans',
      states[field] === 'needed' && 'border-warning/60 bg-warning/8',
    ),
    // The field name becomes the key of the change: typing in the name field sends `{ label: … }`
    // and nothing else.
    onChange: ({ target }: ChangeEvent<HTMLInputElement>) => onChange({ [field]: target.value }),
  })
  // The error's id is referred to only while the error is rendered. The reveal button appears once
  // a key was typed, because a saved key is not in the form and there would be nothing to reveal.
  return (
    <>
      <Row field="label" label={t('Destination Name')} state={states.label}>
        <Input {...bind('label')} maxLength={100} placeholder={t('A name you will recognize in Go Live')} />
      </Row>
      <Row
        field="rtmpUrl"
        label={t('RTMP Server URL')}
        state={states.rtmpUrl}
        hint={t('The address that {source} shows as server or stream URL.', { source })}
      >
        <Input
          {...STREAM_KEY_FIELD_ATTRIBUTES}
          {...bind('rtmpUrl')}
          placeholder={pasteHint}
          aria-invalid={isAddressWrong}
          aria-describedby={isAddressWrong ? 'rtmp-destination-error' : undefined}
        />
        {isAddressWrong && (
          <FieldErrorText id="rtmp-destination-error">
            {t(
              'Use a valid RTMP or RTMPS URL. It should start with rtmp:// or rtmps:// and cannot include spaces.',
            )}
          </FieldErrorText>
        )}
      </Row>
      <Row
        field="streamKey"
        label={form.hasStreamKey ? t('Replace Stream Key') : t('Stream Key')}
        state={states.streamKey}
        hint={
          form.hasStreamKey
            ? t('A key is saved. Leave blank to keep it, or paste a new one to replace it.')
            : t('Treat it like a password: whoever has it can stream to your channel.')
        }
        action={form.streamKey && <RevealKeyButton isRevealed={isRevealed} onChange={setIsRevealed} />}
      >
        <StreamKeyInput
          {...bind('streamKey')}
          revealed={isRevealed}
          placeholder={form.hasStreamKey ? t('•••••••• saved') : pasteHint}
        />
      </Row>
      <SwitchRow
        label={t('Enable Destination')}
        hint={t('Enabled destinations appear in Studio Go Live.')}
        checked={form.enabled}
        onChange={(enabled) => onChange({ enabled })}
      />
    </>
  )
}
