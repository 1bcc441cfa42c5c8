/*
 * Draws one button for each entry of `FAULTS` and hands the request to `lab.run` as a function, so
 * that the lab and not the button starts it. "Clear" takes the same way with `clearFaults`.
 */
import { Button } from '@/components/ui/Button'
import { LabPanel } from '@/realtime/room/lab/LabPanel'
import { askForFault, clearFaults } from './labRequests'
import type { LabSeat, MediaLab } from './MediaLab'

/** What can happen to this page. People try these most; tests have more. */
const FAULTS = [
  { label: 'Cut link, 5 s', fault: { switch: 'media.cut', seconds: 5 } },
  { label: 'End token, 10 s', fault: { switch: 'media.tokenLife', seconds: 10 } },
  { label: 'Hold picture', fault: { switch: 'media.holdBack', media: 'video' } },
  { label: 'Put out', fault: { switch: 'media.putOut' } },
] as const

/**
 * The entries name no target; a press adds the seat's own. With channel 'demo' and uid 7, the
 * first button asks for `{ switch: 'media.cut', seconds: 5, channel: 'demo', uid: 7 }`.
 */
export function FaultPanel({ lab, seat: { channel, uid } }: { lab: MediaLab; seat: LabSeat }) {
  return (
    <LabPanel
      title="Faults"
      aside={
        <Button size="sm" variant="ghost" className="-mr-2" onClick={() => lab.run(clearFaults)}>
          Clear
        </Button>
      }
    >
      <div className="grid grid-cols-2 gap-2 p-4">
        {FAULTS.map(({ label, fault }) => (
          <Button
            key={label}
            size="sm"
            variant="outline"
            onClick={() => lab.run(() => askForFault({ ...fault, channel, uid }))}
          >
            {label}
          </Button>
        ))}
      </div>
    </LabPanel>
  )
}
