/*
 * Draws the filter fields above the handoff log. It holds no state: the page owns the filter
 * values, and every change is reported as a complete new object. The choices for doctors, rooms
 * and specialists come from the facets of a loaded page, while the statuses come from the fixed
 * list of outcomes.
 */
import { HANDOFF_OUTCOMES, type HandoffFacets } from '@protocol/clinic'
import { ChoiceField } from '@/components/ui/ChoiceField'
import { TextField } from '@/components/ui/TextField'
import { useTranslation } from '@/lib/language/translate'
import { OUTCOME_LOOKS } from './handoffWords'

/**
 * An empty string means that a field filters nothing. The page relies on this to tell whether any
 * filter is set, so a new field must also start as an empty string.
 */
export const NO_FILTERS = { doctor: '', room: '', specialist: '', status: '', from: '', to: '' }
export type LogFilters = typeof NO_FILTERS

interface ChoiceProps {
  label: string
  /** The entry that filters nothing. */
  anyLabel: string
  options: readonly { id: string; name: string }[]
  value: string
  disabled?: boolean
  onChange: (value: string) => void
}

/**
 * Puts the empty value first, so the reader can always return to "no filter". The value, the
 * change handler and the disabled flag pass through unchanged.
 */
const Choice = ({ label, anyLabel, options, ...choice }: ChoiceProps) => (
  <ChoiceField
    label={label}
    {...choice}
    choices={[['', anyLabel], ...options.map(({ id, name }) => [id, name] as const)]}
  />
)

interface HandoffLogFiltersProps {
  agency: boolean
  /**
   * Undefined until a page has brought facets. The lists are then empty and offer only their "all"
   * entry.
   */
  facets: HandoffFacets | undefined
  filters: LogFilters
  onChange: (filters: LogFilters) => void
}

export function HandoffLogFilters({ agency, facets, filters, onChange }: HandoffLogFiltersProps) {
  const t = useTranslation()
  const { doctors = [], rooms = [], specialists = [] } = facets ?? {}
  // Rooms belong to a doctor, so changing the doctor clears the room. With doctor 'a' and room
  // 'r', choosing 'b' gives doctor 'b' and room ''. The new value is spread last, so choosing a
  // room isn't undone by that reset.
  const bind = (name: keyof LogFilters) => ({
    value: filters[name],
    onChange: (value: string) =>
      onChange({ ...filters, ...(name === 'doctor' && { room: '' }), [name]: value }),
  })
  // The two dates are independent here: neither limits the other.
  const date = (name: 'from' | 'to', label: string) => (
    <TextField
      label={label}
      type="date"
      value={filters[name]}
      onChange={(typed) => bind(name).onChange(typed)}
    />
  )
  return (
    <div className="grid grid-cols-[repeat(auto-fit,minmax(9.5rem,1fr))] gap-3">
      {agency && (
        <>
          <Choice {...bind('doctor')} label={t('Doctor')} anyLabel={t('All doctors')} options={doctors} />
          <Choice
            {...bind('room')}
            label={t('Clinic Room')}
            anyLabel={filters.doctor ? t('All rooms') : t('Pick a doctor first')}
            disabled={!filters.doctor}
            options={rooms.filter(({ doctorId }) => doctorId === filters.doctor)}
          />
        </>
      )}
      <Choice
        {...bind('specialist')}
        label={t('Specialist')}
        anyLabel={t('All specialists')}
        options={specialists.map((name) => ({ id: name, name }))}
      />
      <Choice
        {...bind('status')}
        label={t('Status')}
        anyLabel={t('All statuses')}
        options={HANDOFF_OUTCOMES.map((id) => ({ id, name: t(OUTCOME_LOOKS[id].label) }))}
      />
      {date('from', t('From'))}
      {date('to', t('To'))}
    </div>
  )
}
