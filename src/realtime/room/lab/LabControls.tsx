/*
 * Shows the host controls as a column of switches and, in a second panel, the log of what was
 * pressed. A row reads its own control from the meeting state and sends a change through the room.
 * The promise of that change goes to `showPress`, and the log made from it comes back in as
 * `presses`.
 */
import type { HostControlChanges } from '@protocol/room/records'
import { Switch } from '@/components/ui/Switch'
import { useMeetingState } from '../useMeetingState'
import { LabPanel } from './LabPanel'
import { useIsManager } from './useIsManager'
import type { LoggedPress, ShowPress } from './usePressLog'

/**
 * Tied to the protocol's keys, so a misspelt control in the table below does not compile.
 */
type Control = keyof HostControlChanges

/**
 * Rows appear in this order, and the label also names the press in the log, as in "Lock the room:
 * on".
 */
const CONTROLS: readonly (readonly [Control, string])[] = [
  ['meetingLocked', 'Lock the room'],
  ['muteAll', 'Everybody is muted'],
  ['allowGuestChat', 'Guests may chat'],
  ['allowGuestRaiseHand', 'Guests may raise a hand'],
  ['allowGuestReactions', 'Guests may react'],
  ['allowGuestLaserPointer', 'Guests may point'],
]

function ControlRow({ name, label, showPress }: { name: Control; label: string; showPress: ShowPress }) {
  // The switch follows `hostControls`, not the click, so it moves when the room's state does. A
  // control that is missing there counts as off.
  const { isOn, update } = useMeetingState(({ hostControls, emitHostControlsUpdate }) => ({
    isOn: hostControls[name] === true,
    update: emitHostControlsUpdate,
  }))
  // Others still see how the controls stand, but cannot move the switches.
  const isManager = useIsManager()
  return (
    <label className="flex min-h-11 items-center justify-between gap-4 text-sm">
      {label}
      <Switch
        checked={isOn}
        disabled={!isManager}
        onCheckedChange={(checked) =>
          showPress(`${label}: ${checked ? 'on' : 'off'}`, update({ [name]: checked }))
        }
      />
    </label>
  )
}

export function LabControls({ showPress }: { showPress: ShowPress }) {
  return (
    <LabPanel title="Host controls">
      <div className="px-4 py-2">
        {CONTROLS.map(([name, label]) => (
          <ControlRow key={name} name={name} label={label} showPress={showPress} />
        ))}
      </div>
    </LabPanel>
  )
}

/**
 * `tookMs` is compared with null because 0 is a valid time. From `xl` on the panel adds no height
 * of its own, so a long log scrolls instead of stretching its row.
 */
export function LabPresses({ presses }: { presses: readonly LoggedPress[] }) {
  return (
    <LabPanel title="Presses" className="max-h-72 xl:h-0 xl:max-h-none xl:min-h-full">
      {presses.length === 0 ? (
        <p className="p-4 text-sm text-muted-foreground">
          What you press stands here, with the room’s answer.
        </p>
      ) : (
        <ul className="min-h-0 flex-1 divide-y overflow-y-auto">
          {presses.map(({ id, what, result, isDone, tookMs }) => (
            <li key={id} className="flex items-baseline gap-3 px-4 py-2 text-sm">
              <span className="min-w-0 flex-1 truncate">{what}</span>
              <span className={isDone ? 'text-success' : 'text-muted-foreground'}>{result}</span>
              <span className="w-14 text-right text-xs text-muted-foreground tabular-nums">
                {tookMs === null ? '' : `${tookMs} ms`}
              </span>
            </li>
          ))}
        </ul>
      )}
    </LabPanel>
  )
}
