/*
 * Shows the select in its states and with difficult contents. RoleSelect covers the states with a
 * short list of roles, and LongSelect covers very many or very long entries. Both are
 * uncontrolled: they are given a first value, and the choice then lives inside Select.
 */
import { useId } from 'react'
import { Label } from '@/components/ui/Label'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '@/components/ui/Select'
import { FORCED_FOCUS } from '../forcedStates'
import type { KitSection } from '../kitSection'
import { LONG_TEXT, SpecimenGrid } from '../Specimen'

const ROLES = ['Host', 'Co-host', 'Producer', 'Speaker', 'Guest']
/**
 * Runs from Camera 1 to Camera 80, since the index starts at 0.
 */
const MANY = Array.from({ length: 80 }, (_, index) => `Camera ${index + 1}`)

interface RoleSelectProps {
  label: string
  value?: string
  disabled?: boolean
  invalid?: boolean
  className?: string
}

/**
 * The value is only where the select starts, because it goes in as defaultValue; changing the prop
 * later is not a way to change the choice. Producer is always disabled, to show an entry that
 * cannot be chosen. className goes to the trigger, which is how the forced focus look gets there.
 */
function RoleSelect({ label, value, disabled, invalid, className }: RoleSelectProps) {
  const id = useId()
  return (
    <div className="flex min-w-0 flex-col gap-2">
      <Label htmlFor={id}>{label}</Label>
      <Select defaultValue={value} disabled={disabled}>
        <SelectTrigger id={id} aria-invalid={invalid} className={className}>
          <SelectValue placeholder="Choose a role" />
        </SelectTrigger>
        <SelectContent>
          <SelectItem value="">No role yet</SelectItem>
          {ROLES.map((role) => (
            <SelectItem key={role} value={role} disabled={role === 'Producer'}>
              {role}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
    </div>
  )
}

/**
 * Starts on the first entry, so the long text is on the trigger at once. Each entry is key, value
 * and label in one, so entries must not repeat.
 */
function LongSelect({ label, wrap, entries }: { label: string; wrap?: boolean; entries: string[] }) {
  const id = useId()
  return (
    <div className="flex min-w-0 flex-col gap-2">
      <Label htmlFor={id}>{label}</Label>
      <Select defaultValue={entries[0]}>
        <SelectTrigger id={id} wrap={wrap}>
          <SelectValue />
        </SelectTrigger>
        <SelectContent>
          {entries.map((entry) => (
            <SelectItem key={entry} value={entry}>
              {entry}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
    </div>
  )
}

function Selects() {
  // The last two differ only in wrap, so one long text can be compared cut to a line and spread
  // over several.
  return (
    <SpecimenGrid>
      <RoleSelect label="Nothing chosen" />
      <RoleSelect label="Chosen" value="Host" />
      <RoleSelect label="Focus" value="Host" className={FORCED_FOCUS} />
      <RoleSelect label="Wrong" invalid />
      <RoleSelect label="Disabled" value="Host" disabled />
      <LongSelect label="Eighty entries" entries={MANY} />
      <LongSelect label="Very long, one line" entries={[LONG_TEXT, 'Short']} />
      <LongSelect label="Very long, wrapped" entries={[LONG_TEXT, 'Short']} wrap />
    </SpecimenGrid>
  )
}

export const section: KitSection = {
  id: 'selects',
  title: 'Selects',
  about: 'One of a few. More than a dozen entries want a search: see Menus and lists.',
  order: 220,
  Content: Selects,
}
