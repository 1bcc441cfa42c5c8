/*
 * Lets a user decide when a contract's signing link ends, as a select or as cards. The parent owns
 * the expiry: null means no end, an empty string means that no valid moment is chosen yet, and
 * other values name a moment. Both layouts run on useExpiry, which turns a choice or typed text
 * into such a value, passes it to onChange, and remembers what the value alone can't tell: the
 * choice and the text. What comes back as the value prop decides whether that memory still counts.
 */
import { useId, useState } from 'react'
import { isContractLinkOpen } from '@protocol/contracts/expiry'
import type { ContractExpiry } from '@protocol/contracts/records'
import { DAY_MS } from '@protocol/durations'
import { ErrorText } from '@/components/ui/ErrorText'
import { TextField } from '@/components/ui/TextField'
import { useTranslation } from '@/lib/language/translate'
import { formatLongDayTime } from '@/lib/time/formats'
import { serverNow } from '@/lib/time/serverNow'
import { isoToZonedLocal } from '@/lib/time/wallClock'
import { ChoiceButtons } from '../controls/ChoiceButtons'
import { RadioCard, NativeSelectField } from '../controls/labeledFields'
import { displayZone, endOfDayIn, readExpiryInput } from './expiryTimes'

/**
 * Stands among the day counts as an option value, like the next one, so both must be tested before
 * a choice goes through Number, which makes NaN of them.
 */
const CUSTOM = 'custom'
const NEVER = 'never'

/** When a link ends, in words, on the clocks of a zone: the browser's, unless another is named. */
export const formatContractExpiry = (expiry: string, timeZone?: string): string =>
  formatLongDayTime(expiry, { timeZone: displayZone(timeZone) })

interface ContractLinkExpiryPickerProps {
  /** Empty while the typed date is invalid. */
  value: ContractExpiry
  onChange: (value: ContractExpiry) => void
  disabled?: boolean
  /**
   * The zone in which days end and typed times are read; the browser's if none is named.
   */
  timeZone?: string
  /** For a template: after how many days each new copy's links end, in place of a fixed date. */
  days?: number
  /**
   * When given, the day counts of the classic select go here, and onChange isn't called for them.
   */
  onDays?: (days: number) => void
  /** "classic" is a select, "send" the roomy form. */
  variant?: 'classic' | 'send'
}

/**
 * Keeps the choice and the typed text beside the parent's value. A time that a clock change skips
 * reaches the parent as an empty string, while the field keeps its text.
 */
function useExpiry({ value, onChange, timeZone }: ContractLinkExpiryPickerProps) {
  const zone = displayZone(timeZone)
  // A date that comes from the parent counts as custom, even one that a preset made, since the
  // value doesn't say which. With no expiry the choice is 3, so turning the expiry on for the
  // first time gives three days.
  const shown = (expiry: ContractExpiry, choice = expiry === null ? '3' : CUSTOM) => ({
    expiry,
    choice,
    input: isoToZonedLocal(expiry, zone),
  })
  const [sent, setSent] = useState(() => shown(value))
  // The memory holds while the parent's value is the one last sent. If the parent brings another
  // date or doesn't take a change over, the two differ, and choice and text are derived anew from
  // the prop.
  const { choice, input } = sent.expiry === value ? sent : shown(value)
  const send = (next: typeof sent) => {
    setSent(next)
    onChange(next.expiry)
  }
  return {
    zone,
    choice,
    input,
    isValid: isContractLinkOpen(value),
    // Keeps the current choice unless told another: after 5 days and then no expiry, turning the
    // expiry on again goes back to 5 days.
    set: (expiry: ContractExpiry, chosen = choice) => send(shown(expiry, chosen)),
    // The text is stored as typed and not rebuilt from the moment, as an invalid text has no
    // moment to rebuild it from.
    type: (typed: string) => send({ expiry: readExpiryInput(typed, zone), choice, input: typed }),
    // A preset also fills the input, so a change to a custom date starts from the preset's end: 3
    // days chosen on 13 March gives 16 March 23:59, and custom reads that same text back.
    choose: (chosen: string) =>
      send(
        shown(chosen === CUSTOM ? readExpiryInput(input, zone) : endOfDayIn(Number(chosen), zone), chosen),
      ),
  }
}

function ClassicPicker(props: ContractLinkExpiryPickerProps) {
  const t = useTranslation()
  const { value, disabled, days, onDays } = props
  const expiry = useExpiry(props)
  const select = (chosen: string) => {
    // Without an expiry, or with an invalid one, there is no date to start from, so a custom date
    // begins seven days from now. With onDays, 14 is passed on as a count; without it, 14 becomes
    // the end of a day.
    if (chosen === NEVER) expiry.set(null)
    else if (chosen === CUSTOM) expiry.set(value || new Date(serverNow() + 7 * DAY_MS).toISOString(), CUSTOM)
    else if (onDays) onDays(Number(chosen))
    else expiry.choose(chosen)
  }
  return (
    <div className="cv1-expiry flex flex-wrap gap-3 *:flex-1 *:basis-52">
      <NativeSelectField
        label={t('Link expiry')}
        help={days && t('Counted from the day on which each copy is sent.')}
        value={days ?? (value === null ? NEVER : expiry.choice)}
        disabled={disabled}
        onChange={select}
      >
        {[3, 7, 14, 30].map((count) => (
          <option key={count} value={count}>
            {t('In {count} days', { count })}
          </option>
        ))}
        <option value={NEVER}>{t('No expiry')}</option>
        <option value={CUSTOM}>{t('Choose a date')}</option>
      </NativeSelectField>
      {value !== null && (
        <TextField
          required
          type="datetime-local"
          label={t('Signing deadline')}
          error={!expiry.isValid && t('Pick a date and time in the future.')}
          value={expiry.input}
          disabled={disabled}
          onChange={expiry.type}
        />
      )}
    </div>
  )
}

function CardsPicker(props: ContractLinkExpiryPickerProps) {
  const t = useTranslation()
  const name = useId()
  const { value } = props
  const expiry = useExpiry(props)
  // Fixed at mount, so the earliest time that the input allows doesn't move between renders;
  // isValid judges the value itself.
  const [openedAt] = useState(serverNow)
  const isCustom = expiry.choice === CUSTOM
  const presets = [
    { value: '3', label: t('3 days') },
    { value: '5', label: t('5 days') },
    { value: CUSTOM, label: t('Custom date') },
  ]
  // Names the date while it is still ahead; an empty or past value gets the prompt instead.
  const outcome =
    value && expiry.isValid
      ? t('The link expires on {date}.', { date: formatContractExpiry(value, expiry.zone) })
      : t('Choose when the link should expire.')
  return (
    <fieldset disabled={props.disabled} className="grid min-w-0 gap-3">
      <legend className="mb-3 text-sm font-medium">{t('How long should the link work?')}</legend>
      <div className="flex flex-wrap gap-3 *:flex-1 *:basis-52">
        <RadioCard
          name={name}
          title={t('No expiry')}
          checked={value === null}
          onChange={() => expiry.set(null)}
        >
          {t('The link works until they sign.')}
        </RadioCard>
        <RadioCard
          name={name}
          title={t('Set an expiry')}
          checked={value !== null}
          onChange={() => expiry.choose(expiry.choice)}
        >
          {t('The link stops working after the date you choose.')}
        </RadioCard>
      </div>
      {value !== null && (
        <ChoiceButtons
          label={t('Link expiry')}
          options={presets}
          value={expiry.choice}
          onChange={expiry.choose}
        />
      )}
      {value !== null && isCustom && (
        <TextField
          required
          type="datetime-local"
          className="max-w-72"
          label={t('Expires on')}
          help={`${t('Profile timezone')}: ${expiry.zone}`}
          min={isoToZonedLocal(openedAt, expiry.zone)}
          value={expiry.input}
          onChange={expiry.type}
        />
      )}
      {!expiry.isValid && (!isCustom || expiry.input) && (
        <ErrorText role="alert">{t('Pick a date and time in the future.')}</ErrorText>
      )}
      <p aria-live="polite" className={value === null ? 'sr-only' : 'text-xs text-muted-foreground'}>
        {value === null ? t('The link works until they sign.') : outcome}
      </p>
    </fieldset>
  )
}

/** Chooses when the signing links of a contract end. A preset ends at 23:59 of its day. */
export function ContractLinkExpiryPicker({ variant = 'classic', ...props }: ContractLinkExpiryPickerProps) {
  // The cards ignore days and onDays, which the select alone reads.
  return variant === 'classic' ? <ClassicPicker {...props} /> : <CardsPicker {...props} />
}
