/*
 * Fires toasts of different kinds from buttons, including one that changes from waiting to done
 * and some that carry actions. The toasts go through the shared functions of the toast module, not
 * through React state here. Content keeps only a counter for the clip message, and RoomSwitch
 * reads and sets the placement that the same module holds.
 */
import { useState } from 'react'
import { Button } from '@/components/ui/Button'
import { showToast, toast, useToastPlacement, setToastPlacement } from '@/lib/toasts/toast'
import type { KitSection } from '../kitSection'
import { LONG_TEXT, Specimen, SpecimenGrid } from '../Specimen'

const undo = { label: 'Undo', onClick: () => toast('Brought back') }

function download(): void {
  // The id ties the two halves together: success is given the same one, so it takes over the
  // loading toast instead of adding a second. The timer stands in for a real download and ends
  // after 2.5 seconds.
  const id = toast.loading('Downloading recording…', { description: 'town-hall-spring-release.mp4' })
  setTimeout(
    () => toast.success('Recording downloaded', { id, description: 'In your downloads folder.' }),
    2_500,
  )
}

/** The strip that a live room leaves to toasts. */
const ROOM_LANES = {
  left: 24,
  width: 300,
  answers: { edge: 72, floor: 220, compact: false },
  notes: { edge: 232, floor: 420, compact: true },
}

function RoomSwitch() {
  // No placement means not in a room. The button reads the shared value rather than a state of its
  // own, so its text stays right when the placement is changed elsewhere.
  const isInRoom = useToastPlacement() !== undefined
  return (
    <Button variant="outline" onClick={() => setToastPlacement(isInRoom ? undefined : ROOM_LANES)}>
      {isInRoom ? 'Leave the room' : 'Toasts as in a room'}
    </Button>
  )
}

function Content() {
  const [count, setCount] = useState(1)
  return (
    <SpecimenGrid>
      <Specimen name="By kind">
        <Button variant="outline" onClick={() => toast('Link copied')}>
          Plain
        </Button>
        <Button variant="outline" onClick={() => toast.success('Changes saved')}>
          Success
        </Button>
        <Button variant="outline" onClick={() => toast.info('Your guest is in the waiting room')}>
          Info
        </Button>
        <Button variant="outline" onClick={() => toast.warning('Your connection is unstable')}>
          Warning
        </Button>
        <Button
          variant="outline"
          onClick={() =>
            toast.error('Recording failed', { description: 'The disk is full. Free some space first.' })
          }
        >
          Error
        </Button>
      </Specimen>
      <Specimen name="Waits, then says how it went">
        <Button variant="outline" onClick={download}>
          Download
        </Button>
      </Specimen>
      <Specimen name="Asks something">
        <Button
          variant="outline"
          onClick={() => {
            // The number makes each message different, Clip 1 deleted and then Clip 2 deleted, so
            // quick presses are not taken for the same news repeated.
            toast(`Clip ${count} deleted`, { action: undo })
            setCount(count + 1)
          }}
        >
          With an answer
        </Button>
        <Button
          variant="outline"
          onClick={() =>
            toast.info('A new version is ready', {
              action: { label: 'Reload', onClick: () => undefined },
              cancel: { label: 'Later', onClick: () => undefined },
            })
          }
        >
          With two
        </Button>
        <RoomSwitch />
      </Specimen>
      <Specimen name="Far too long">
        <Button variant="outline" onClick={() => showToast({ title: LONG_TEXT, description: LONG_TEXT })}>
          Long texts
        </Button>
      </Specimen>
    </SpecimenGrid>
  )
}

/**
 * As the property is shorthand, the component above has to keep the name Content.
 */
export const section: KitSection = {
  id: 'toasts',
  title: 'Toasts',
  about: 'Short news that needs no decision: saved, copied, failed. The same news twice in a row shows once.',
  order: 450,
  Content,
}
