/*
 * Tries out the fields for days, times and time zones in their filled, empty, limited and disabled
 * forms. Content keeps one text per live field and hands each field its value and setter, so a
 * change goes up into state and comes back as the new value.
 */
import { useState } from 'react'
import { DatePickerButton } from '@/components/pickers/DatePickerButton'
import { DateTimeField } from '@/components/pickers/DateTimeField'
import { TimePicker } from '@/components/pickers/TimePicker'
import { TimezonePicker } from '@/components/pickers/TimezonePicker'
import type { KitSection } from '../kitSection'
import { Specimen, SpecimenGrid } from '../Specimen'

function Content() {
  // The texts have fixed forms: year-month-day for a day, hours and minutes for a time, and both
  // joined by a T where a field holds the two, as in 2025-05-01T10:00. The time 10:07 lies within
  // the limits of 09:30 and 17:00 but on no round step.
  const [date, setDate] = useState('2025-03-04')
  const [time, setTime] = useState('10:07')
  const [start, setStart] = useState('')
  // An older name for Asia/Kolkata, so it shows how the picker copes with a zone stored under its
  // alias.
  const [zone, setZone] = useState('Asia/Calcutta')
  const [otherZone, setOtherZone] = useState('')
  return (
    <SpecimenGrid>
      <Specimen name="Day">
        <DatePickerButton value={date} onChange={setDate} aria-label="Event day" />
      </Specimen>
      <Specimen name="Time, from 9:30 to 17:00">
        <TimePicker value={time} onChange={setTime} min="09:30" max="17:00" aria-label="Event time" />
      </Specimen>
      <Specimen name="Day and time, not before 1 May 2025 at 10:00">
        <DateTimeField
          value={start}
          onChange={setStart}
          min="2025-05-01T10:00"
          aria-label="Start"
          className="w-full"
        />
      </Specimen>
      <Specimen name="Disabled">
        <DateTimeField value="2025-05-01T10:00" onChange={setStart} disabled className="w-full" />
      </Specimen>
      <Specimen name="Time zone">
        <TimezonePicker value={zone} onChange={setZone} />
      </Specimen>
      <Specimen name="Time zone, none yet">
        <TimezonePicker value={otherZone} onChange={setOtherZone} label="Guest timezone" />
      </Specimen>
      <Specimen name="Time zone, disabled">
        <TimezonePicker value="America/Argentina/Buenos_Aires" onChange={setZone} disabled />
      </Specimen>
    </SpecimenGrid>
  )
}

export const section: KitSection = {
  id: 'pickers',
  title: 'Dates, times and zones',
  about:
    'Fields for when something happens. Values are plain texts of the local clock; no field converts zones.',
  order: 230,
  Content,
}
